/*
 * Translates the controls of the consoles into emulator terms: a button id for each control, and
 * for stick-like ones also an analog target with axis, direction and response. Two maps, built
 * once when the module loads, answer the lookups by control id. The family lists and the button
 * table feed both the SystemControlId type and the button map, so a new entry there extends the
 * two together, while an analog target needs a row of its own.
 */
import type { ConsoleAnalogResponseProfile } from "./console-analog-response-profiles.ts";
import {
  gameCubeCStickAnalogResponseProfile,
  gameCubeMainStickAnalogResponseProfile,
  gameCubeMainStickHorizontalAnalogResponseProfile,
  nintendo3dsAnalogResponseProfile,
  nintendo64HorizontalAnalogResponseProfile,
  nintendo64VerticalAnalogResponseProfile,
  playStationHorizontalAnalogResponseProfile,
  playStationPortableHorizontalAnalogResponseProfile,
  playStationPortableVerticalAnalogResponseProfile,
  playStationVerticalAnalogResponseProfile,
  threeDimensionalHorizontalAnalogResponseProfile,
  threeDimensionalVerticalAnalogResponseProfile,
} from "./console-analog-response-profiles.ts";
import type { AxisDirection } from "./input-binding-source.ts";
import type { EmulatorButtonId } from "./vocabulary.ts";

/**
 * Capitalised because they end the control ids; in lower case they are the emulator's direction
 * buttons. The input descriptors list a family's four controls in this order too.
 */
export const directions = ["Up", "Down", "Left", "Right"] as const;
export type Direction = (typeof directions)[number];

/** Each family stands for four controls: its name followed by Up, Down, Left and Right. */
const directionFamilies = [
  "genericDpad",
  "threeDsDpad",
  "threeDsCirclePad",
  "gamecubeDpad",
  "gamecubeMainStick",
  "saturnDpad",
  "n64Dpad",
  "n64Stick",
  "psDpad",
  "psAnalog",
  "pspAnalog",
  "dreamcastDpad",
  "dreamcastAnalog",
  "wiiDpad",
  "wiiLeftStick",
  "wiiRightStick",
] as const;

/** The same, pressing the C buttons instead of the directions. */
const cButtonFamilies = ["threeDsCStick", "gamecubeCStick", "n64C", "psRightAnalog"] as const;

// biome-ignore format: reads as a table
const buttons = {
  genericA: "a", genericB: "b", genericX: "x", genericY: "y",
  genericL: "l", genericR: "r", genericL2: "l2", genericR2: "r2", genericL3: "l3", genericR3: "r3",
  genericSelect: "select", genericStart: "start",

  threeDsA: "a", threeDsB: "b", threeDsX: "x", threeDsY: "y",
  threeDsL: "l", threeDsR: "r", threeDsZL: "l2", threeDsZR: "r2",
  threeDsSelect: "select", threeDsStart: "start",

  gamecubeA: "a", gamecubeB: "b", gamecubeX: "x", gamecubeY: "y",
  gamecubeL: "l2", gamecubeR: "r2", gamecubeZ: "r", gamecubeStart: "start",

  genesisA: "y", genesisB: "b", genesisC: "a", genesisX: "l", genesisY: "x", genesisZ: "r",
  genesisMode: "select", genesisStart: "start",

  saturnA: "b", saturnB: "a", saturnC: "r", saturnX: "y", saturnY: "x", saturnZ: "l",
  saturnL: "l2", saturnR: "r2", saturnStart: "start",

  n64A: "b", n64B: "y", n64L: "l", n64R: "r", n64Z: "z", n64Start: "start",

  psCross: "b", psCircle: "a", psSquare: "y", psTriangle: "x",
  psL1: "l", psR1: "r", psL2: "l2", psR2: "r2", psL3: "l3", psR3: "r3",
  psSelect: "select", psStart: "start",

  dreamcastA: "b", dreamcastB: "a", dreamcastX: "y", dreamcastY: "x",
  dreamcastL: "l2", dreamcastR: "r2", dreamcastStart: "start",

  wiiA: "a", wiiB: "b", wiiX: "x", wiiY: "y", wiiL: "l", wiiR: "r", wiiZL: "l2", wiiZR: "r2",
  wiiMinus: "select", wiiPlus: "start", wiiHome: "r3", wiiShake: "r2",
  wiiTiltLeft: "left", wiiTiltRight: "right",
  wiiOne: "b", wiiTwo: "a", wiiRemoteOne: "b", wiiRemoteTwo: "a", wiiRemoteA: "x", wiiRemoteB: "y",
} as const satisfies Record<string, EmulatorButtonId>;

/**
 * Covers both lists, since a family of either kind may have analog targets: psRightAnalog presses
 * C buttons and also drives the right stick.
 */
export type DirectionFamily = (typeof directionFamilies)[number] | (typeof cButtonFamilies)[number];

/** One control of one console. */
export type SystemControlId = `${DirectionFamily}${Direction}` | keyof typeof buttons;

/** Where a binding drives an emulated stick, and how; an absent member leaves the reader's default. */
export interface EmulatorAnalogTarget extends Partial<ConsoleAnalogResponseProfile> {
  /** Curve, scale and snapping used while the stick's other axis rests. */
  analogCardinalCurve?: number;
  analogCardinalScale?: number;
  analogCardinalSnapThreshold?: number;
  axis: "x" | "y";
  /**
   * Negative is up or left, positive is down or right.
   */
  direction: AxisDirection;
  /** The source also presses the binding's button; without it, it only moves the stick. */
  preserveButton?: boolean;
  stickId: "left" | "right";
}

