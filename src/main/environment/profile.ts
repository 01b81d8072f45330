/*
 * Places the four folders in which Electron keeps an application's data under one profile folder,
 * and makes them with access for their owner alone. The paths have to be set before the folders
 * are made, because the second step asks Electron for the paths that hold at that moment. One
 * table of name pairs drives both steps.
 */
import { accessSync, chmodSync, constants, mkdirSync } from "node:fs";
import path from "node:path";
import { explainFailure } from "@retrovane/node-kit/system-reason";
import { app } from "electron";

/**
 * Electron's name for a path comes first, the folder's name inside the profile second.
 */
const profilePathNames = [
  ["userData", "user-data"],
  ["sessionData", "session-data"],
  ["logs", "logs"],
  ["crashDumps", "crash-dumps"],
] as const;

const ownerOnly = 0o700;

/** The library can still be played, and room be made. */
const fullDiskCodes: unknown[] = ["EDQUOT", "ENOSPC"];

/** What a user plays and saves is nobody else's on the same computer. */
export function protectProfileFolders(): void {
  for (const [shellFolder] of profilePathNames) {
    const folder = app.getPath(shellFolder);
    try {
      provideFolder(folder);
    } catch (error) {
      // A full disk costs a warning and the loop goes on; other errors end it with the folder
      // named.
      if (!fullDiskCodes.includes((error as NodeJS.ErrnoException).code)) {
        throw explainFailure(error as Error, `The folder ${folder} can't be used`);
      }
      console.warn(`${folder} can't be made: ${(error as Error).message}`);
    }
  }
}

function provideFolder(folder: string): void {
  // An existing folder is no error here, but it keeps its old mode, hence the chmod that follows.
  mkdirSync(folder, { mode: ownerOnly, recursive: true });
  try {
    chmodSync(folder, ownerOnly);
  } catch (error) {
    console.warn(`${folder} can't be kept from other users: ${(error as Error).message}`);
  }
  // For a folder this asks for the right to enter it. It throws to the caller, unlike a failed
  // chmod.
  accessSync(folder, constants.X_OK);
}

/** `RETROVANE_DESKTOP_PROFILE` keeps a second installation's data apart from the first. */
export function configureDesktopProfilePaths(): void {
  const profileName = normalizeProfileName(process.env.RETROVANE_DESKTOP_PROFILE);
  if (profileName === null) return;
  const profileRoot = process.env.RETROVANE_DESKTOP_PROFILE_ROOT ?? ".retrovane-profiles";
  // A relative root counts from the working directory.
  const profilePath = path.join(path.resolve(profileRoot), profileName);
  for (const [shellFolder, directoryName] of profilePathNames) {
    app.setPath(shellFolder, path.join(profilePath, directoryName));
  }
  console.info(`[retrovane-profile] using isolated profile ${profileName} at ${profilePath}`);
}

export function normalizeProfileName(name: string | undefined): string | null {
  // " my profile!! " is trimmed, then each run of other characters becomes one dash:
  // "my-profile-". A blank name ends up empty and so null.
  return name?.trim().replace(/[^A-Za-z0-9._-]+/g, "-") || null;
}
