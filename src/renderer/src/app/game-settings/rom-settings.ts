/*
 * Keeps the state of one game's settings in a store and carries out what the user does there. The
 * library's record and the unsaved edits are held apart and merged when a draft is made, so a
 * newer record doesn't wipe out typing. Saves, lookups and cover changes go through `#write`,
 * which waits its turn, reads the record afresh and stores a whole draft. Console, launch, disc
 * and delete requests wait in the same queue but call the library directly. Flags in the store
 * keep actions that would clash from overlapping.
 */
import type {
  LibraryDiscSetUpdatePayload,
  LibraryGame,
  LibraryGameMetadataPayload,
} from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import type { DesktopCoreGraphicsProfile } from "@retrovane/shared/settings";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { Library } from "../library/library.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import { keepLookupNews, resolveRomSettingsMetadataNoUpdateMessage } from "./metadata-lookup.ts";
import {
  createRomSettingsArtworkDraft,
  createRomSettingsDraft,
  type RomSettingsEdits,
  toggleRomSettingsGenreTag,
} from "./rom-settings-draft.ts";

export interface RomSettingsState {
  aboutExpanded: boolean;
  artworkImportError: string | null;
  artworkUrl: string;
  confirmDeleteOpen: boolean;
  deleting: boolean;
  discAttachOpen: boolean;
  edits: RomSettingsEdits;
  /** As the library has it now. */
  game: LibraryGame;
  launchError: string | null;
  metadataApplyMessage: string | null;
  /**
   * Also explains a lookup that succeeded but had nothing to apply.
   */
  metadataResolveError: string | null;
  /** What was chosen, while it is being stored. */
  pendingGraphicsProfile: DesktopCoreGraphicsProfile | null | undefined;
  pendingSystemId: PlatformId | undefined;
  resolvingMetadata: boolean;
  saving: boolean;
  /**
   * Null until the screenshots have been listed, and it stays null if that fails.
   */
  screenshotCount: number | null;
  systemUpdateError: string | null;
  systemUpdated: boolean;
  updatingDiscSet: boolean;
  uploadingArtwork: boolean;
}

export interface RomSettingsDependencies {
  close(): void;
  getLibrarySnapshot: DesktopServices["getLibrarySnapshot"];
  /** Runs one write after another. */
  inTurn<Result>(write: () => Promise<Result>): Promise<Result>;
  /**
   * False once the dialog is closed or shows other settings; failures then need a toast to be
   * seen.
   */
  isShown(): boolean;
  library: Pick<
    Library,
    | "applyRomSettingsDraft"
    | "deleteLibraryGame"
    | "importArtworkAsset"
    | "importArtworkAssetFromUrl"
    | "resolveLibraryGameMetadata"
    | "revealLibraryGameSource"
    | "updateLibraryGameDiscSet"
    | "updateLibraryGameLaunchPreferences"
    | "updateLibraryGameSystem"
  >;
  listGameScreenshots(libraryGameId: string): Promise<readonly unknown[]>;
  showToast: ShowToast;
}

type ErrorLine = "artworkImportError" | "launchError" | "metadataResolveError";
/**
 * The settings of one game, from opening to closing. What goes on after that still ends here, so it
 * can't reach the dialog of another game.
 */
export class RomSettings {
  readonly store: StoreApi<RomSettingsState>;
  readonly #dependencies: RomSettingsDependencies;
  readonly #id: string;
  /**
   * Number of the latest cover change. A running change compares its own number with this to learn
   * whether it was overtaken.
   */
  #artworkChanges = 0;

  constructor(game: LibraryGame, dependencies: RomSettingsDependencies) {
    this.#dependencies = dependencies;
    this.#id = game.id;
    // The address field takes the remote cover's address only here; records that arrive later
    // don't touch it.
    this.store = createStore(() => ({
      aboutExpanded: false,
      artworkImportError: null,
      artworkUrl: game.remoteMetadata?.remoteCoverUrl ?? "",
      confirmDeleteOpen: false,
      deleting: false,
      discAttachOpen: false,
      edits: {},
      game,
      launchError: null,
      metadataApplyMessage: null,
      metadataResolveError: null,
      pendingGraphicsProfile: undefined,
      pendingSystemId: undefined,
      resolvingMetadata: false,
      saving: false,
      screenshotCount: null,
      systemUpdated: false,
      systemUpdateError: null,
      updatingDiscSet: false,
      uploadingArtwork: false,
    }));
    dependencies.listGameScreenshots(game.id).then(
      ({ length }) => this.store.setState({ screenshotCount: length }),
      () => {},
    );
  }

