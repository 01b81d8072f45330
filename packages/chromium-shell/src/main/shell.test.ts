/*
 * Puts a fake xdg-open on the path and checks what openPath answers when the opener succeeds,
 * fails or goes on running.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { shell } from "./shell.ts";

const folder = mkdtempSync(path.join(os.tmpdir(), "chromium-shell-open-"));
// Only setTimeout is faked; the child processes run in real time.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout"] }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});
afterAll(() => rm(folder, { recursive: true }));

test.runIf(process.platform === "linux").each([
  ["opens", "exit 0", ""],
  ["fails", "exit 4", "Nothing opens /games"],
  // Some openers run as long as what they opened.
  ["stays", "/bin/sleep 20; exit 4", ""],
])("an opener that %s", async (what, script, answer) => {
  writeFileSync(path.join(folder, "xdg-open"), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  vi.stubEnv("PATH", folder);
  const opening = shell.openPath("/games");
  // The timer is already set when openPath returns its promise, so moving on by the full patience
  // settles it without a wait.
  if (what === "stays") vi.advanceTimersByTime(2000);
  expect(await opening).toBe(answer);
});
