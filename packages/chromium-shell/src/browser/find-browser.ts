/*
 * Looks for a browser at the places usual for the platform and returns the first that can run, or
 * null. Candidates are listed in order of preference, snap scripts are replaced by the snap they
 * start, and what can't be executed is dropped. A snap is taken only when nothing else is left.
 */
import { accessSync, constants } from "node:fs";
import path from "node:path";
import { followSnapScript, isSnap } from "./snap.ts";

const commandNames = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
];

const macApplications = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
];

const windowsPrograms = [
  "Google\\Chrome\\Application\\chrome.exe",
  "Chromium\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
];

/** The program of an installed Chromium, Chrome or Edge; `RETROVANE_BROWSER_PATH` names another. */
export function findBrowser(environment: NodeJS.ProcessEnv = process.env): string | null {
  const chosen = environment.RETROVANE_BROWSER_PATH;
  // Returned without a check that it can run, so a wrong path shows only when the browser is
  // started.
  if (chosen) return followSnapScript(chosen);
  const programs = candidates(environment).map(followSnapScript).filter(isExecutable);
  return programs.find((program) => !isSnap(program)) ?? programs[0] ?? null;
}

function candidates(environment: NodeJS.ProcessEnv): string[] {
  if (process.platform === "darwin") return macApplications;
  if (process.platform === "win32") {
    return [environment.PROGRAMFILES, environment["PROGRAMFILES(X86)"], environment.LOCALAPPDATA]
      .filter((folder) => folder !== undefined)
      .flatMap((folder) => windowsPrograms.map((program) => path.join(folder, program)));
  }
  const folders = (environment.PATH ?? "").split(path.delimiter).filter(Boolean);
  // The name counts before the folder: with a PATH of /a:/b, /b/chromium comes before
  // /a/chromium-browser.
  return commandNames.flatMap((name) => folders.map((folder) => path.join(folder, name)));
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
