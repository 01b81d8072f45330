/*
 * Holds the user's filters and the list that results from them, and carries out imports and edits
 * through the desktop services. Games come in through showHome alone: an edit sends its request,
 * asks for a refresh of the home model and never touches the list itself. Every change of a filter
 * goes through one private method that recomputes the visible games in the same step. Imports pass
 * through a chain that counts them, turns failures into toasts and tells when nothing new came in.
 * Other failures go to the user, the caller or both, depending on the method.
 */
import {
  type DesktopLibraryImport,
  idleProgressSnapshot,
  type LibraryDiscSetUpdatePayload,
  type LibraryGame,
  type LibraryGameLaunchPreferencesUpdatePayload,
  type LibraryGameMetadataPayload,
  type LibraryGameSystemUpdatePayload,
  type LibraryMetadataProgressSnapshot,
  type MetadataResolutionResult,
} from "@retrovane/shared/library";
import type { PlatformDescriptor, PlatformId } from "@retrovane/shared/platform";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { PageStorage } from "../services/page-storage.ts";
import { attempt } from "../toasts/attempt.ts";
import { launchToastKey, type ShowToast } from "../toasts/toast-queue.ts";
import {
  createLibraryGameFilter,
  defaultLibrarySortKey,
  type LibraryGameFilters,
  type LibraryNavigationFilterId,
  type LibrarySortKey,
} from "./sort-and-filter-games.ts";

export type LibraryViewMode = "gallery" | "list";

/**
 * The list of filtered games is derived from the filters beside it and from the library, so the
 * two must be set together, through #filter.
 */
export interface LibraryState extends LibraryGameFilters {
  filteredLibraryGames: readonly LibraryGame[];
  importActive: boolean;
  metadataProgress: LibraryMetadataProgressSnapshot;
  viewMode: LibraryViewMode;
}

/**
 * Several of these functions are taken off the object and called on their own, so they must not
 * depend on "this".
 */
export interface LibraryDependencies
  extends Pick<
    DesktopServices,
    | "addImportedSourcePaths"
    | "addImportedSources"
    | "addWatchFolder"
    | "deleteLibraryGame"
    | "getPathForFile"
    | "importArtworkAsset"
    | "refreshMissingLibraryGameMetadata"
    | "removeImportedSource"
    | "resolveLibraryGameMetadata"
    | "revealLibraryGameSource"
    | "updateLibraryGameDiscSet"
    | "updateLibraryGameLaunchPreferences"
    | "updateLibraryGameMetadata"
    | "updateLibraryGameSystem"
  > {
  forgetLaunchError(): void;
  localStorage: PageStorage;
  /** Never fails. */
  refreshDesktopHomeModel: () => Promise<void>;
  showToast: ShowToast;
}

const librarySortKeyStorageKey = "retrovane.desktop.librarySortKey";

/** What the user has chosen to see of the library, and all that can be done to it. */
export class Library {
  readonly store: StoreApi<LibraryState>;
  readonly #dependencies: LibraryDependencies;
  /**
   * The whole library, unfiltered. It is needed beside the filter to tell which games an import
   * has added.
   */
  #libraryGames: readonly LibraryGame[] = [];
  /**
   * Fields are set in the order they are written, so this has to stay below the games that it
   * reads.
   */
  #filterGames = createLibraryGameFilter(this.#libraryGames);
  /**
   * A count and not a flag, because several imports can run at once and the first to end must not
   * hide the others.
   */
  #runningImports = 0;

  constructor(dependencies: LibraryDependencies) {
    this.#dependencies = dependencies;
    // The list stays empty until showHome brings games. The sort key is the only choice read from
    // storage here.
    this.store = createStore(() => ({
      activeNavigationFilterId: "all",
      filteredLibraryGames: [],
      importActive: false,
      metadataProgress: idleProgressSnapshot,
      searchQuery: "",
      selectedGenreIds: [],
      selectedPlatformIds: [],
      sortKey: readStoredLibrarySortKey(dependencies.localStorage),
      viewMode: "gallery",
    }));
  }

