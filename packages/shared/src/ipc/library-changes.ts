import type {
  DesktopLibraryImportedSource,
  DesktopLibrarySnapshot,
  LibraryGame,
} from "../library/index.ts";

/** A library that the page was sent, as both sides remember it. */
export interface SentLibrary {
  library: DesktopLibrarySnapshot;
  number: number;
}

/** What was in the last list crosses as its place there; null is that very list. */
type ListChanges<Item> = (Item | number)[] | null;

/** How a library crosses to the page. */
export interface LibraryChanges
  extends Omit<DesktopLibrarySnapshot, "importedSources" | "libraryGames"> {
  /** The number of the library whose places these are; null for none. */
  basedOn: number | null;
  importedSources: ListChanges<DesktopLibraryImportedSource>;
  libraryGames: ListChanges<LibraryGame>;
  number: number;
}

/** Only what is the same object as before counts as unchanged. */
export function findLibraryChanges(
  { library, number }: SentLibrary,
  before: SentLibrary | undefined,
): LibraryChanges {
  return {
    ...library,
    basedOn: before?.number ?? null,
    importedSources: findChanges(library.importedSources, before?.library.importedSources),
    libraryGames: findChanges(library.libraryGames, before?.library.libraryGames),
    number,
  };
}

/** Gives nothing where the changes are based on another library. */
export function applyLibraryChanges(
  { basedOn, number, ...changes }: LibraryChanges,
  before: SentLibrary | undefined,
): SentLibrary | undefined {
  if (basedOn !== null && basedOn !== before?.number) return undefined;
  const library = {
    ...changes,
    importedSources: applyChanges(changes.importedSources, before?.library.importedSources),
    libraryGames: applyChanges(changes.libraryGames, before?.library.libraryGames),
  };
  return { library, number };
}

function findChanges<Item>(items: Item[], before: Item[] = []): ListChanges<Item> {
  if (items === before) return null;
  const places = new Map(before.map((item, place) => [item, place]));
  return items.map((item) => places.get(item) ?? item);
}

function applyChanges<Item>(changes: ListChanges<Item>, before: Item[] = []): Item[] {
  if (!changes) return before;
  return changes.map((change) => (typeof change === "number" ? (before[change] as Item) : change));
}
