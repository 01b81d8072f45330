import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";

/** For what makes the window nicer: it opens without that, too, when the disk is full. */
export function tryToWrite(file: string, content: string): boolean {
  try {
    mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
    writeFileSync(file, content);
    return true;
  } catch (error) {
    console.warn(`Could not write ${file}`, error);
    return false;
  }
}
