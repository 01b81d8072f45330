/*
 * Merges held keys and held pad buttons into a single yes or no for the push-to-talk action. Key
 * events only edit a set; their effect is reported at the next sync, so sync has to run again
 * after each change, while reset reports at once.
 */
import type { EmulatorButtonId } from "@retrovane/shared/input";
import type { RuntimeShortcut } from "./runtime-shortcuts.ts";

/** Reports when the player begins and ends to hold a push-to-talk shortcut, while a game runs. */
export class VoicePushToTalkInputTracker {
  readonly #report: (isHeld: boolean) => void;
  readonly #heldKeys = new Set<string>();
  #isHeld = false;

  constructor(report: (isHeld: boolean) => void) {
    this.#report = report;
  }

  pressKeyboardKey(code: string): void {
    this.#heldKeys.add(code);
  }

  releaseKeyboardCode(code: string): void {
    this.#heldKeys.delete(code);
  }

  sync(chordButtonIds: ReadonlySet<EmulatorButtonId>, shortcuts: readonly RuntimeShortcut[]): void {
    this.#set(
      shortcuts.some(
        ({ actionId, buttonId, keyboardKeyId }) =>
          actionId === "voicePushToTalk" &&
          ((buttonId !== null && chordButtonIds.has(buttonId)) ||
            (keyboardKeyId !== null && this.#heldKeys.has(keyboardKeyId))),
      ),
    );
  }

  reset(): void {
    this.#heldKeys.clear();
    this.#set(false);
  }

  /**
   * Repeated syncs with the same answer stay silent, so the callback hears changes only.
   */
  #set(isHeld: boolean): void {
    if (isHeld === this.#isHeld) return;
    this.#isHeld = isHeld;
    this.#report(isHeld);
  }
}
