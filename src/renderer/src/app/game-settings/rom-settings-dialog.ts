import { createStore, type StoreApi } from "zustand/vanilla";
import { RomSettings, type RomSettingsDependencies, type RomSettingsHome } from "./rom-settings.ts";

interface RomSettingsDialogDependencies
  extends Omit<RomSettingsDependencies, "close" | "inTurn" | "isShown"> {
  getHome(): RomSettingsHome | undefined;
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
    const home = this.#dependencies.getHome();
    const game = home?.libraryGames.find(({ id }) => id === libraryGameId);
    if (!home || !game) return;
    const isShown = () => this.store.getState().settings === settings;
    const settings: RomSettings = new RomSettings(game, home, {
      ...this.#dependencies,
      close: () => isShown() && this.close(),
      inTurn: this.#inTurn,
      isShown,
    });
    this.store.setState({ settings });
  };

  close = (): void => this.store.setState({ settings: undefined });

  /** To be called with every new home model; the settings of a game that is gone close. */
  followHome(home: RomSettingsHome): void {
    const { settings } = this.store.getState();
    const id = settings?.store.getState().game.id;
    const game = home.libraryGames.find((candidate) => candidate.id === id);
    if (game) settings?.follow(game, home);
    else this.close();
  }

  #inTurn = <Result>(write: () => Promise<Result>): Promise<Result> => {
    const result = this.#writes.then(write);
    this.#writes = result.catch(() => {});
    return result;
  };
}
