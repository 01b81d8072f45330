export function compareLibraryGameByTitle(a: { title: string }, b: { title: string }): number {
  return a.title.localeCompare(b.title);
}

/** For watch folders and imported sources. */
export function compareByPath(a: { path: string }, b: { path: string }): number {
  return a.path.localeCompare(b.path);
}