  /** Takes the games and consoles that there are now. */
  showHome(home: {
    libraryGames: readonly LibraryGame[];
    platformFilters: readonly PlatformDescriptor[];
  }): void {
    // Compared by identity, so the filter is built anew only for a new array. Games changed inside
    // the same array would go unnoticed.
    if (home.libraryGames !== this.#libraryGames) {
      this.#libraryGames = home.libraryGames;
      this.#filterGames = createLibraryGameFilter(home.libraryGames);
    }
    const { selectedPlatformIds } = this.store.getState();
    // Runs even if no console was dropped, as this is also what puts new games into the visible
    // list. With "nes" and "gg" chosen and only "gb" and "nes" on offer, "nes" remains.
    this.#filter({
      selectedPlatformIds: selectedPlatformIds.filter((selectedId) =>
        home.platformFilters.some(({ id }) => id === selectedId),
      ),
    });
  }

  setSearchQuery = (searchQuery: string): void => this.#filter({ searchQuery });

  selectNavigationFilter = (activeNavigationFilterId: LibraryNavigationFilterId): void =>
    this.#filter({ activeNavigationFilterId });

  selectSortKey = (sortKey: LibrarySortKey): void => {
    // Written under the key that the constructor reads, so the next Library starts with this
    // order.
    this.#dependencies.localStorage.setItem(librarySortKeyStorageKey, sortKey);
    this.#filter({ sortKey });
  };

  /**
   * Sets the store directly, since the mode doesn't affect which games are listed.
   */
  selectViewMode = (viewMode: LibraryViewMode): void => this.store.setState({ viewMode });

  /**
   * Reads the current choice when called, so two quick clicks on one console cancel each other
   * out.
   */
  togglePlatformFilter = (platformId: PlatformId): void =>
    this.#filter({
      selectedPlatformIds: toggle(this.store.getState().selectedPlatformIds, platformId),
    });

  clearPlatformFilters = (): void => this.#filter({ selectedPlatformIds: [] });

  toggleGenreFilter = (genreId: string): void =>
    this.#filter({ selectedGenreIds: toggle(this.store.getState().selectedGenreIds, genreId) });

  clearGenreFilters = (): void => this.#filter({ selectedGenreIds: [] });

  /**
   * Resets everything that can hide a game. The sort key and the view mode hide none and are kept.
   */
  showAllGames = (): void =>
    this.#filter({
      activeNavigationFilterId: "all",
      searchQuery: "",
      selectedGenreIds: [],
      selectedPlatformIds: [],
    });

  updateMetadataProgress = (metadataProgress: LibraryMetadataProgressSnapshot): void =>
    this.store.setState({ metadataProgress });

  addImportedSources = (): Promise<void> =>
    this.#importFiles(this.#dependencies.addImportedSources);

  /**
   * Goes straight to #import, so a folder that brings no new game gives no message, unlike chosen
   * or dropped files.
   */
  addWatchFolder = (): Promise<void> =>
    this.#import("Watch folder failed", this.#dependencies.addWatchFolder);

  importDroppedFiles = async (files: readonly File[]): Promise<void> => {
    const { addImportedSourcePaths, getPathForFile, showToast } = this.#dependencies;
    // An empty path marks a file that can't be found on disk. Of "notes.txt" and "link" in the
    // tests, only "/games/notes.txt" is sent on.
    const importedSourcePaths = files.map(getPathForFile).filter((path) => path !== "");
    // Returns before any import is counted, so importActive doesn't change.
    if (importedSourcePaths.length === 0) {
      const message = "The dropped files could not be read by the desktop shell.";
      showToast({ message, title: "Import failed", tone: "danger" });
      return;
    }
    await this.#importFiles(() => addImportedSourcePaths({ importedSourcePaths }));
  };

  /** Fails to its caller, as do all that return a value and those that say so. */
  removeImportedSource = (importedSourcePath: string): Promise<void> =>
    this.#change(() => this.#dependencies.removeImportedSource(importedSourcePath));

  revealLibraryGameSource = async (libraryGameId: string): Promise<void> => {
    // No refresh follows, because showing a file changes nothing in the library.
    await this.#attempt("Could not show ROM file", () =>
      this.#dependencies.revealLibraryGameSource(libraryGameId),
    );
  };

  /** Fails to its caller. */
  applyRomSettingsDraft = (draft: LibraryGameMetadataPayload): Promise<void> =>
    this.#change(() => this.#dependencies.updateLibraryGameMetadata(draft));

  /** Fails to its caller. */
  updateLibraryGameLaunchPreferences = (
    payload: LibraryGameLaunchPreferencesUpdatePayload,
  ): Promise<void> =>
    this.#change(() => this.#dependencies.updateLibraryGameLaunchPreferences(payload));

  updateLibraryGameDiscSet = async (payload: LibraryDiscSetUpdatePayload): Promise<void> => {
    // #attempt lies around #change, so a failed request ends in a toast and the promise still
    // resolves. Callers can't tell from it whether the update worked.
    await this.#attempt("Disc set update failed", () =>
      this.#change(() => this.#dependencies.updateLibraryGameDiscSet(payload)),
    );
  };

  /** Tells how it went, and fails to its caller too. */
  updateLibraryGameSystem = async (payload: LibraryGameSystemUpdatePayload): Promise<void> => {
    const { showToast, updateLibraryGameSystem } = this.#dependencies;
    // Written out rather than left to #attempt, which would keep the error from the caller.
    try {
      await this.#change(() => updateLibraryGameSystem(payload));
    } catch (error) {
      const message = describeFailure(error);
      showToast({ message, title: "System update failed", tone: "danger" });
      // Also keeps the success message below from being shown.
      throw error;
    }
    showToast({
      message: "Metadata and launch overrides were reset for this ROM.",
      title: "System updated",
      tone: "success",
    });
  };

  /** Fails to its caller. */
  deleteLibraryGame = (libraryGameId: string): Promise<void> =>
    this.#change(() => this.#dependencies.deleteLibraryGame({ libraryGameId }));

  /** Gives the new cover's address, or nothing for a file that isn't on disk. */
  importArtworkAsset = async (libraryGameId: string, file: File): Promise<string | undefined> => {
    const { getPathForFile, importArtworkAsset } = this.#dependencies;
    const sourceFilePath = getPathForFile(file);
    // Returned before the service is asked, so the caller can tell an unusable file from a failed
    // import, which rejects.
    if (sourceFilePath === "") return undefined;
    // Only the address is handed back; neither the store nor the home model is updated here.
    return (await importArtworkAsset({ libraryGameId, sourceFilePath })).coverAssetUrl;
  };

  importArtworkAssetFromUrl = async (libraryGameId: string, sourceUrl: string): Promise<string> => {
    const { importArtworkAsset } = this.#dependencies;
    const asset = await importArtworkAsset({ libraryGameId, sourceFilePath: "", sourceUrl });
    return asset.coverAssetUrl;
  };

  resolveLibraryGameMetadata = (libraryGameId: string): Promise<MetadataResolutionResult> =>
    this.#dependencies.resolveLibraryGameMetadata({ forceRefresh: true, libraryGameId });

  refreshMissingLibraryGameMetadata = async (): Promise<void> => {
    const { refreshMissingLibraryGameMetadata, showToast } = this.#dependencies;
    await this.#attempt("Metadata refresh failed", async () => {
      const metadataProgress = await refreshMissingLibraryGameMetadata();
      // Stored before the toast, so the progress display already has the numbers that the message
      // speaks of.
      this.updateMetadataProgress(metadataProgress);
      const { totalCount } = metadataProgress;
      // Zero is a success too, but nothing has been queued, so it gets a message of its own.
      if (totalCount === 0) {
        showToast({
          message: "Every game with metadata enabled already has metadata and artwork.",
          title: "Metadata is up to date",
          tone: "default",
        });
        return;
      }
      showToast({
        message: `Queued ${totalCount} game${totalCount === 1 ? "" : "s"} for metadata repair.`,
        title: "Metadata refresh started",
        tone: "success",
      });
    });
  };

  #filter(changes: Partial<LibraryGameFilters>): void {
    // The updater gets the latest state, and the changes are spread over it before filtering, so
    // the list matches the new filters. One setState for both keeps subscribers from seeing new
    // filters beside an old list.
    this.store.setState((state) => ({
      ...changes,
      filteredLibraryGames: this.#filterGames({ ...state, ...changes }),
    }));
  }

  async #change(request: () => Promise<unknown>): Promise<void> {
    // The refresh has to wait for the request, or it could fetch the library as it was before. If
    // the request rejects, the refresh is skipped and the error goes on to the caller.
    await request();
    await this.#dependencies.refreshDesktopHomeModel();
  }

  #importFiles(request: () => Promise<DesktopLibraryImport>): Promise<void> {
    return this.#import("Import failed", async () => {
      // Noted before the request, since showHome may replace the games while it runs and the new
      // ones would then look known.
      const knownIds = new Set(listContentIds(this.#libraryGames));
      const { isCancelled, libraryGames } = await request();
      // One unknown id is enough to stay silent. It may be a disc's: a second disc joins a listed
      // game and leaves the number of games as it was.
      if (isCancelled || listContentIds(libraryGames).some((id) => !knownIds.has(id))) return;
      // A launch may have asked for them, as the file of one was missing: this takes its message's place.
      this.#dependencies.forgetLaunchError();
      const title = "Your library has these games.";
      this.#dependencies.showToast({
        dedupeKey: launchToastKey,
        message: "",
        title,
        tone: "success",
      });
    });
  }

  async #import(failureTitle: string, request: () => Promise<unknown>): Promise<void> {
    // Raised before the first await, so an import that starts meanwhile finds the count already
    // correct.
    this.#runningImports += 1;
    this.store.setState({ importActive: true });
    // The lines below must run after a failure too. They do because #attempt reports the error
    // instead of passing it on; with a bare await, one failed import would leave importActive true
    // for good.
    await this.#attempt(failureTitle, () => this.#change(request));
    this.#runningImports -= 1;
    // With two running, the end of the first leaves 1 and the state stays active; the second
    // brings it to 0.
    this.store.setState({ importActive: this.#runningImports > 0 });
  }

  /**
   * Supplies the toast function, so that callers give only a title and the action.
   */
  #attempt(failureTitle: string, action: () => Promise<void>): Promise<boolean> {
    return attempt(this.#dependencies.showToast, failureTitle, action);
  }
}

