/*
 * Holds the settings of at most one open game and hands them their dependencies. Opening another
 * game replaces them; the earlier settings may still finish their work, but can no longer close
 * the dialog. The write queue belongs to the dialog, so writes of closed and open settings run in
 * one order.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { createStore, type StoreApi } from "zustand/vanilla";
import { RomSettings, type RomSettingsDependencies } from "./rom-settings.ts";

interface RomSettingsDialogDependencies
  extends Omit<RomSettingsDependencies, "close" | "inTurn" | "isShown"> {
  getLibraryGames(): readonly LibraryGame[];
}

/** Knows which game's settings are open. */
export class RomSettingsDialog {
  readonly store: StoreApi<{ settings: RomSettings | undefined }> = createStore(() => ({
    settings: undefined,
  }));
  readonly #dependencies: RomSettingsDialogDependencies;
  #writes: Promise<unknown> = Promise.resolve();

  constructor(dependencies: RomSettingsDialogDependencies) {
    this.#dependencies = dependencies;
  }

  open = (libraryGameId: string): void => {
    const game = this.#dependencies.getLibraryGames().find(({ id }) => id === libraryGameId);
    if (!game) return;
    // Names `settings` before it is assigned, which works because it is first called after the
    // constructor has returned.
    const isShown = () => this.store.getState().settings === settings;
    const settings: RomSettings = new RomSettings(game, {
      ...this.#dependencies,
      close: () => isShown() && this.close(),
      inTurn: this.#inTurn,
      isShown,
    });
    this.store.setState({ settings });
  };

  close = (): void => this.store.setState({ settings: undefined });

  /** To be called with every change of the library; the settings of a game that is gone close. */
  followLibrary(libraryGames: readonly LibraryGame[]): void {
    const { settings } = this.store.getState();
    const id = settings?.store.getState().game.id;
    const game = libraryGames.find((candidate) => candidate.id === id);
    if (game) settings?.follow(game);
    else this.close();
  }

  #inTurn = <Result>(write: () => Promise<Result>): Promise<Result> => {
    const result = this.#writes.then(write);
    // The tail of the queue swallows a failure so that the next write still runs; the caller gets
    // the rejection through `result`.
    this.#writes = result.catch(() => {});
    return result;
  };
}
