import { mkdtempSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import { afterAll, afterEach, expect, test, vi } from "vitest";
import { shell } from "./shell.ts";

const folder = mkdtempSync(path.join(os.tmpdir(), "chromium-shell-open-"));
afterEach(() => vi.unstubAllEnvs());
afterAll(() => rm(folder, { recursive: true }));

test.runIf(process.platform === "linux").each([
  ["opens", "exit 0", ""],
  ["fails", "exit 4", "Nothing opens /games"],
  // Some openers run as long as what they opened.
  ["stays", "/bin/sleep 20; exit 4", ""],
])("an opener that %s", async (_what, script, answer) => {
  writeFileSync(path.join(folder, "xdg-open"), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  vi.stubEnv("PATH", folder);
  expect(await shell.openPath("/games")).toBe(answer);
});