function readStoredLibrarySortKey(storage: PageStorage): LibrarySortKey {
  // Storage can hold nothing or a word that is no sort key, so the value is checked before it is
  // used as one.
  const stored = storage.getItem(librarySortKeyStorageKey);
  return isLibrarySortKey(stored) ? stored : defaultLibrarySortKey;
}

function isLibrarySortKey(value: unknown): value is LibrarySortKey {
  // The keys are listed by hand. One that is added to the type but not here could be chosen, yet
  // would be read back as the default.
  return value === "az" || value === "recent" || value === "system";
}

function toggle<Item>(items: readonly Item[], item: Item): Item[] {
  // Gives a new array either way and leaves the stored one untouched. Toggling "gg" on ["nes"]
  // gives ["nes", "gg"], and toggling it again gives ["nes"].
  return items.includes(item) ? items.filter((other) => other !== item) : [...items, item];
}

/** Every game and every disc, whichever of them the library shows. */
function listContentIds(libraryGames: readonly LibraryGame[]): string[] {
  // A game's own id can appear twice, once as the game and once as a disc. That does no harm, as
  // the callers only ask whether an id is present.
  return libraryGames.flatMap(({ discSet, id }) => [
    id,
    ...(discSet?.discs ?? []).map(({ libraryGameId }) => libraryGameId),
  ]);
}
