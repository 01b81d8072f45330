/*
 * Filters every player's buttons and sticks by whether the game is open to that player. It
 * remembers what it passed last and which buttons still await a release, and both are updated only
 * in pass, so pass has to run for each sample, even while closed.
 */
import type { EmulatorInputState } from "@retrovane/shared/emulation";
import { controllerPlayerIndexes, type EmulatorButtonId } from "@retrovane/shared/input";
import {
  createCenteredSticks,
  createEmulatorInputState,
  type PlayerInput,
  readPressedButtonIds,
} from "./emulator-input-state.ts";

const sticks = ["left", "right"] as const;
const axes = ["x", "y"] as const;

/**
 * Stands between the players and the game while a menu is in the way: releases pass at once; what is
 * pressed meanwhile must be released before it counts.
 */
export class InputGate {
  #passed: PlayerInput[] = controllerPlayerIndexes.map(createNoInput);
  readonly #heldBack: Set<EmulatorButtonId>[] = controllerPlayerIndexes.map(() => new Set());

  pass(state: EmulatorInputState, isOpenFor: (playerIndex: number) => boolean): EmulatorInputState {
    this.#passed = state.players.map(({ analog, buttons, playerIndex }) => {
      const isOpen = isOpenFor(playerIndex);
      const before = this.#passed[playerIndex] ?? createNoInput();
      const heldBack = this.#heldBack[playerIndex] ?? new Set();
      const held = readPressedButtonIds(buttons);
      for (const buttonId of heldBack) if (!held.includes(buttonId)) heldBack.delete(buttonId);
      if (!isOpen) {
        // A button already passed before closing stays passed until its release. One pressed while
        // closed is held back, and remains so after reopening until it is let go.
        for (const buttonId of held) if (!before.pressed.has(buttonId)) heldBack.add(buttonId);
      }
      return {
        analog: isOpen ? analog : letGoOnly(before.analog, analog),
        pressed: new Set(held.filter((buttonId) => !heldBack.has(buttonId))),
      };
    });
    return createEmulatorInputState(this.#passed);
  }
}

/** A stick may only move towards its centre. */
function letGoOnly(before: PlayerInput["analog"], now: PlayerInput["analog"]) {
  const analog = createCenteredSticks();
  for (const stick of sticks) {
    for (const axis of axes) {
      const [from, to] = [before[stick][axis], now[stick][axis]];
      // From 0.8, a reading of 0.5 passes as 0.5; a later 0.9 still gives 0.5. A zero or a change
      // of sign leaves the centre.
      if (from * to > 0) analog[stick][axis] = Math.abs(to) < Math.abs(from) ? to : from;
    }
  }
  return analog;
}

function createNoInput(): PlayerInput {
  return { analog: createCenteredSticks(), pressed: new Set() };
}
