/*
 * Checks how the main window opens, closes, recovers and treats links, with no browser behind it.
 * Electron's BrowserWindow is replaced by a fake that notes calls in one list, and the tests play
 * the browser's part by emitting events such as ready-to-show. They then compare the noted calls,
 * or the answer to a close or a navigation, with what is expected. Open windows stand in a list
 * that outlives a test, so it is emptied before each one.
 */
import { pathToFileURL } from "node:url";
import { defaultDesktopAudioVideoSettingsSnapshot as defaults } from "@retrovane/shared/settings";
import { shell } from "electron";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { DesktopAudioVideoSettingsService } from "../settings/audio-video-settings.ts";
import { DesktopDisplayModeService } from "../settings/display-mode.ts";
import { approveDesktopWindowClose } from "./close-handshake.ts";
import { createConfiguredMainWindow, createMainWindow } from "./main-window.ts";
import { FakeWindow } from "./testing/fake-window.ts";

// Vitest lifts this call above the imports, so main-window.ts already receives the fake. The
// factory has to import the fake itself for the same reason.
vi.mock("electron", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BrowserWindow: (await import("./testing/fake-window.ts")).FakeWindow,
}));

const createWindow = () => createMainWindow() as unknown as FakeWindow;
const stateChanged = "retrovane:window-state-changed";
const closeRequested = "retrovane:window-close-requested";

beforeEach(() => FakeWindow.closeAll());
afterEach(() => {
  vi.restoreAllMocks();
  // Without this the development address would stay set, and later tests that look for loadFile
  // would find loadURL.
  vi.unstubAllEnvs();
});

describe("a new window", () => {
  const open = async (getSettings: () => Promise<unknown>) => {
    const settings = { getSettings } as unknown as DesktopAudioVideoSettingsService;
    const window = await createConfiguredMainWindow(settings, new DesktopDisplayModeService());
    window.emit("ready-to-show");
    return window as unknown as FakeWindow;
  };

  it("takes the saved display mode before and after its page is ready, then shows itself", async () => {
    vi.stubEnv("RETROVANE_DESKTOP_PAGE_URL", "http://localhost:5173");
    const window = await open(async () => ({
      video: { ...defaults.video, displayMode: "fullscreenWindow" },
    }));
    // Expected twice: on the hidden window, and again on ready-to-show just before show. The state
    // follows show because its listener is registered later.
    const changeMode = [["setFullScreen", false], ["maximize"]];
    expect(window.calls).toEqual([
      ...changeMode,
      ["loadURL", "http://localhost:5173"],
      ...changeMode,
      ["show"],
      ["send", stateChanged, { isFocused: false, isMaximized: true }],
    ]);
    window.emit("blur");
    expect(window.calls.at(-1)?.[1]).toBe(stateChanged);
  });

  it("opens without a display mode when none can be read", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const window = await open(() => Promise.reject(new Error("unreadable")));
    expect(window.calls.map(([name]) => name)).toEqual(["loadFile", "show", "send"]);
  });
});

type Step = "load" | "crash" | "approve" | "wait" | "close";

// A row gives the steps, then the outcomes of its close steps alone. In the second row three
// closes give three outcomes: the page is asked, the window waits, and after the approval it
// closes. In the last row a page loaded anew is asked anew.
it.each<[Step[], string[]]>([
  [["close"], ["closes"]],
  [
    ["load", "close", "close", "approve", "close"],
    ["asks", "waits", "closes"],
  ],
  [
    ["load", "close", "crash", "close"],
    ["asks", "closes"],
  ],
  [
    ["load", "close", "wait", "close"],
    ["asks", "closes"],
  ],
  [
    ["load", "close", "load", "close"],
    ["asks", "asks"],
  ],
])("after the steps %j, each close %j", (steps, expected) => {
  vi.useFakeTimers();
  const window = createWindow();
  const outcomes: string[] = [];
  const take: Record<Step, () => void> = {
    approve: () => approveDesktopWindowClose(window.asWindow()),
    close: () => {
      const callCount = window.calls.length;
      const closes = window.close();
      // Looks just at the calls added by this close; an earlier question would otherwise count
      // again.
      const asks = window.calls.slice(callCount).some(([, channel]) => channel === closeRequested);
      outcomes.push(closes ? "closes" : asks ? "asks" : "waits");
    },
    crash: () => window.webContents.emit("render-process-gone", {}, { reason: "crashed" }),
    load: () => window.webContents.emit("did-finish-load"),
    wait: () => vi.advanceTimersByTime(15_000),
  };
  for (const step of steps) take[step]();
  vi.useRealTimers();
  expect(outcomes).toEqual(expected);
});

it("shows a crashed page anew, but not again and again", () => {
  vi.useFakeTimers();
  const window = createWindow();
  const countPages = () => window.calls.filter(([name]) => name === "loadFile").length;
  // The clock adds up: the crashes come at 0, 5000 and 15,000 ms. The first load and the first
  // revival make 2 pages, the second crash adds none, and the third makes 3.
  const counts = [0, 5000, 10_000].map((ms) => {
    vi.advanceTimersByTime(ms);
    window.webContents.emit("render-process-gone", {}, { reason: "crashed" });
    return countPages();
  });
  vi.useRealTimers();
  expect(counts).toEqual([2, 2, 3]);
});

describe("a link", () => {
  beforeEach(() => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
  });

  it.each([
    ["https://retrovane.example/help", true],
    ["mailto:help@retrovane.example", true],
    ["file:///etc/passwd", false],
    ["steam://run/1", false],
    ["", false],
  ])("to %j opens outside: %s", (url, isOpened) => {
    // Must give a promise, because the guard calls catch on the result.
    const openExternal = vi.spyOn(shell, "openExternal").mockResolvedValue();
    expect(createWindow().webContents.openWindow({ url })).toEqual({ action: "deny" });
    expect(openExternal.mock.calls).toEqual(isOpened ? [[url]] : []);
  });

  it("never takes the window away from its own page", () => {
    const window = createWindow();
    const [[, filePath] = []] = window.calls;
    const own = pathToFileURL(String(filePath)).href;
    const isRefused = (url: string) => {
      const event = { preventDefault: vi.fn(), url };
      window.webContents.emit("will-navigate", event);
      return event.preventDefault.mock.calls.length > 0;
    };
    // The second of these is another file, index.html.html, and the fourth holds an encoded slash,
    // on which fileURLToPath throws. The spellings below pass because query and hash are dropped
    // and %69 decodes to i.
    const foreign = ["https://retrovane.example", `${own}.html`, "about:blank", "file:///%2F", ""];
    const spellings = [own, `${own}?a#b`, own.replace("index", "%69ndex")];
    expect([...spellings, ...foreign].map(isRefused)).toEqual([
      ...spellings.map(() => false),
      ...foreign.map(() => true),
    ]);
  });
});
