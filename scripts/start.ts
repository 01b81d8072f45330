import { spawn, spawnSync } from "node:child_process";
import { createRequire } from "node:module";
import path from "node:path";
import { buildIfNeeded } from "./build-freshness.ts";
import { hasElectron } from "./desktop-shell.ts";
import {
  browser,
  emulatorCores,
  fileDialogs,
  findCoreBundleDirectory,
  installTools,
  mediaRuntime,
  provideTools,
  reportMissingTools,
} from "./system-tools.ts";

const root = path.dirname(import.meta.dirname);
const electronPackage = path.join(root, "node_modules", "electron");

if (!hasElectron()) {
  installTools([browser]);
  if (!browser.isInstalled()) fetchElectron();
  if (!hasElectron() && reportMissingTools([browser]).length > 0) process.exit(1);
}
provideTools([emulatorCores, mediaRuntime, fileDialogs]);

const shell = hasElectron() ? "electron" : "chromium";
await buildIfNeeded(shell);

const program = shell === "electron" ? findElectronProgram() : process.execPath;
const entry = shell === "electron" ? root : path.join(root, "dist", "main", "index.cjs");
const coreBundleDirectory = findCoreBundleDirectory();
const application = spawn(program, [entry, ...process.argv.slice(2)], {
  cwd: root,
  env: {
    ...process.env,
    ...(coreBundleDirectory && { RETROVANE_CORE_BUNDLE_DIR: coreBundleDirectory }),
  },
  stdio: "inherit",
});
// The application ends in its own time and in good order.
for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.on(signal, () => application.kill(signal));
}
application.on("exit", (code) => process.exit(code ?? 1));

function fetchElectron(): void {
  console.log("No browser is installed. Fetching Electron...");
  spawnSync(process.execPath, [path.join(electronPackage, "install.js")], { stdio: "ignore" });
}

function findElectronProgram(): string {
  return createRequire(import.meta.url)(electronPackage);
}
