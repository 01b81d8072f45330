/*
 * Climbs from the entry script to the nearest folder with a package.json and reads the program's
 * name and version there, once, when the module loads.
 */
import { existsSync, readFileSync } from "node:fs";
import path from "node:path";

/** The folder of the program's package.json, which also gives its name and version. */
export const appFolder = findAppFolder(path.resolve(process.argv[1] ?? "."));

const description = readDescription();

export const appVersion: string = description.version ?? "0.0.0";
export const initialAppName: string = description.productName ?? description.name ?? "Application";

function findAppFolder(start: string): string {
  const folder = path.dirname(start);
  if (existsSync(path.join(folder, "package.json"))) return folder;
  // The parent of the root is the root itself, which ends the climb at the working directory.
  return folder === start ? process.cwd() : findAppFolder(folder);
}

function readDescription(): { name?: string; productName?: string; version?: string } {
  const file = path.join(appFolder, "package.json");
  return existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : {};
}
