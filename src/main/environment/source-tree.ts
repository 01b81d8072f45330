import { existsSync } from "node:fs";
import path from "node:path";
import { app } from "electron";
import { createAncestorDirectories } from "./environment-files.ts";

/**
 * The root of the source tree that the application runs from. Neither an installed application nor
 * the folder in which it is started has one: what lies there is somebody else's.
 */
export function findSourceTreeRoot(): string | undefined {
  if (app.isPackaged) return undefined;
  return createAncestorDirectories(app.getAppPath()).find((directoryPath) =>
    ["package.json", "native/runner/package.json"].every((name) =>
      existsSync(path.join(directoryPath, name)),
    ),
  );
}
