import { spawnSync } from "node:child_process";
import path from "node:path";
import {
  browser,
  emulatorCores,
  mediaRuntime,
  provideTools,
  virtualDisplay,
} from "./system-tools.ts";

const root = path.dirname(import.meta.dirname);

if (provideTools([browser, virtualDisplay, emulatorCores, mediaRuntime]).length > 0) {
  process.exit(1);
}

run("Format and lint", "biome", ["check", "--error-on-warnings", "."]);
run("Types", "npm", ["run", "types", "--silent"]);
run("Tests", "vitest", ["run"]);

function run(title: string, command: string, args: string[]): void {
  console.log(`\n${title}`);
  const program = path.join(root, "node_modules", ".bin", command);
  const { status } = spawnSync(program, args, {
    cwd: root,
    shell: process.platform === "win32",
    stdio: "inherit",
  });
  if (status !== 0) process.exit(status ?? 1);
}
