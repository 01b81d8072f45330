/*
 * Finds the user's standard folders, taking a noted location first and otherwise the English name
 * below the home folder.
 */
import { readFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";

const folderNames = {
  desktop: "Desktop",
  documents: "Documents",
  downloads: "Downloads",
  music: "Music",
  pictures: "Pictures",
  videos: process.platform === "darwin" ? "Movies" : "Videos",
};
export type UserFolder = keyof typeof folderNames;

export function isUserFolder(name: string): name is UserFolder {
  return name in folderNames;
}

export function findUserFolder(name: UserFolder): string {
  return findNotedFolder(name) ?? path.join(os.homedir(), folderNames[name]);
}

/** Linux desktops name these folders in the user's language, and note them in a file. */
function findNotedFolder(name: UserFolder): string | undefined {
  // Only downloads loses its plural: it is looked up as XDG_DOWNLOAD_DIR, while music becomes
  // XDG_MUSIC_DIR.
  const variable = `XDG_${name === "downloads" ? "DOWNLOAD" : name.toUpperCase()}_DIR`;
  const configuration = process.env.XDG_CONFIG_HOME || path.join(os.homedir(), ".config");
  try {
    const notes = readFileSync(path.join(configuration, "user-dirs.dirs"), "utf8");
    const noted = new RegExp(`^${variable}="(.+)"$`, "m").exec(notes)?.[1];
    // With the home folder /home/user, a noted "$HOME/Musik" becomes /home/user/Musik.
    return noted?.replace("$HOME", os.homedir());
  } catch {
    // A missing file is no error: the caller falls back to the default name.
    return undefined;
  }
}
