import {
  axisSource,
  buttonSource,
  type ControllerDeviceId,
  findUniqueControllerDeviceIdMatch,
  type InputBindingSource,
  sourceKey,
} from "@retrovane/shared/input";
import type { Pad } from "../../gameplay-input/gamepads.ts";
import { leastDeflection, leastMovement } from "../../gameplay-input/new-presses.ts";

/** A button or a stick that is pressed, or a key. */
export interface CapturedInput {
  controllerId: ControllerDeviceId;
  source: InputBindingSource;
}

export function isEscape({ source }: CapturedInput): boolean {
  return source.kind === "keyboardCode" && source.code === "Escape";
}

/** All pads, or the one that is meant. The keyboard is none. */
export function findPads(pads: readonly Pad[], controllerId?: ControllerDeviceId): readonly Pad[] {
  if (controllerId === undefined) return pads;
  const pad = findUniqueControllerDeviceIdMatch(controllerId, pads, ({ deviceId }) => deviceId);
  return pad ? [pad] : [];
}

/** What is held now: of each pad its buttons first, then its sticks. */
export function listHeldInputs(pads: readonly Pad[]): CapturedInput[] {
  return pads.flatMap(({ axes, buttons, deviceId, hatAxes = [] }) => {
    const pressed = buttons.flatMap((isPressed, index) => (isPressed ? [buttonSource(index)] : []));
    const deflected = axes.flatMap((value, index) =>
      Math.abs(value) >= leastDeflection && !hatAxes.includes(index)
        ? [axisSource(index, value < 0 ? -1 : 1)]
        : [],
    );
    return [...pressed, ...deflected].map((source) => ({ controllerId: deviceId, source }));
  });
}

/** Tells what is pressed anew from what was held before, and each press only once. */
export class NewInputs {
  #heldKeys: Set<string>;
  readonly #restingAxes: Map<string, number>;

  constructor(pads: readonly Pad[]) {
    this.#heldKeys = new Set(listHeldInputs(pads).map(keyOf));
    this.#restingAxes = new Map(
      pads.flatMap(({ axes, deviceId }) =>
        axes.map((value, index) => [`${deviceId}:${index}`, value] as const),
      ),
    );
  }

  read(pads: readonly Pad[]): CapturedInput | undefined {
    const held = listHeldInputs(pads);
    const keys = new Set(held.map(keyOf));
    this.#heldKeys = new Set([...this.#heldKeys].filter((key) => keys.has(key)));
    const found = held.find(
      (input) => !this.#heldKeys.has(keyOf(input)) && this.#isMoved(input, pads),
    );
    if (found) this.#heldKeys = keys;
    return found;
  }

  #isMoved({ controllerId, source }: CapturedInput, pads: readonly Pad[]): boolean {
    if (source.kind !== "gamepadAxis") return true;
    const resting = this.#restingAxes.get(`${controllerId}:${source.axisIndex}`) ?? 0;
    // One that rests at its end has been let go since, or it would count as held.
    if (resting * source.direction >= leastDeflection) return true;
    const pad = pads.find(({ deviceId }) => deviceId === controllerId);
    return Math.abs((pad?.axes[source.axisIndex] ?? 0) - resting) >= leastMovement;
  }
}

function keyOf({ controllerId, source }: CapturedInput): string {
  return `${controllerId}:${sourceKey(source)}`;
}
