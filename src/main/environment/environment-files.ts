import {
  closeSync,
  constants,
  existsSync,
  fstatSync,
  openSync,
  readFileSync,
  statSync,
} from "node:fs";
import path from "node:path";
import { parse } from "dotenv";
import { app } from "electron";

const candidateFileNames = [
  ".env.local",
  ".env",
  path.join("apps", "desktop", ".env.local"),
  path.join("apps", "desktop", ".env"),
];

/** Sets the variables of all environment files; those that are already set win. */
export function loadDesktopEnvironment(): void {
  for (const filePath of createEnvironmentFileCandidates()) {
    if (!existsSync(filePath)) continue;
    for (const [name, value] of Object.entries(readVariables(filePath))) {
      process.env[name] ??= value;
    }
  }
}

export function createEnvironmentFileCandidates(): string[] {
  const directories = app.isPackaged ? listInstalledDirectories() : listDevelopmentDirectories();
  const candidates = directories.flatMap((directory) =>
    candidateFileNames.map((name) => path.join(directory, name)),
  );
  return [...new Set(candidates)];
}

/** None from outside the installation, where others may be able to leave files. */
function listInstalledDirectories(): string[] {
  const { resourcesPath } = process;
  return [app.getAppPath(), resourcesPath, path.dirname(resourcesPath)];
}

function listDevelopmentDirectories(): string[] {
  const roots = [process.cwd(), app.getAppPath(), import.meta.dirname];
  return [...new Set(roots.flatMap((root) => createAncestorDirectories(root)))];
}

/** The folder and its parents, up to and with the one that holds ".git". */
export function createAncestorDirectories(startDirectory: string): string[] {
  const directories: string[] = [];
  let directory = path.resolve(startDirectory);
  while (true) {
    directories.push(directory);
    const parent = path.dirname(directory);
    if (parent === directory || existsSync(path.join(directory, ".git"))) return directories;
    directory = parent;
  }
}

function readVariables(filePath: string): Record<string, string> {
  try {
    const file = openSync(filePath, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
    try {
      if (isTrustedOwner(fstatSync(file).uid)) return parse(readFileSync(file));
      console.warn(`${filePath} belongs to another user, so it isn't read.`);
      return {};
    } finally {
      closeSync(file);
    }
  } catch (error) {
    console.warn(`Could not read environment file ${filePath}.`, error);
    return {};
  }
}

/** These files name programs that are run, and the folders above may be open to everybody. */
function isTrustedOwner(userId: number): boolean {
  const ownUserId = process.getuid?.();
  if (ownUserId === undefined) return true; // Windows
  return [0, ownUserId, statSync(app.getAppPath()).uid].includes(userId);
}
