/*
 * Compares paths by their absolute form, so "a/../b" and "b" count as one.
 */
import path from "node:path";

export function dedupePaths(paths: readonly string[]): string[] {
  return [...new Set(paths.map((entry) => path.resolve(entry)))];
}

export function withoutPaths(paths: readonly string[], removed: readonly string[]): string[] {
  const gone = new Set(removed.map((entry) => path.resolve(entry)));
  // What stays keeps its original spelling and order.
  return paths.filter((entry) => !gone.has(path.resolve(entry)));
}
