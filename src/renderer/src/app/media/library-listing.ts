/*
 * Keeps a list of entries with its loading, error and open state, and guards it against answers
 * that overlap. Every refresh takes a number, and only the latest may write its result, error or
 * end of loading. An entry replaced meanwhile is replaced again in the answer, which may have been
 * read before the change. The order of entries is the one that the list function gives.
 */
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";

export interface LibraryListingState<Entry> {
  entries: readonly Entry[];
  errorMessage: string | undefined;
  loading: boolean;
  /** Whether its screen is shown. */
  open: boolean;
}

/** What is kept of all games, newest first, as its screen shows it. */
export class LibraryListing<Entry> {
  readonly store: StoreApi<LibraryListingState<Entry>> = createStore(() => ({
    entries: [],
    errorMessage: undefined,
    loading: false,
    open: false,
  }));
  readonly #list: () => Promise<Entry[]>;
  readonly #failureTitle: string;
  readonly #showToast: ShowToast;
  #newest = 0;
  /** What a listing that goes on doesn't know of. */
  #replacements: ((entries: readonly Entry[]) => readonly Entry[])[] = [];

  constructor(list: () => Promise<Entry[]>, failureTitle: string, showToast: ShowToast) {
    this.#list = list;
    this.#failureTitle = failureTitle;
    this.#showToast = showToast;
  }

  openLibrary = (): Promise<void> => {
    this.store.setState({ open: true });
    return this.refreshLibrary();
  };

  closeLibrary = (): void => this.store.setState({ open: false });

  refreshLibrary = async (): Promise<void> => {
    const listing = ++this.#newest;
    // Earlier replacements are dropped because this listing begins after them.
    this.#replacements = [];
    this.store.setState({ loading: true });
    await attempt(this.#showToast, this.#failureTitle, async () => {
      try {
        const listed: readonly Entry[] = await this.#list();
        if (listing !== this.#newest) return;
        const entries = this.#replacements.reduce((current, replace) => replace(current), listed);
        this.store.setState({ entries, errorMessage: undefined });
      } catch (error) {
        // A late failure is swallowed just like a late result. For the latest listing, the old
        // entries stay beside the error message, and the rethrow hands the failure to attempt.
        if (listing !== this.#newest) return;
        this.store.setState({ errorMessage: describeFailure(error) });
        throw error;
      }
    });
    // With listings 1 and 2 under way, the end of 1 leaves loading on, since 2 is still awaited.
    if (listing === this.#newest) this.store.setState({ loading: false });
  };

  replaceEntry(isReplaced: (entry: Entry) => boolean, next: Entry): void {
    const replace = (entries: readonly Entry[]) =>
      entries.map((entry) => (isReplaced(entry) ? next : entry));
    // Recorded even when no listing is running; the next refresh clears it. Replacements run in
    // the order they were made, so the last one for an entry wins.
    this.#replacements.push(replace);
    this.store.setState(({ entries }) => ({ entries: replace(entries) }));
  }
}
