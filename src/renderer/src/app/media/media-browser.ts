import { createStore, type StoreApi } from "zustand/vanilla";
import type { LibraryListing } from "./library-listing.ts";
import { createMediaEntryKey, type MediaEntry, type MediaLibraryFilters } from "./media-entries.ts";

export interface MediaBrowserState extends MediaLibraryFilters {
  /** Its next press on "Delete" deletes it. */
  armedDeleteKey: string | null;
  /** On its way out: nothing may hold its file open. */
  deletingKey: string | null;
  editingKey: string | null;
  selectedKey: string | null;
}

const nothingChosen = { armedDeleteKey: null, editingKey: null, selectedKey: null };

/** What the user looks at in one library. Search, game and order last from one opening to the next. */
export class MediaBrowser<Entry extends MediaEntry> {
  readonly store: StoreApi<MediaBrowserState> = createStore(() => ({
    ...nothingChosen,
    deletingKey: null,
    gameId: null,
    query: "",
    sortMode: "newest",
  }));
  readonly #deleteEntry: (entry: Entry) => Promise<unknown>;

  constructor(listing: LibraryListing<Entry>, deleteEntry: (entry: Entry) => Promise<unknown>) {
    this.#deleteEntry = deleteEntry;
    listing.store.subscribe(({ entries, open }, before) => {
      if (before.open && !open) this.store.setState(nothingChosen);
      // The last entry of a game takes its filter along.
      const { gameId } = this.store.getState();
      const isGone = gameId !== null && !entries.some((entry) => entry.gameId === gameId);
      if (isGone) this.filter({ gameId: null });
    });
  }

  filter = (changes: Partial<MediaLibraryFilters>): void => this.store.setState(changes);

  select = (entry: Entry): void =>
    this.store.setState({ armedDeleteKey: null, selectedKey: createMediaEntryKey(entry) });

  /** What is shown without a choice stays, whatever is edited or sorted. */
  keepShown = (entry: Entry): void => {
    const selectedKey = createMediaEntryKey(entry);
    if (selectedKey !== this.store.getState().selectedKey) this.store.setState({ selectedKey });
  };

  edit = (entry: Entry | null): void =>
    this.store.setState({ editingKey: entry && createMediaEntryKey(entry) });

  /** The first press asks, the second deletes. */
  pressDelete = async (entry: Entry): Promise<void> => {
    const key = createMediaEntryKey(entry);
    const { armedDeleteKey, deletingKey } = this.store.getState();
    if (deletingKey === key) return;
    if (armedDeleteKey !== key) {
      this.store.setState({ armedDeleteKey: key });
      return;
    }
    this.store.setState({ deletingKey: key });
    await new Promise((resolve) => setTimeout(resolve)); // the player lets go of the file
    await this.#deleteEntry(entry);
    this.store.setState(({ editingKey }) => ({
      armedDeleteKey: null,
      deletingKey: null,
      editingKey: editingKey === key ? null : editingKey,
    }));
  };
}
