import type { Cheats } from "../session/cheats.ts";
import type { SaveStates } from "../session/save-states.ts";
import type { PauseMenu } from "./pause-menu.ts";

/** Worn buttons and double clicks act again sooner than anybody can read what they brought. */
const shortestReadingMs = 250;

/** Knows whether what a press would act on in the menu has only just come. */
export class UnreadContent {
  #cameAt = Number.NEGATIVE_INFINITY;

  constructor(menu: { cheats: Cheats; pauseMenu: PauseMenu; saveStates: SaveStates }) {
    menu.pauseMenu.store.subscribe(({ activePanelId }, before) => {
      if (activePanelId && activePanelId !== before.activePanelId) this.#note();
    });
    menu.saveStates.store.subscribe(({ pendingOverwriteSlotId }, before) => {
      if (pendingOverwriteSlotId && !before.pendingOverwriteSlotId) this.#note();
    });
    // Where one was deleted or downloaded, the next row moves up.
    menu.cheats.store.subscribe(({ cheatCandidates, cheatSets }, before) => {
      const areOthers = cheatCandidates.length !== before.cheatCandidates.length;
      if (areOthers || cheatSets.length !== before.cheatSets.length) this.#note();
    });
  }

  get isThere(): boolean {
    return performance.now() - this.#cameAt < shortestReadingMs;
  }

  #note(): void {
    this.#cameAt = performance.now();
  }
}
