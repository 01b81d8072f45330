import { mkdirSync } from "node:fs";
import path from "node:path";
import { app } from "electron";

const profilePathNames = [
  ["userData", "user-data"],
  ["sessionData", "session-data"],
  ["logs", "logs"],
  ["crashDumps", "crash-dumps"],
] as const;

/** `RETROVANE_DESKTOP_PROFILE` keeps a second installation's data apart from the first. */
export function configureDesktopProfilePaths(): void {
  const profileName = normalizeProfileName(process.env.RETROVANE_DESKTOP_PROFILE);
  if (profileName === null) return;
  const profileRoot = process.env.RETROVANE_DESKTOP_PROFILE_ROOT ?? ".retrovane-profiles";
  const profilePath = path.join(path.resolve(profileRoot), profileName);
  for (const [shellFolder, directoryName] of profilePathNames) {
    const directoryPath = path.join(profilePath, directoryName);
    mkdirSync(directoryPath, { recursive: true });
    app.setPath(shellFolder, directoryPath);
  }
  console.info(`[retrovane-profile] using isolated profile ${profileName} at ${profilePath}`);
}

export function normalizeProfileName(name: string | undefined): string | null {
  return name?.trim().replace(/[^A-Za-z0-9._-]+/g, "-") || null;
}
