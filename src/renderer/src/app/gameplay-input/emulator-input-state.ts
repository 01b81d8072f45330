/*
 * Builds and compares the input samples that go to the emulator runner. Each player's held buttons
 * and sticks are spread into a full list of button states. The signature and `hasHeldInput` read
 * such a sample back, to tell whether it differs from another and whether anything in it is held.
 */
import type {
  EmulatorAnalogInputState,
  EmulatorButtonState,
  EmulatorInputState,
  EmulatorPlayerInputState,
} from "@retrovane/shared/emulation";
import {
  controllerPlayerIndexes,
  type EmulatorButtonId,
  emulatorButtonIds,
} from "@retrovane/shared/input";

const emulatorButtonLabels: Record<EmulatorButtonId, string> = {
  up: "Up",
  down: "Down",
  left: "Left",
  right: "Right",
  a: "A",
  b: "B",
  cUp: "C Up",
  cDown: "C Down",
  cLeft: "C Left",
  cRight: "C Right",
  x: "X",
  y: "Y",
  l: "L",
  l2: "L2",
  l3: "Left Stick Click",
  r: "R",
  r2: "R2",
  r3: "Right Stick Click",
  z: "Z",
  select: "Select",
  start: "Start",
  menu: "Menu",
};

/**
 * Up to this a stick counts as centred, so tiny remainders don't read as held input.
 */
const leastStickDeflection = 0.001;

/** What one player does: the buttons held, and both sticks. */
export interface PlayerInput {
  analog: EmulatorAnalogInputState;
  pressed: ReadonlySet<EmulatorButtonId>;
}

export function createEmulatorButtonLabel(buttonId: EmulatorButtonId): string {
  return emulatorButtonLabels[buttonId];
}

export function createCenteredSticks(): EmulatorAnalogInputState {
  // New objects at each call, so two idle players share no stick.
  return { left: { x: 0, y: 0 }, right: { x: 0, y: 0 } };
}

/** A sample of all players as the runner takes it; the first player's stands in it twice. */
export function createEmulatorInputState(
  playerInputs: readonly (PlayerInput | undefined)[],
): EmulatorInputState {
  const players = controllerPlayerIndexes.map((playerIndex): EmulatorPlayerInputState => {
    const { analog, pressed } = playerInputs[playerIndex] ?? noInput();
    // Every button is listed, held or not, in the order of `emulatorButtonIds`; that order, not
    // the order of pressing, is what `readPressedButtonIds` returns.
    const buttons = emulatorButtonIds.map(
      (buttonId): EmulatorButtonState => ({ buttonId, pressed: pressed.has(buttonId) }),
    );
    return { analog, buttons, playerIndex };
  });
  const [{ analog, buttons }] = players as [EmulatorPlayerInputState];
  // `analog` and `buttons` are the same objects as in the first of `players`, so changing them in
  // place changes both.
  return { analog, buttons, capturedAt: new Date().toISOString(), players, pointer: null };
}

export function createNeutralEmulatorInputState(): EmulatorInputState {
  return createEmulatorInputState([]);
}

export function readPressedButtonIds(buttons: readonly EmulatorButtonState[]): EmulatorButtonId[] {
  return buttons.filter(({ pressed }) => pressed).map(({ buttonId }) => buttonId);
}

/** Equal for states that the game can't tell apart. */
export function createGameplayInputSignature({ players, pointer }: EmulatorInputState): string {
  // Three decimals hide jitter: 0.5001 and 0.5004 give the same text. With A held and centred
  // sticks, the player with index 0 reads `0 0.000 0.000 0.000 0.000 a`. `capturedAt` is left out,
  // as the time would make equal samples differ.
  const parts = players.map(({ analog: { left, right }, buttons, playerIndex }) => {
    const axes = [left.x, left.y, right.x, right.y].map((value) => value.toFixed(3));
    return [playerIndex, ...axes, ...readPressedButtonIds(buttons)].join(" ");
  });
  return [...parts, pointer ? `${pointer.pressed} ${pointer.x} ${pointer.y}` : "none"].join(";");
}

export function hasHeldInput({ players, pointer }: EmulatorInputState): boolean {
  return (
    pointer?.pressed === true ||
    players.some(
      ({ analog: { left, right }, buttons }) =>
        buttons.some(({ pressed }) => pressed) ||
        [left.x, left.y, right.x, right.y].some((value) => Math.abs(value) > leastStickDeflection),
    )
  );
}

function noInput(): PlayerInput {
  return { analog: createCenteredSticks(), pressed: new Set() };
}