  /** Takes the newest record; what the user changed stays. */
  follow(game: LibraryGame): void {
    this.store.setState({ game });
  }

  setTitle = (title: string): void => this.#edit({ title });

  toggleGenre = (genreId: string): void => {
    const { edits, game } = this.store.getState();
    // Starts from the edited tags, or from the record's if there are none. The edit holds the
    // whole list, so tags of a newer record no longer show through afterwards.
    const { genreTags } = createRomSettingsDraft(game, edits);
    this.#edit({ genreTags: toggleRomSettingsGenreTag(genreTags, genreId) });
  };

  toggleAbout = (): void =>
    this.store.setState(({ aboutExpanded }) => ({ aboutExpanded: !aboutExpanded }));

  save = async (): Promise<void> => {
    const { deleting, saving } = this.store.getState();
    if (saving || deleting) return;
    this.store.setState({ saving: true });
    const isSaved = await this.#attempt("Could not save ROM settings", async () => {
      // The edits are read when the write gets its turn, so what was typed while it waited is
      // stored too.
      await this.#write((game) => createRomSettingsDraft(game, this.store.getState().edits));
    });
    this.store.setState({ saving: false });
    if (isSaved) this.#dependencies.close();
  };

  resolveMetadata = async (): Promise<void> => {
    // `before` is the record as the lookup starts; `#applyLookup` needs it to tell which fields
    // were changed in the meantime.
    const { game: before, pendingSystemId, resolvingMetadata } = this.store.getState();
    if (resolvingMetadata || pendingSystemId) return;
    this.store.setState({
      metadataApplyMessage: null,
      metadataResolveError: null,
      resolvingMetadata: true,
    });
    try {
      const result = await this.#dependencies.library.resolveLibraryGameMetadata(this.#id);
      // Awaited inside the `try`, so a failure to store the update is told in the same place as a
      // failed lookup.
      if (result.metadataUpdate) await this.#applyLookup(result.metadataUpdate, before);
      else {
        const metadataResolveError = resolveRomSettingsMetadataNoUpdateMessage(result);
        this.store.setState({ metadataResolveError });
      }
    } catch (error) {
      this.#tellFailure("metadataResolveError", "Metadata refresh failed", error);
    }
    this.store.setState({ resolvingMetadata: false });
  };

  setArtworkUrl = (artworkUrl: string): void => this.store.setState({ artworkUrl });

  importArtworkFile = (file: File): Promise<void> =>
    this.#changeArtwork(() => this.#dependencies.library.importArtworkAsset(this.#id, file));

  importArtworkUrl = async (): Promise<void> => {
    const artworkUrl = this.store.getState().artworkUrl.trim();
    if (artworkUrl === "") {
      this.store.setState({ artworkImportError: "Paste an artwork URL first." });
      return;
    }
    // Shows the trimmed address in the field. The import uses its own copy, so typing on doesn't
    // redirect it.
    this.store.setState({ artworkUrl });
    await this.#changeArtwork(() =>
      this.#dependencies.library.importArtworkAssetFromUrl(this.#id, artworkUrl),
    );
  };

  /**
   * Null stands for no cover and gets stored, unlike undefined, which `#changeArtwork` takes as
   * nothing to do.
   */
  clearArtwork = (): Promise<void> => this.#changeArtwork(async () => null);

  changeSystem = async (systemId: PlatformId): Promise<void> => {
    const { game, pendingSystemId, resolvingMetadata } = this.store.getState();
    // The counterpart of the check in `resolveMetadata`: the two can't overlap, because an answer
    // for the old console would be refused in the end.
    if (game.discSet || pendingSystemId || resolvingMetadata || systemId === game.systemId) return;
    this.store.setState({
      pendingSystemId: systemId,
      systemUpdated: false,
      systemUpdateError: null,
    });
    const { inTurn, library } = this.#dependencies;
    try {
      await inTurn(() => library.updateLibraryGameSystem({ libraryGameId: this.#id, systemId }));
      this.store.setState({ systemUpdated: true });
    } catch (error) {
      const systemUpdateError = describeFailure(error) || "System could not be updated.";
      this.store.setState({ systemUpdateError });
    }
    // Cleared after success and failure alike, which leaves `game` as the only source of the
    // console. That record changes through `follow`, not here.
    this.store.setState({ pendingSystemId: undefined });
  };

  setGraphicsProfile = async (graphicsProfile: DesktopCoreGraphicsProfile | null) => {
    // Null is a choice of its own, meaning no stored profile, which reads back as "default".
    // Undefined means that nothing is being stored.
    this.store.setState({ launchError: null, pendingGraphicsProfile: graphicsProfile });
    const { inTurn, library } = this.#dependencies;
    try {
      await inTurn(() =>
        library.updateLibraryGameLaunchPreferences({
          launchPreferences: { graphicsProfile },
          libraryGameId: this.#id,
        }),
      );
    } catch (error) {
      this.#tellFailure("launchError", "Launch settings could not be saved.", error);
    }
    this.store.setState({ pendingGraphicsProfile: undefined });
  };

  setDiscAttachOpen = (discAttachOpen: boolean): void => this.store.setState({ discAttachOpen });

  attachDisc = (childLibraryGameId: string): Promise<void> => {
    this.setDiscAttachOpen(false);
    return this.#updateDiscSet({
      action: "attach",
      childLibraryGameId,
      parentLibraryGameId: this.#id,
    });
  };

  detachDisc = (childLibraryGameId: string): Promise<void> =>
    this.#updateDiscSet({
      action: "detach",
      childLibraryGameId,
      parentLibraryGameId: this.#id,
    });

  setBootDisc = (bootDiscLibraryGameId: string): Promise<void> =>
    this.#updateDiscSet({
      action: "setBootDisc",
      bootDiscLibraryGameId,
      parentLibraryGameId: this.#id,
    });

  moveDisc = async (libraryGameId: string, direction: -1 | 1): Promise<void> => {
    // `map` makes a new array, so the splices below don't alter the record in the store.
    const order = this.store.getState().game.discSet?.discs.map((disc) => disc.libraryGameId);
    const index = order?.indexOf(libraryGameId) ?? -1;
    const target = index + direction;
    // Ends quietly without a disc set, for an unknown disc and for a move past either end.
    if (!order || index < 0 || target < 0 || target >= order.length) return;
    // With one, two, three, moving "three" by -1 takes it out at index 2 and puts it in at 1,
    // which gives one, three, two.
    order.splice(index, 1);
    order.splice(target, 0, libraryGameId);
    await this.#updateDiscSet({
      action: "reorder",
      orderedLibraryGameIds: order,
      parentLibraryGameId: this.#id,
    });
  };

  splitDiscSet = (): Promise<void> =>
    this.#updateDiscSet({ action: "split", parentLibraryGameId: this.#id });

  /** Of a disc of its set too. */
  revealSource = (libraryGameId = this.#id): Promise<void> =>
    this.#dependencies.library.revealLibraryGameSource(libraryGameId);

  setConfirmDeleteOpen = (confirmDeleteOpen: boolean): void => {
    // Ignored during a deletion, so the confirmation stays as it is until the outcome is known.
    if (!this.store.getState().deleting) this.store.setState({ confirmDeleteOpen });
  };

  deleteGame = async (): Promise<void> => {
    if (this.store.getState().deleting) return;
    this.store.setState({ deleting: true });
    const { inTurn, library } = this.#dependencies;
    // Waits behind writes that were queued earlier. A `#write` queued later finds no record once
    // the game is gone, and fails with a message.
    const isDeleted = await this.#attempt("Could not delete ROM", () =>
      inTurn(() => library.deleteLibraryGame(this.#id)),
    );
    this.store.setState({ deleting: false });
    if (isDeleted) this.#dependencies.close();
  };

  close = (): void => this.#dependencies.close();

  #edit(edits: RomSettingsEdits): void {
    this.store.setState((state) => ({ edits: { ...state.edits, ...edits } }));
  }

  /**
   * Filters the edits as they are at the time of the call, so those made while a write was running
   * are judged too.
   */
  #keepEdits(isKept: (field: keyof RomSettingsEdits, value: unknown) => boolean): void {
    this.store.setState(({ edits }) => ({
      edits: Object.fromEntries(
        Object.entries(edits).filter(([field, value]) =>
          isKept(field as keyof RomSettingsEdits, value),
        ),
      ),
    }));
  }

  async #applyLookup(update: LibraryGameMetadataPayload, before: LibraryGame): Promise<void> {
    const stored = await this.#write((game) => {
      // Checked inside the write, against the console stored at that moment; the one known when
      // the lookup began may be outdated. An update that names no console passes.
      if (update.systemId && update.systemId !== game.systemId) {
        throw new Error("The console changed while this ran. Refresh again.");
      }
      const news = keepLookupNews(update, before, game);
      // Replaces the edits before anything is stored, typed ones included. If storing fails, the
      // lookup's values are still in the draft and can be saved from there.
      this.store.setState({ aboutExpanded: false, edits: news });
      return createRomSettingsDraft(game, news);
    });
    // Drops the edits that still hold exactly what was stored. If "Moss" was typed while "Moss
    // Kingdom (Europe)" was being written, the two differ and "Moss" stays as an unsaved edit.
    this.#keepEdits((field, value) => value !== stored[field]);
    this.store.setState({
      metadataApplyMessage: stored.coverAssetUrl
        ? "Applied title, about, genres, and cover artwork."
        : "Applied title, about, and genres. The metadata response did not provide usable artwork.",
    });
  }

  /** The newest change counts: clearing the cover also ends an import that still runs. */
  async #changeArtwork(findCover: () => Promise<string | null | undefined>): Promise<void> {
    const change = ++this.#artworkChanges;
    const isNewest = () => change === this.#artworkChanges;
    this.store.setState({ artworkImportError: null, uploadingArtwork: true });
    try {
      const coverAssetUrl = await findCover();
      // An overtaken change stops before it writes. One that gets past this line queues its write
      // at once, so a newer change, whose write is queued later, still has the last word.
      if (coverAssetUrl === undefined || !isNewest()) return;
      await this.#write((game) => createRomSettingsArtworkDraft(game, coverAssetUrl));
      // A lookup that couldn't be stored may have left a cover among the edits, and the next save
      // would put it over the new one.
      this.#keepEdits((field) => field !== "coverAssetUrl");
    } catch (error) {
      if (isNewest()) this.#tellFailure("artworkImportError", "Artwork import failed", error);
    } finally {
      // Reached by the early return too. An overtaken change leaves the flag to the newer one,
      // which may still be running.
      if (isNewest()) this.store.setState({ uploadingArtwork: false });
    }
  }

  /** Changes what is stored now, of which the page may not have heard yet; gives what it stored. */
  #write(
    change: (game: LibraryGame) => LibraryGameMetadataPayload,
  ): Promise<LibraryGameMetadataPayload> {
    const { getLibrarySnapshot, inTurn, library } = this.#dependencies;
    return inTurn(async () => {
      // Read within the turn, not before it. An earlier snapshot would lack the writes still ahead
      // in the queue, and storing a whole draft would then undo them.
      const { libraryGames } = await getLibrarySnapshot();
      const game = libraryGames.find(({ id }) => id === this.#id);
      if (!game) throw new Error("This game is no longer in your library.");
      const changed = change(game);
      await library.applyRomSettingsDraft(changed);
      return changed;
    });
  }

  async #updateDiscSet(payload: LibraryDiscSetUpdatePayload): Promise<void> {
    // A request made while another runs is dropped, not queued, so an order worked out from the
    // old list isn't sent after it.
    if (this.store.getState().updatingDiscSet) return;
    this.store.setState({ updatingDiscSet: true });
    const { inTurn, library } = this.#dependencies;
    await inTurn(() => library.updateLibraryGameDiscSet(payload));
    this.store.setState({ updatingDiscSet: false });
  }

  /** Beside its control, or as a toast once nobody sees that any more. */
  #tellFailure(line: ErrorLine, title: string, error: unknown): void {
    const message = describeFailure(error);
    // The title fills in for an empty message. The line is set even when the settings are hidden;
    // the toast comes on top of it.
    this.store.setState({ [line]: message || title });
    const { isShown, showToast } = this.#dependencies;
    if (!isShown()) showToast({ message, title, tone: "danger" });
  }

  /**
   * Reports failures as toasts even while the settings are shown, because saving and deleting have
   * no error line in the state.
   */
  #attempt(failureTitle: string, action: () => Promise<void>): Promise<boolean> {
    return attempt(this.#dependencies.showToast, failureTitle, action);
  }
}
