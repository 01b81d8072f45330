export type AxisDirection = -1 | 1;

/** One physical input. Pads are numbered as the browser's Gamepad interface numbers them. */
export type InputBindingSource =
  | { buttonIndex: number; kind: "gamepadButton" }
  | { axisIndex: number; direction: AxisDirection; kind: "gamepadAxis"; threshold: number }
  | { buttonIndexes: number[]; kind: "gamepadButtonChord" }
  | { code: string; kind: "keyboardCode" };

/** The directions of a hat are read as buttons, with numbers that no real button has. */
export const hatButtons = { down: 101, left: 102, right: 103, up: 100 } as const;

/** Only stored with each axis: how far it must be pushed say the controller settings. */
export const defaultAxisThreshold = 0.55;

// A source's JSON text is its identity, so all sources are built here, members in alphabetical order.

export function buttonSource(buttonIndex: number): InputBindingSource {
  return { buttonIndex, kind: "gamepadButton" };
}

export function axisSource(axisIndex: number, direction: AxisDirection): InputBindingSource {
  return { axisIndex, direction, kind: "gamepadAxis", threshold: defaultAxisThreshold };
}

export function chordSource(...buttonIndexes: number[]): InputBindingSource {
  return { buttonIndexes, kind: "gamepadButtonChord" };
}

export function keySource(code: string): InputBindingSource {
  return { code, kind: "keyboardCode" };
}

export function sourceKey(source: InputBindingSource): string {
  return JSON.stringify(source);
}
