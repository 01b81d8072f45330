const collator = new Intl.Collator();

export function compareLibraryGameByTitle(a: { title: string }, b: { title: string }): number {
  return collator.compare(a.title, b.title);
}

/** For watch folders and imported sources. */
export function compareByPath(a: { path: string }, b: { path: string }): number {
  return collator.compare(a.path, b.path);
}
