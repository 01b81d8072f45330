/*
 * Builds one path cutter from the folders of the program and the user on the first call, and
 * reuses it for every later text.
 */
import path from "node:path";
import {
  type CutPaths,
  createPathCutter,
  type KnownFolders,
} from "@retrovane/shared/observability";
import { app } from "electron";

let cutPaths: CutPaths | undefined;

export function findKnownFolders(): KnownFolders {
  return {
    application: path.dirname(import.meta.dirname),
    private: [app.getPath("userData"), app.getPath("temp"), app.getPath("home")],
  };
}

/** Takes paths out of a text that leaves the computer. */
export function cutPrivatePaths(text: string): string {
  cutPaths ??= createPathCutter(findKnownFolders());
  return cutPaths(text);
}
