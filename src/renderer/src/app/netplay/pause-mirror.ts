import type { DesktopNetplayPhase } from "@retrovane/shared/netplay";
import { canCoordinatePause } from "../pause-menu/shared-room.ts";

interface MirroredRoom {
  isGameplayActive: boolean;
  menu: { open: boolean; ownsPause: boolean };
  /** Undefined while the room isn't paused. */
  pauseSequence: number | undefined;
  phase: DesktopNetplayPhase;
  /** Another one after each interruption; it knows nothing of earlier requests. */
  sessionEpoch: number | undefined;
}

/** Opens the pause menu for everybody when one player pauses, and closes it with the pause. */
export class PauseMirror {
  #wasInPlay = false;
  #mirroredSequence: number | undefined;
  /** The player has closed the menu over this pause: the relay only doesn't know yet. */
  #suppressedSequence: number | undefined;
  #suppressesNext = false;
  #sessionEpoch: number | undefined;
  /** The player has paused: the menu stays until they close it, whatever becomes of the line. */
  #isOwnPause = false;
  #isOwnPauseAskedFor = false;

  /** To be called after each change. Gives what there is to do. */
  follow(room: MirroredRoom): "askForPause" | "close" | "open" | undefined {
    const { isGameplayActive, menu, pauseSequence } = room;
    const mirroredSequence = this.#mirroredSequence;
    const isInPlay = isGameplayActive && canCoordinatePause(room);
    const isStarting = room.phase === "playing" && !this.#wasInPlay;
    this.#wasInPlay = isInPlay;
    this.#mirroredSequence = isGameplayActive ? pauseSequence : undefined;
    if (!isGameplayActive || room.sessionEpoch !== this.#sessionEpoch) {
      this.#sessionEpoch = room.sessionEpoch;
      this.#suppressedSequence = undefined;
      this.#suppressesNext = false;
      this.#isOwnPauseAskedFor = false;
    }
    this.#isOwnPause &&= isGameplayActive && menu.open;
    if (!isGameplayActive) return undefined;
    if (this.#isOwnPause) return isInPlay && !this.#isOwnPauseAskedFor ? "askForPause" : undefined;
    if (pauseSequence === undefined) {
      this.#suppressedSequence = undefined;
      const isOver = mirroredSequence !== undefined && !menu.ownsPause;
      return menu.open && (isOver || isStarting) ? "close" : undefined;
    }
    const isSuppressed = this.#suppressesNext || pauseSequence === this.#suppressedSequence;
    this.#suppressedSequence = isSuppressed ? pauseSequence : undefined;
    this.#suppressesNext = false;
    return menu.open || isSuppressed || pauseSequence === mirroredSequence ? undefined : "open";
  }

  /** To be called when the room is asked to pause for the open menu. */
  notePause(): void {
    this.#isOwnPause = true;
    this.#isOwnPauseAskedFor = true;
    this.#suppressedSequence = undefined;
    this.#suppressesNext = false;
  }

  /** To be called before the room is asked to resume, or its next word opens the menu again. */
  noteResume(pauseSequence: number | undefined): void {
    this.#suppressesNext = pauseSequence === undefined;
    this.#suppressedSequence = pauseSequence;
  }
}