/**
 * Gives, for example, up for psDpadUp, cUp for n64CUp and b for psCross. Controls may share a
 * button: psDpadUp and psAnalogUp both press up, and only the analog target tells them apart.
 * Plain strings serve as keys so that an id from outside can be looked up and simply miss.
 */
export const runtimeButtonBySystemControl: ReadonlyMap<string, EmulatorButtonId> = new Map([
  ...directionFamilies.flatMap((family) =>
    directions.map((it) => [family + it, it.toLowerCase() as EmulatorButtonId] as const),
  ),
  ...cButtonFamilies.flatMap((family) =>
    directions.map((it) => [family + it, `c${it}` as const] as const),
  ),
  ...Object.entries(buttons),
]);

/**
 * The signs follow the axes of the browser's Gamepad API, where down and right are positive. Up
 * therefore has direction -1 on the y axis.
 */
const targetByDirection = {
  Up: { axis: "y", direction: -1 },
  Down: { axis: "y", direction: 1 },
  Left: { axis: "x", direction: -1 },
  Right: { axis: "x", direction: 1 },
} as const;

/**
 * The response is spread first, so none of its members can displace the axis, direction or stick
 * id that follow.
 */
function target(
  stickId: "left" | "right",
  direction: Direction,
  response: ConsoleAnalogResponseProfile,
): EmulatorAnalogTarget {
  // Alphabetical, like sources: a target's JSON text is its identity.
  const members = { ...response, ...targetByDirection[direction], stickId };
  // Without a comparator the entries are sorted as text, name first. The rebuilt object keeps that
  // order and JSON.stringify follows it, so equal targets give equal text in
  // dedupeGameplayBindings.
  return Object.fromEntries(Object.entries(members).sort()) as unknown as EmulatorAnalogTarget;
}

/**
 * Makes the map rows for a family's four directions. Up and Down take the vertical response, Left
 * and Right the horizontal one; with a single response given, as for threeDsCStick, both axes use
 * it.
 */
function stick(
  family: DirectionFamily,
  stickId: "left" | "right",
  vertical: ConsoleAnalogResponseProfile,
  horizontal = vertical,
): [string, EmulatorAnalogTarget][] {
  return [
    [`${family}Up`, target(stickId, "Up", vertical)],
    [`${family}Down`, target(stickId, "Down", vertical)],
    [`${family}Left`, target(stickId, "Left", horizontal)],
    [`${family}Right`, target(stickId, "Right", horizontal)],
  ];
}

/**
 * The order must match the last two parameters of stick, vertical before horizontal. The const
 * assertion keeps this a tuple of known length, without which TypeScript rejects spreading it into
 * those parameters.
 */
const threeDimensional = [
  threeDimensionalVerticalAnalogResponseProfile,
  threeDimensionalHorizontalAnalogResponseProfile,
] as const;

// biome-ignore format: reads as a table
export const runtimeAnalogTargetBySystemControl: ReadonlyMap<string, EmulatorAnalogTarget> = new Map([
  ...stick("dreamcastAnalog", "left", ...threeDimensional),
  ...stick("threeDsCirclePad", "left", nintendo3dsAnalogResponseProfile),
  ...stick("threeDsCStick", "right", nintendo3dsAnalogResponseProfile),
  ...stick("gamecubeMainStick", "left", gameCubeMainStickAnalogResponseProfile, gameCubeMainStickHorizontalAnalogResponseProfile),
  ...stick("gamecubeCStick", "right", gameCubeCStickAnalogResponseProfile),
  ...stick("wiiLeftStick", "left", ...threeDimensional),
  ...stick("wiiRightStick", "right", ...threeDimensional),
  ["wiiTiltLeft", target("left", "Left", threeDimensionalHorizontalAnalogResponseProfile)],
  ["wiiTiltRight", target("left", "Right", threeDimensionalHorizontalAnalogResponseProfile)],
  ...stick("psAnalog", "left", playStationVerticalAnalogResponseProfile, playStationHorizontalAnalogResponseProfile),
  ...stick("pspAnalog", "left", playStationPortableVerticalAnalogResponseProfile, playStationPortableHorizontalAnalogResponseProfile),
  ...stick("psRightAnalog", "right", ...threeDimensional),
  ...stick("n64Stick", "left", nintendo64VerticalAnalogResponseProfile, nintendo64HorizontalAnalogResponseProfile),
]);

/**
 * An unknown id gives undefined, which createGameplayBindings takes as the sign to leave the
 * binding out.
 */
export function mapSystemControlToEmulatorButtonId(
  controlId: string,
): EmulatorButtonId | undefined {
  return runtimeButtonBySystemControl.get(controlId);
}

/** A copy that the caller may extend; null for a plain button. */
export function mapSystemControlToEmulatorAnalogTarget(
  controlId: string,
): EmulatorAnalogTarget | null {
  // The map's rows are shared by all lookups, so a member added to the row itself would show up in
  // later results. The spread keeps the sorted member order, and with it the JSON text that
  // identifies the target.
  const row = runtimeAnalogTargetBySystemControl.get(controlId);
  return row ? { ...row } : null;
}
