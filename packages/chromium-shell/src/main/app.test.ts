/*
 * Checks how a program starts, quits and dies. Most tests spawn the lifecycle program as a process
 * of its own, because signals and exit codes can't be tried on the test runner itself, and then
 * read the steps it prints or its errors. The last two drive `app` in this process with stubs, and
 * must refuse the quit so that the runner isn't ended. The spawned programs mostly share one
 * profile, so a lock left behind by one would disturb the next.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readdirSync, symlinkSync } from "node:fs";
import { rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { createInterface } from "node:readline";
import { text } from "node:stream/consumers";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { startVirtualDisplay } from "../../../../tests/virtual-display.ts";
import { windowEvents } from "./browser-window.ts";
import { app, BrowserWindow } from "./index.ts";

const profile = mkdtempSync(path.join(os.tmpdir(), "chromium-shell-app-"));
const program = path.join(import.meta.dirname, "testing", "lifecycle-program.ts");
const page = path.join(import.meta.dirname, "..", "page", "testing", "index.html");
let stopDisplay: () => void;

beforeAll(async () => {
  stopDisplay = await startVirtualDisplay();
});
afterEach(() => vi.restoreAllMocks());
afterAll(async () => {
  stopDisplay();
  await rm(profile, { force: true, recursive: true, maxRetries: 5 });
});

function isProfileLocked(): boolean {
  return readdirSync(path.join(profile, "browser")).includes("SingletonLock");
}

test("a signal ends the program in good order, unless the window refuses", async () => {
  const running = spawn(process.execPath, ["--import", "tsx", program, profile, page]);
  // Listens before the output is read, since the process may be gone by the time the loop ends.
  const exited = once(running, "exit");
  const steps: string[] = [];
  for await (const step of createInterface(running.stdout)) {
    steps.push(step);
    // The list already holds the current step, so the first "close" counts 1 and sends the second
    // signal. The second "close" counts 2 and sends none, which lets that quit run to its end.
    const isFirstRefusal = steps.filter((earlier) => earlier === "close").length === 1;
    if (step === "loaded" || (step === "close" && isFirstRefusal)) running.kill("SIGTERM");
  }
  expect(steps).toEqual([
    "ready",
    "ready-to-show",
    "loaded",
    ...["before-quit", "close"],
    ...["before-quit", "close", "closed", "will-quit", "quit"],
  ]);
  // Exit code and signal: the program ended by itself with 0, and wasn't struck down by SIGTERM.
  expect(await exited).toEqual([0, null]);
  expect(isProfileLocked()).toBe(false);
});

test("a second start with the same profile ends before it is ready, and the first hears of it", async () => {
  const start = () => spawn(process.execPath, ["--import", "tsx", program, profile, page]);
  const first = start();
  const steps: string[] = [];
  for await (const step of createInterface(first.stdout)) {
    steps.push(step);
    // The dot matches no line break, so this one line must be all that the second program prints,
    // without a "ready" before it.
    if (step === "loaded") expect(await text(start().stdout)).toMatch(/^.+ is open already\.\n$/);
    if (step === "second-instance") first.kill("SIGKILL");
  }
  expect(steps.at(-1)).toBe("second-instance");
  // SIGKILL leaves the program no chance to close its browser, so the lock may outlast it for a
  // while.
  await expect.poll(isProfileLocked).toBe(false);
});

test.each([
  ["a browser that can't run", { RETROVANE_BROWSER_PATH: "/bin/false" }, "RETROVANE_BROWSER_PATH"],
  ["no browser there", { RETROVANE_BROWSER_PATH: "/no/browser" }, "RETROVANE_BROWSER_PATH"],
  ["no display", { DISPLAY: ":9999", WAYLAND_DISPLAY: "" }, "There is no display."],
])("with %s it says what to do, and ends with a failure", async (_what, environment, remedy) => {
  const env = { ...process.env, ...environment };
  const running = spawn(process.execPath, ["--import", "tsx", program, profile, page], { env });
  const exited = once(running, "exit");
  const words = await text(running.stderr);
  expect(words).toContain(remedy);
  // Lines of a stack trace begin like this; the user should see only the advice.
  expect(words).not.toContain("    at ");
  expect(await exited).toEqual([1, null]);
});

test("a browser folder that can't be readied ends the start with a failure", async () => {
  const folder = path.join(profile, "read-only");
  mkdirSync(path.join(folder, "browser", "SingletonSocket"), { recursive: true });
  symlinkSync("host-999999999", path.join(folder, "browser", "SingletonLock"));
  const running = spawn(process.execPath, ["--import", "tsx", program, folder, page]);
  const exited = once(running, "exit");
  // The pattern allows a single line, so a stack trace would fail here too.
  expect(await text(running.stderr)).toMatch(/^.+ can't start\. .+\n$/);
  expect(await exited).toEqual([1, null]);
});

test("a killed program takes its browser with it", async () => {
  const running = spawn(process.execPath, ["--import", "tsx", program, profile, page]);
  for await (const step of createInterface(running.stdout)) {
    if (step !== "loaded") continue;
    // Without this check the poll below would also pass if there had never been a lock.
    expect(isProfileLocked()).toBe(true);
    running.kill("SIGKILL");
  }
  await expect.poll(isProfileLocked).toBe(false);
});

test("a program that refuses to end without its window goes on", () => {
  // A window that agrees to close puts the quit on hold until "all-closed", which the test then
  // emits itself.
  const window = { requestClose: () => true } as BrowserWindow;
  vi.spyOn(BrowserWindow, "getAllWindows").mockReturnValueOnce([window]);
  const refuse = vi.fn((event) => event.preventDefault());
  const noteNoWindow = vi.fn();
  app.once("will-quit", refuse).once("window-all-closed", noteNoWindow);
  app.quit();
  windowEvents.emit("all-closed");
  expect(refuse).toHaveBeenCalledOnce();
  // The window closed on account of a quit, so listeners for "window-all-closed" aren't asked.
  expect(noteNoWindow).not.toHaveBeenCalled();
  // It was never called, so `once` hasn't removed it and it would stay for the next test.
  app.off("window-all-closed", noteNoWindow);
});

test("on macOS, no program stays that nobody could reach", () => {
  vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  const refuse = vi.fn((event) => event.preventDefault());
  // The empty listener makes emit() return true, so only the check of the platform can still lead
  // to quit().
  app.once("before-quit", refuse).once("window-all-closed", () => {});
  windowEvents.emit("all-closed");
  expect(refuse).toHaveBeenCalledOnce();
});
