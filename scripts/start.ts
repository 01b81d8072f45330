/*
 * Starts the application in Electron or, without it, in a Chromium browser, after installing what
 * tools it can and building for the chosen shell. The application is a child process that gets
 * this program's arguments and signals and hands back its exit code. The search path is extended
 * first, because the tool checks look through it, and the shell is chosen only after Electron may
 * have been fetched.
 */
import { spawn, spawnSync } from "node:child_process";
import { createRequire } from "node:module";
import path from "node:path";
import { buildIfNeeded } from "./build-freshness.ts";
import { hasElectron } from "./desktop-shell.ts";
import {
  addGStreamerToSearchPath,
  browser,
  display,
  emulatorCores,
  fileDialogs,
  findCoreBundleDirectory,
  installTools,
  mediaRuntime,
  reportMissingTools,
} from "./system-tools.ts";

const root = path.dirname(import.meta.dirname);
const electronPackage = path.join(root, "node_modules", "electron");

/**
 * Asked anew at each call: once Electron has been fetched, a browser is no longer needed and drops
 * out of the list.
 */
const listTools = () => [
  ...(hasElectron() ? [] : [browser]),
  display,
  emulatorCores,
  mediaRuntime,
  fileDialogs,
];

addGStreamerToSearchPath();
installTools(listTools());
if (!hasElectron() && !browser.isInstalled()) fetchElectron();
const missing = reportMissingTools(listTools());
// Nothing can be shown without these two. Missing cores, sound or file dialogs only bring a
// warning.
if (missing.includes(browser) || missing.includes(display)) process.exit(1);

const shell = hasElectron() ? "electron" : "chromium";
await buildIfNeeded(shell);

const program = shell === "electron" ? findElectronProgram() : process.execPath;
const entry = shell === "electron" ? root : path.join(root, "dist", "main", "index.cjs");
const coreBundleDirectory = findCoreBundleDirectory();
const chosenCoreDirectory = process.env.RETROVANE_CORE_BUNDLE_DIR;
// A chosen folder that holds cores is the one found, so a difference means that it was passed
// over.
if (chosenCoreDirectory && chosenCoreDirectory !== coreBundleDirectory) {
  console.warn(
    `RETROVANE_CORE_BUNDLE_DIR: ${chosenCoreDirectory} is no folder with emulator cores.`,
  );
}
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
  process.on(signal, () => endApplication(signal));
}
application.on("exit", (code) => process.exit(code ?? 1));

/** On Windows a signal would end it at once. What runs in a terminal hears Ctrl+C by itself there. */
function endApplication(signal: NodeJS.Signals): void {
  // Without /f, taskkill only asks the application to close.
  if (process.platform !== "win32") application.kill(signal);
  else if (shell === "electron") spawnSync("taskkill", ["/pid", String(application.pid)]);
}

function fetchElectron(): void {
  console.log("No browser is installed. Fetching Electron...");
  spawnSync(process.execPath, [path.join(electronPackage, "install.js")], { stdio: "ignore" });
}

function findElectronProgram(): string {
  // Loaded outside Electron, its package gives the path of the program.
  return createRequire(import.meta.url)(electronPackage);
}
