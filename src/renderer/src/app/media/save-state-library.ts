/*
 * Carries out what a user does with kept states and reports on it. Each action runs through one
 * private helper, which hands the toast function, a failure title and the work itself to a shared
 * routine. The work returns a message when there is something to tell and nothing when the user
 * ends up without a result. Copying, importing and deleting reload the listing afterwards, while
 * an update swaps a single entry.
 */
import type {
  SaveDataMode,
  SaveStateLibraryEntry,
  SaveStateLibraryEntryNotes,
  SaveStateSlot,
} from "@retrovane/shared/emulation";
import type { DesktopServices } from "../services/desktop-services.ts";
import { describeSaveStateSlot } from "../session/save-states.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import { LibraryListing } from "./library-listing.ts";

interface SaveStateLibraryDependencies
  extends Pick<
    DesktopServices,
    | "copySaveStateSlotToLibrary"
    | "deleteSaveStateLibraryEntry"
    | "exportSaveStateLibraryEntry"
    | "importSaveStateLibraryEntry"
    | "listSaveStateLibrary"
    | "revealSaveStateLibraryEntry"
    | "updateSaveStateLibraryEntry"
  > {
  showToast: ShowToast;
}

export interface SaveStateSource {
  coreId: string | null;
  gameId: string;
  saveDataMode: SaveDataMode;
}

/** Saved states that are kept for good, of all games. */
export class SaveStateLibrary {
  /**
   * Holds the entries on show; the actions below change it only after the service has answered.
   */
  readonly listing: LibraryListing<SaveStateLibraryEntry>;
  readonly #dependencies: SaveStateLibraryDependencies;

  constructor(dependencies: SaveStateLibraryDependencies) {
    this.#dependencies = dependencies;
    // Null in place of a game id asks for the states of all games.
    this.listing = new LibraryListing(
      () => dependencies.listSaveStateLibrary(null),
      "Save states failed to load",
      dependencies.showToast,
    );
  }

  copySlotToLibrary = async (
    { coreId, gameId, saveDataMode }: SaveStateSource,
    { exists, slotId }: SaveStateSlot,
  ): Promise<void> => {
    // An empty slot is turned down before the service is called, with a toast of its own.
    if (!exists) {
      this.#dependencies.showToast({
        message: "Choose a populated save slot first.",
        title: "Slot is empty",
        tone: "danger",
      });
      return;
    }
    const label = describeSaveStateSlot(slotId);
    // A slot from netplay gets a "Multiplayer " prefix on its title and a tag. For other modes the
    // spread of false adds no tags field at all.
    const isNetplay = saveDataMode === "netplay";
    await this.#attempt("Copy save state failed", async () => {
      await this.#dependencies.copySaveStateSlotToLibrary(gameId, slotId, coreId, {
        saveDataMode,
        title: isNetplay ? `Multiplayer ${label}` : label,
        ...(isNetplay && { tags: ["netplay"] }),
      });
      // Awaited before the message is returned, so the list is reloaded first.
      await this.listing.refreshLibrary();
      return {
        message: "The save slot was copied into the managed library.",
        title: "Save state archived",
      };
    });
  };

  importEntry = () =>
    this.#attempt("Import save state failed", async () => {
      const { entry } = await this.#dependencies.importSaveStateLibraryEntry();
      // Without an entry nothing was imported: no reload and no message.
      if (!entry) return;
      await this.listing.refreshLibrary();
      return {
        message: "The imported save state was added to the managed library.",
        title: "Save state imported",
      };
    });

  exportEntry = ({ gameId, id: entryId }: SaveStateLibraryEntry, gameTitle: string) =>
    this.#attempt("Export save state failed", async () => {
      const { exportSaveStateLibraryEntry } = this.#dependencies;
      const { filePath } = await exportSaveStateLibraryEntry({ entryId, gameId, gameTitle });
      // A null path means no file was written, so no success is announced.
      if (filePath === null) return;
      return {
        message: "The save state archive is ready to share or keep as a backup.",
        title: "Save state exported",
      };
    });

  /** Tells whether it was saved, so that an editor can keep what it holds. */
  updateEntryMetadata = (
    { gameId, id }: SaveStateLibraryEntry,
    updates: SaveStateLibraryEntryNotes,
  ) =>
    this.#attempt("Save state update failed", async () => {
      const { updateSaveStateLibraryEntry } = this.#dependencies;
      // The ids come after the spread, so no field of the updates can replace them.
      const entry = await updateSaveStateLibraryEntry({ ...updates, entryId: id, gameId });
      // Both ids are compared, since an id is unique only within its game. Putting the returned
      // entry in place spares a full reload.
      this.listing.replaceEntry((other) => other.id === id && other.gameId === gameId, entry);
      return { message: "Title, notes, and tags were saved.", title: "Save state updated" };
    });

  deleteEntry = ({ gameId, id }: SaveStateLibraryEntry) =>
    this.#attempt("Delete save state failed", async () => {
      // Deletes before reloading; the other way round, the list would still show the entry.
      await this.#dependencies.deleteSaveStateLibraryEntry(gameId, id);
      await this.listing.refreshLibrary();
      return { message: "The managed save state was removed.", title: "Save state deleted" };
    });

  revealEntry = ({ gameId, id }: SaveStateLibraryEntry) =>
    this.#attempt("Could not show save state", () =>
      this.#dependencies.revealSaveStateLibraryEntry(gameId, id),
    );

  /**
   * Takes the type of the work from the shared routine, so the two can't drift apart.
   */
  #attempt(failureTitle: string, action: Parameters<typeof attempt>[2]): Promise<boolean> {
    return attempt(this.#dependencies.showToast, failureTitle, action);
  }
}
