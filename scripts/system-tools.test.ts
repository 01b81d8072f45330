/*
 * Tests the search for system tools with a faked environment, platform and console, all put back
 * after each test.
 */
import path from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import {
  addGStreamerToSearchPath,
  browser,
  display,
  fileDialogs,
  findCoreBundleDirectory,
  reportMissingTools,
} from "./system-tools.ts";

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test.runIf(process.platform === "linux")("names all that is missing at once", () => {
  for (const name of ["DISPLAY", "PATH", "RETROVANE_BROWSER_PATH", "WAYLAND_DISPLAY"]) {
    vi.stubEnv(name, "");
  }
  // The display is reported too but has no package, so the command names only those of the browser
  // and the dialogs.
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const tools = [browser, display, fileDialogs];
  expect(reportMissingTools(tools)).toEqual(tools);
  expect(warn.mock.calls).toEqual([
    [`Missing: ${tools.map(({ name }) => name).join(", ")}.`],
    ["Install with: sudo apt-get install chromium chromium-sandbox zenity"],
  ]);
});

test("passes over a core folder that isn't one", () => {
  // This is a file, so listing it fails. What is found instead depends on the machine: Debian's
  // folder or null.
  vi.stubEnv("RETROVANE_CORE_BUNDLE_DIR", import.meta.filename);
  expect(findCoreBundleDirectory()).not.toBe(import.meta.filename);
});

test("finds what GStreamer's installer has put beside the search path", () => {
  vi.stubEnv("PATH", "before");
  vi.stubEnv("GSTREAMER_1_0_ROOT_MSVC_X86_64", "gstreamer");
  // Only the platform is faked. The path delimiter stays that of the real system, so the result is
  // split by the same one.
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  addGStreamerToSearchPath();
  expect(process.env.PATH?.split(path.delimiter)).toEqual([
    "before",
    path.join("gstreamer", "bin"),
  ]);
});
