/*
 * Filters the input state on its way to the game so that chosen buttons flicker between pressed
 * and released while held. It is either choosing a button, when apply swallows all input and
 * watches for a new press, or firing, when apply flips a phase shared by all chosen buttons. Both
 * depend on apply being called regularly, as there is no timer.
 */
import type { EmulatorInputState } from "@retrovane/shared/emulation";
import { type EmulatorButtonId, emulatorButtonIds } from "@retrovane/shared/input";
import type { ShowToast } from "../toasts/toast-queue.ts";
import {
  createEmulatorButtonLabel,
  createNeutralEmulatorInputState,
  readPressedButtonIds,
} from "./emulator-input-state.ts";
import { withButtons } from "./with-buttons.ts";

/**
 * The least length of each half: 48 ms pressed and 48 ms released make about ten presses a second
 * at best, fewer when ticks come late.
 */
const turboPhaseMs = 48;

const buttonIdsWithoutTurbo: readonly EmulatorButtonId[] = ["l2", "l3", "r2", "r3", "menu"];
const turboAssignableButtonIds = emulatorButtonIds.filter(
  (buttonId) => !buttonIdsWithoutTurbo.includes(buttonId),
);

/** Buttons that fire again and again while they are held. */
export class Turbo {
  readonly #showToast: ShowToast;
  readonly #buttonIds = new Set<EmulatorButtonId>();
  #isPressedPhase = true;
  #phaseStartedAt = 0;
  /** While a button is chosen: those that were held before, which don't count until they are let go. */
  #heldBefore: readonly EmulatorButtonId[] | undefined;

  constructor(showToast: ShowToast) {
    this.#showToast = showToast;
  }

  reset(): void {
    this.#buttonIds.clear();
    this.#heldBefore = undefined;
    this.#startPhase(true);
  }

  armAssignment(): void {
    // Starting with every button means none can count as new on the first tick, which then narrows
    // the list to those really held.
    this.#heldBefore = emulatorButtonIds;
    this.#showToast({
      message: "Release the shortcut, then press the game button you want to rapid-fire.",
      title: "Choose turbo button",
      tone: "violet",
    });
  }

  clearButtons(): void {
    const hadButtons = this.#buttonIds.size > 0;
    this.reset();
    this.#showToast(
      hadButtons
        ? { message: "Turbo is off for all buttons.", title: "Turbo cleared", tone: "success" }
        : { message: "Turbo was already off.", title: "Turbo already off", tone: "violet" },
    );
  }

  /** While a button is chosen the game gets nothing; afterwards the chosen ones fire. */
  apply(state: EmulatorInputState): EmulatorInputState {
    if (this.#heldBefore) {
      this.#advanceAssignment(readPressedButtonIds(state.buttons), this.#heldBefore);
      return createNeutralEmulatorInputState();
    }
    if (this.#buttonIds.size === 0) return state;
    // The new phase is counted from this tick, not from when the old one was due, so with ticks 20
    // ms apart a phase lasts 60 ms.
    if (performance.now() - this.#phaseStartedAt >= turboPhaseMs) {
      this.#startPhase(!this.#isPressedPhase);
    }
    // Applies to every player's buttons, although a button is chosen from the first player's.
    return withButtons(
      state,
      ({ buttonId, pressed }) =>
        pressed && (this.#isPressedPhase || !this.#buttonIds.has(buttonId)),
    );
  }

  #advanceAssignment(
    heldButtonIds: readonly EmulatorButtonId[],
    heldBefore: readonly EmulatorButtonId[],
  ): void {
    // With Menu and X held when arming, the first tick keeps both as held before. Once X is let go
    // it leaves the list, and its next press is new and gets chosen.
    const pressed = heldButtonIds.filter((id) => !heldBefore.includes(id));
    const buttonId = turboAssignableButtonIds.find((id) => pressed.includes(id));
    // Must come before the assignment, which ends the choosing by clearing this field; written
    // afterwards, it would start the choosing again. A button that can't have turbo leaves the
    // choosing open.
    this.#heldBefore = heldBefore.filter((id) => heldButtonIds.includes(id));
    if (buttonId) this.#assign(buttonId);
  }

  #assign(buttonId: EmulatorButtonId): void {
    const isNew = !this.#buttonIds.has(buttonId);
    this.#buttonIds.add(buttonId);
    this.#heldBefore = undefined;
    // Begins with the pressed half, so that the chosen button works at once if it is still held on
    // the next tick.
    this.#startPhase(true);
    const what = `${createEmulatorButtonLabel(buttonId)} ${isNew ? "now" : "already"} rapid-fires`;
    this.#showToast({
      message: `${what} while held. Use Menu + B to turn turbo off.`,
      title: isNew ? "Turbo enabled" : "Turbo already enabled",
      tone: isNew ? "success" : "violet",
    });
  }

  #startPhase(isPressedPhase: boolean): void {
    this.#isPressedPhase = isPressedPhase;
    this.#phaseStartedAt = performance.now();
  }
}
