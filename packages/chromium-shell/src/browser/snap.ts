import { createHash } from "node:crypto";
import { closeSync, openSync, readSync, realpathSync } from "node:fs";
import os from "node:os";
import path from "node:path";

/** Ubuntu's packages of browsers hold no more than a script that runs the snap. */
export function followSnapScript(program: string): string {
  const script = /^#!.*?(\/snap\/bin\/[\w-]+)/s.exec(readBeginning(program));
  return script?.[1] ?? program;
}

export function isSnap(program: string): boolean {
  try {
    return path.basename(realpathSync(program)) === "snap";
  } catch {
    return false;
  }
}

/** Where the browser keeps what belongs to a profile. Snaps may not write to hidden folders. */
export function findBrowserFolder(program: string, profileFolder: string): string {
  if (!isSnap(program)) return path.join(profileFolder, "browser");
  const profile = createHash("sha256").update(profileFolder).digest("hex").slice(0, 16);
  const snapFolder = path.join(os.homedir(), "snap", path.basename(program), "common");
  return path.join(snapFolder, `retrovane-desktop-${profile}`);
}

function readBeginning(file: string): string {
  try {
    const descriptor = openSync(file, "r");
    try {
      const bytes = Buffer.alloc(4096);
      return bytes.toString("latin1", 0, readSync(descriptor, bytes));
    } finally {
      closeSync(descriptor);
    }
  } catch {
    return "";
  }
}
