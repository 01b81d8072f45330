interface MirroredRoom {
  isGameplayActive: boolean;
  menu: { open: boolean; ownsPause: boolean };
  /** Undefined while the room isn't paused. */
  pauseSequence: number | undefined;
}

/** Opens the pause menu for everybody when one player pauses, and closes it with the pause. */
export class PauseMirror {
  #mirroredSequence: number | undefined;
  /** The player has closed the menu over this pause: the relay only doesn't know yet. */
  #suppressedSequence: number | undefined;
  #suppressesNext = false;

  /** To be called after each change. Gives what the menu has to do. */
  follow({ isGameplayActive, menu, pauseSequence }: MirroredRoom): "open" | "close" | undefined {
    const mirroredSequence = this.#mirroredSequence;
    this.#mirroredSequence = isGameplayActive ? pauseSequence : undefined;
    if (!isGameplayActive) {
      this.#suppressedSequence = undefined;
      this.#suppressesNext = false;
      return undefined;
    }
    if (pauseSequence === undefined) {
      this.#suppressedSequence = undefined;
      const isOver = mirroredSequence !== undefined && menu.open && !menu.ownsPause;
      if (isOver) this.#suppressesNext = false;
      return isOver ? "close" : undefined;
    }
    const isSuppressed = this.#suppressesNext || pauseSequence === this.#suppressedSequence;
    this.#suppressedSequence = isSuppressed ? pauseSequence : undefined;
    this.#suppressesNext = false;
    return menu.open || isSuppressed || pauseSequence === mirroredSequence ? undefined : "open";
  }

  /** To be called before the room is asked to resume, or its next word opens the menu again. */
  noteResume(pauseSequence: number | undefined): void {
    this.#suppressesNext = pauseSequence === undefined;
    this.#suppressedSequence = pauseSequence;
  }
}
