/*
 * Loads, edits, claims and clears the player's tag, with the service's answer taking precedence
 * over the local copy. Loading shows the local tag first, so the field can be used before the
 * service answers, and then brings the local copy in line. Saving and clearing share one path: ask
 * the service, store its answer here, then show it. A private mark records that the user has
 * typed, which keeps a late answer from replacing the text.
 */
import { type DesktopGamerTagSnapshot, validateDesktopGamerTag } from "@retrovane/shared/netplay";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { SettingsDialog } from "./settings-dialog.ts";

export const gamerTagHint = "3-24 characters. Letters, numbers, periods, underscores, and hyphens.";

interface GamerTagState {
  /**
   * Turns true once the local tag is shown, before the service has answered.
   */
  isLoaded: boolean;
  isSaving: boolean;
  /**
   * The tag last read or confirmed, which may differ from the text being typed.
   */
  savedTag: string | null;
  text: string;
}

interface GamerTagDependencies
  extends Pick<
    DesktopServices,
    "clearDesktopGamerTag" | "getDesktopGamerTag" | "saveDesktopGamerTag"
  > {
  dialog: Pick<SettingsDialog, "load" | "save" | "showError">;
  /** Reads the tag that this computer has stored. */
  loadLocalTag(): Promise<string | null>;
  saveLocalTag(gamerTag: string | null): Promise<unknown>;
}

/** The player's name: claimed at the maker's service, and kept here for the rest of the application. */
export class GamerTag {
  readonly store: StoreApi<GamerTagState> = createStore(() => ({
    isLoaded: false,
    isSaving: false,
    savedTag: null,
    text: "",
  }));
  readonly #dependencies: GamerTagDependencies;
  /**
   * True from the first typing until the next load or successful claim.
   */
  #isTouched = false;

  constructor(dependencies: GamerTagDependencies) {
    this.#dependencies = dependencies;
  }

  load = async (): Promise<void> => {
    const { dialog, getDesktopGamerTag, loadLocalTag } = this.#dependencies;
    this.#isTouched = false;
    this.store.setState({ isLoaded: false });
    await dialog.load(async () => {
      const localTag = await loadLocalTag();
      this.#show(localTag);
      this.store.setState({ isLoaded: true });
      const { gamerTag } = await getDesktopGamerTag();
      if (this.store.getState().isSaving) return; // what is being claimed is newer
      this.#show(gamerTag);
      // The service wins, also with null: "Ann" here and no tag there erases the local one. Equal
      // tags cause no write.
      if (gamerTag !== localTag) await this.#dependencies.saveLocalTag(gamerTag);
    }, "Gamer tag settings could not be refreshed.");
    // Covers a local read that failed, after which the field must become usable all the same.
    this.store.setState({ isLoaded: true });
  };

  type = (text: string): void => {
    this.#isTouched = true;
    this.store.setState({ text });
    // An error about the previous text no longer fits the new one.
    this.#dependencies.dialog.showError(null);
  };

  save = async (): Promise<void> => {
    // The validated value is what gets claimed, not the raw text: " Ann " is sent as "Ann".
    const validation = validateDesktopGamerTag(this.store.getState().text);
    if (validation.ok) {
      await this.#claim(() => this.#dependencies.saveDesktopGamerTag(validation.value));
      return;
    }
    this.#dependencies.dialog.showError(
      validation.error === "empty" ? "Enter a gamer tag or clear the current one." : gamerTagHint,
    );
  };

  clear = (): Promise<void> => this.#claim(() => this.#dependencies.clearDesktopGamerTag());

  /**
   * The service goes first, so a refused tag is never stored here. If either step fails, the typed
   * text and its mark stay, and the user can try again.
   */
  async #claim(request: () => Promise<DesktopGamerTagSnapshot>): Promise<void> {
    this.store.setState({ isSaving: true });
    await this.#dependencies.dialog.save(async () => {
      const { gamerTag } = await request();
      await this.#dependencies.saveLocalTag(gamerTag);
      // Has to come before #show, which would otherwise keep the typed text instead of the
      // confirmed tag.
      this.#isTouched = false;
      this.#show(gamerTag);
    }, describeGamerTagFailure);
    this.store.setState({ isSaving: false });
  }

  /**
   * Updates savedTag in any case, but the text only while it is untouched. Spreading false adds no
   * property, so the typed text survives; a null tag shows as an empty field.
   */
  #show(gamerTag: string | null): void {
    this.store.setState({ savedTag: gamerTag, ...(!this.#isTouched && { text: gamerTag ?? "" }) });
  }
}

/**
 * Gives the trimmed message of an Error. A blank message, or a thrown value of another kind, gives
 * the fallback.
 */
export function describeGamerTagFailure(
  error: unknown,
  fallback = "Gamer tag could not be saved.",
): string {
  return (error instanceof Error && error.message.trim()) || fallback;
}
