import {
  hasHat,
  hasStandardLayout,
  hatButtons,
  resolveControllerAliasEntry,
  resolveRuntimeSdlPlatform,
} from "@retrovane/shared/input";

/** A d-pad that the browser reports as axes. */
export interface Hat {
  axes: readonly number[];
  /** Those that are pressed, as numbers of buttons. */
  buttons: readonly number[];
}

const { down, left, right, up } = hatButtons;
/** Clockwise, as Windows and macOS count them. */
// biome-ignore format: reads as a table
const directions = [
  [up], [up, right], [right], [down, right], [down], [down, left], [left], [up, left],
];
const directionAxis = 9;

export function readHat({ axes, id }: Pick<Gamepad, "axes" | "id">): Hat | undefined {
  if (hasStandardLayout(id)) return undefined;
  if (resolveRuntimeSdlPlatform() !== "Linux") {
    return axes.length > directionAxis
      ? { axes: [directionAxis], buttons: readDirection(axes[directionAxis]) }
      : undefined;
  }
  if (axes.length < 2 || !isKnownWithHat(id)) return undefined;
  const [x = 0, y = 0] = axes.slice(-2);
  const buttons = [...readPair(x, left, right), ...readPair(y, up, down)];
  return { axes: [axes.length - 2, axes.length - 1], buttons };
}

/** The value goes from -1 to 1 in seven steps, and rests beyond. Without a hat it lies between two. */
function readDirection(value = 0): readonly number[] {
  const position = ((value + 1) * 7) / 2;
  const step = Math.round(position);
  return (Math.abs(position - step) < 0.1 && directions[step]) || [];
}

function readPair(value: number, negative: number, positive: number): number[] {
  if (Math.abs(value) < 0.5) return [];
  return [value < 0 ? negative : positive];
}

/** Pads are read far too often to look them up each time. */
const knownWithHat = new Map<string, boolean>();

function isKnownWithHat(id: string): boolean {
  let isKnown = knownWithHat.get(id);
  if (isKnown === undefined) {
    const entry = resolveControllerAliasEntry({ controllerId: id });
    isKnown = entry !== null && hasHat(entry);
    knownWithHat.set(id, isKnown);
  }
  return isKnown;
}
