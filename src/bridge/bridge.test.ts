/*
 * Tests the interface that the bridge offers to the page, with a fake in place of Electron. The
 * bridge is loaded once and all tests share the object it exposed, so subscriptions and the last
 * known library outlive a test unless it ends them. Requests show up as calls of the fake's
 * invoke, and events are emitted on the fake as the main process would send them.
 */
import {
  bridgeOnlyRequestKeys,
  desktopIpcRequestKeys,
  type RetrovaneDesktopApi,
} from "@retrovane/shared/ipc";
import { beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { contextBridge, ipcRenderer } from "./testing/fake-shell.ts";

vi.mock("electron", () => import("./testing/fake-shell.ts"));

let desktop: RetrovaneDesktopApi;

beforeAll(async () => {
  // Has to come before the import, because the flag is read while the interface is built.
  vi.stubEnv("RETROVANE_RUNNER_DEBUG_LOGS", "on");
  await import("./index.ts");
  const [name, api] = contextBridge.exposeInMainWorld.mock.lastCall ?? [];
  expect(name).toBe("retrovaneDesktop");
  desktop = api;
});

beforeEach(() => {
  ipcRenderer.invoke.mockReset().mockResolvedValue("reply");
});

/**
 * The second argument is the event itself, here without ports. Listeners must get only what
 * follows it.
 */
const push = (channel: string, ...payload: unknown[]) =>
  ipcRenderer.emit(`retrovane:${channel}`, { ports: [] }, ...payload);

it("offers each request, each event and a few values", () => {
  const bridgeOnly: readonly string[] = bridgeOnlyRequestKeys;
  const requests = desktopIpcRequestKeys.filter((key) => !bridgeOnly.includes(key));
  const missing = requests.filter((key) => !(key in desktop));
  expect(missing).toEqual([]);
  // Requests meant for the bridge alone must stay out of the page's reach.
  expect(Object.keys(desktop).filter((key) => bridgeOnly.includes(key))).toEqual([]);
  // The variable was set to "on", which is not a value that switches the flag on.
  expect(desktop.runnerDebugLogsEnabled).toBe(false);
  expect(desktop.getPathForFile(new File([], "game.gb"))).toBe("/dropped/game.gb");
});

// Each row gives the call and what must reach invoke: the channel without its prefix, then the
// payload. No payload and an undefined one differ: the first sends the channel alone.
it.each<[string, () => Promise<unknown>, unknown[]]>([
  ["no payload", () => desktop.getAppVersion(), ["get-app-version"]],
  ["the payload", () => desktop.removeWatchFolder("/games"), ["remove-watch-folder", "/games"]],
  [
    "a payload that was left out",
    () => (desktop.pause as () => Promise<void>)(),
    ["pause", undefined],
  ],
  ["null for every game", () => desktop.listScreenshots(), ["list-screenshots", null]],
  [
    "a backup to be chosen",
    () => desktop.previewDesktopBackup(null),
    ["preview-desktop-backup", { backupFilePath: null }],
  ],
])("sends %s with a request and gives the reply", async (_what, request, [channel, ...payload]) => {
  expect(await request()).toBe("reply");
  expect(ipcRenderer.invoke.mock.calls).toEqual([[`retrovane:${channel}`, ...payload]]);
});

// In a reply, a number in libraryGames is the place of a game in the list that basedOn names, and
// an object is a game sent in full. Null for the whole list means that it hasn't changed.
it("asks for the whole library when it lacks the one that changes are based on", async () => {
  const [fox, moss, star] = ["Fox", "Moss", "Star"].map((title) => ({ title }));
  const replies = [
    { basedOn: 1, libraryGames: [0, moss], number: 2 }, // sent to the page that was here before
    { basedOn: null, libraryGames: [fox, moss], number: 3 },
    { basedOn: 4, libraryGames: [0], number: 5 }, // arrives before the next
    { basedOn: 3, libraryGames: [1, 0, star], number: 4 },
    { basedOn: null, libraryGames: [moss], number: 6 },
    { basedOn: 6, libraryGames: null, number: 7 },
  ];
  ipcRenderer.invoke.mockImplementation(async () => ({ ...replies.shift(), importedSources: [] }));
  const ask = async () => (await desktop.getLibrarySnapshot()).libraryGames;

  // The first reply builds on list 1, which this bridge never had, so it asks again and gets list
  // 3 whole.
  expect(await ask()).toEqual([fox, moss]);
  // The first ask gets a reply built on list 4, which isn't there yet, and fetches list 6 whole.
  // The second builds on list 3, [fox, moss], so [1, 0, star] becomes moss, fox, star.
  expect(await Promise.all([ask(), ask()])).toEqual([[moss], [moss, fox, star]]);
  expect(await ask()).toEqual([moss]);
  const whole = "retrovane:get-whole-library-snapshot";
  const wholeAt = ipcRenderer.invoke.mock.calls.flatMap(([name], at) => (name === whole ? at : []));
  // Counted from 0, calls 1 and 4 follow the two replies that couldn't be used; the other four are
  // plain requests.
  expect(wholeAt).toEqual([1, 4]);
});

it("calls a listener once for each time it subscribed, with nothing but the payload", () => {
  const listener = vi.fn();
  const unsubscribe = desktop.onWindowStateChanged(listener);
  desktop.onWindowStateChanged(listener);
  push("window-state-changed", "state");
  // Whatever came back would be in the page's hands.
  expect(unsubscribe()).toBeUndefined();
  push("window-state-changed", "next state");
  // Two subscriptions give "state" twice. Ending one of them leaves the other, so "next state"
  // comes once.
  expect(listener.mock.calls).toEqual([["state"], ["state"], ["next state"]]);
});

describe("raw frames", () => {
  // Plays the main process, which hands over the port with the event and not in its payload.
  function sendPort() {
    const port = {
      close: vi.fn(),
      onmessage: null as ((message: object) => void) | null,
      start: vi.fn(),
    };
    ipcRenderer.emit("retrovane:emulator-raw-frame-port-ready", { ports: [port] });
    return port;
  }

  it("come over one port for all listeners, which closes with the last of them", () => {
    const listeners = [vi.fn(), vi.fn()] as const;
    const unsubscribe = listeners.map((listener) => desktop.onRawEmulatorFrameReady(listener));
    const first = sendPort();
    const second = sendPort();
    // A new port takes the place of the old one, which is closed and loses its handler.
    expect([first.close.mock.calls.length, first.onmessage]).toEqual([1, null]);
    // An event that brings no port must leave the present one at work.
    push("emulator-raw-frame-port-ready");
    second.onmessage?.({ data: "frame 1" });
    unsubscribe[0]?.();
    second.onmessage?.({ data: "frame 2" });
    expect(second.close).not.toHaveBeenCalled();
    unsubscribe[1]?.();
    // Ending a subscription twice must neither close the port again nor count for another
    // listener.
    unsubscribe[1]?.();
    expect(second.close).toHaveBeenCalledOnce();
    expect(listeners.map(({ mock }) => mock.calls)).toEqual([
      [["frame 1"]],
      [["frame 1"], ["frame 2"]],
    ]);
  });

  it("get a new port when nobody listened to the first", () => {
    // With nobody listening, a port is closed at once instead of being kept for later.
    expect(sendPort().close).toHaveBeenCalledOnce();
    const unsubscribe = desktop.onRawEmulatorFrameReady(vi.fn());
    const port = sendPort();
    expect([port.start.mock.calls.length, port.close.mock.calls.length]).toEqual([1, 0]);
    // Leaves no listener behind for the tests that follow.
    unsubscribe();
  });
});

it("keeps the list of public lobbies open while somebody looks at it", () => {
  // Both requests fail here, yet the listeners must still be served.
  ipcRenderer.invoke.mockRejectedValue(new Error("Not built yet."));
  const listener = vi.fn();
  const first = desktop.onDesktopNetplayPublicLobbiesChanged(vi.fn());
  const second = desktop.onDesktopNetplayPublicLobbiesChanged(listener);
  first();
  push("desktop-netplay-public-lobbies-changed", ["lobby"]);
  second();
  push("desktop-netplay-public-lobbies-changed", []);
  expect(listener.mock.calls).toEqual([[["lobby"]]]);
  // Two listeners cause one start, and only the end of the last causes the stop.
  expect(ipcRenderer.invoke.mock.calls).toEqual([
    ["retrovane:start-desktop-netplay-public-lobby-directory"],
    ["retrovane:stop-desktop-netplay-public-lobby-directory"],
  ]);

  window.dispatchEvent(new Event("pagehide"));
  // The count stays at two: with no listener left, a page that goes away has nothing to stop.
  expect(ipcRenderer.invoke).toHaveBeenCalledTimes(2);
  desktop.onDesktopNetplayPublicLobbiesChanged(listener);
  window.dispatchEvent(new Event("pagehide"));
  // A page that goes away while a listener is still subscribed must stop the directory itself.
  expect(ipcRenderer.invoke).toHaveBeenLastCalledWith(
    "retrovane:stop-desktop-netplay-public-lobby-directory",
  );
});
