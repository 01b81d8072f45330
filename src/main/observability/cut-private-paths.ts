import { type CutPaths, createPathCutter } from "@retrovane/shared/observability";
import { app } from "electron";

let cutPaths: CutPaths | undefined;

/** The folders whose names can tell who uses this computer. */
export function privateFolders(): string[] {
  return [app.getPath("userData"), app.getPath("temp"), app.getPath("home")];
}

/** Takes paths out of a text that leaves the computer. */
export function cutPrivatePaths(text: string): string {
  cutPaths ??= createPathCutter(privateFolders());
  return cutPaths(text);
}
