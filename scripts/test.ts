/*
 * Runs the checks one after another, once the tools they need are there, and stops at the first
 * that fails.
 */
import { spawnSync } from "node:child_process";
import path from "node:path";
import {
  addGStreamerToSearchPath,
  browser,
  emulatorCores,
  mediaRuntime,
  provideTools,
  virtualDisplay,
} from "./system-tools.ts";

const root = path.dirname(import.meta.dirname);

addGStreamerToSearchPath();
if (provideTools([browser, virtualDisplay, emulatorCores, mediaRuntime]).length > 0) {
  process.exit(1);
}

for (const check of ["lint", "types", "vitest"]) {
  console.log(`\n${check}`);
  const { status } = spawnSync("npm", ["run", "--silent", check], {
    cwd: root,
    shell: process.platform === "win32",
    stdio: "inherit",
  });
  // The status is null when a signal ended the check, which counts as failure too.
  if (status !== 0) process.exit(status ?? 1);
}
