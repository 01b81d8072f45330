/*
 * Turns the SDL mappings of a database entry into an input profile. Mapping values are parsed into
 * button or axis sources, first for the single controls, then for the sticks. The menu is settled
 * last, because its bindings depend on what the game's controls already use and on where Select
 * and Start lie.
 */
import type { ControllerAliasEntry } from "./controller-alias-catalog.ts";
import {
  type ControllerInputBinding,
  type ControllerInputProfile,
  dedupeControllerBindings,
} from "./controller-input-profiles.ts";
import {
  type AxisDirection,
  axisSource,
  buttonSource,
  chordSource,
  hatButtons,
  type InputBindingSource,
  sourceKey,
} from "./input-binding-source.ts";
import type { ControllerControlId } from "./vocabulary.ts";

// biome-ignore format: reads as a table
const controlBySdlName: readonly [sdlName: string, controlId: ControllerControlId][] = [
  ["a", "faceSouth"],
  ["b", "faceEast"],
  ["back", "select"],
  ["guide", "menu"],
  ["leftshoulder", "leftBumper"],
  ["leftstick", "leftStickClick"],
  ["lefttrigger", "leftTrigger"],
  ["rightshoulder", "rightBumper"],
  ["rightstick", "rightStickClick"],
  ["righttrigger", "rightTrigger"],
  ["start", "start"],
  ["x", "faceWest"],
  ["y", "faceNorth"],
  ["dpdown", "dpadDown"],
  ["dpleft", "dpadLeft"],
  ["dpright", "dpadRight"],
  ["dpup", "dpadUp"],
];

/**
 * The negative side of an axis is left or up, so an unsigned "a1" for lefty gives up as -1 and
 * down as 1.
 */
const stickAxisMappings: readonly [
  sdlName: string,
  negative: ControllerControlId,
  positive: ControllerControlId,
][] = [
  ["leftx", "leftStickLeft", "leftStickRight"],
  ["lefty", "leftStickUp", "leftStickDown"],
  ["rightx", "rightStickLeft", "rightStickRight"],
  ["righty", "rightStickUp", "rightStickDown"],
];

/**
 * Only single directions of the first hat are known. A diagonal such as "h0.3" or another hat such
 * as "h1.8" finds nothing here and stays unbound.
 */
const buttonByHatValue: Record<string, number> = {
  "h0.1": hatButtons.up,
  "h0.2": hatButtons.right,
  "h0.4": hatButtons.down,
  "h0.8": hatButtons.left,
};

export function hasHat({ mappings }: ControllerAliasEntry): boolean {
  return Object.values(mappings).some((value) => value in buttonByHatValue);
}

/**
 * Tries a button, then a hat direction, then an axis. A missing or unreadable value gives null,
 * which bind skips.
 */
export function readSingleSource(
  value: string | undefined,
  axisDirection: AxisDirection = 1,
): InputBindingSource | null {
  const button = /^b(\d+)$/.exec(value ?? "");
  if (button) return buttonSource(Number(button[1]));
  const hatButton = buttonByHatValue[value ?? ""];
  return hatButton === undefined ? readAxisSource(value, axisDirection) : buttonSource(hatButton);
}

/** `direction` is that of an axis without a sign. */
export function readAxisSource(
  value: string | undefined,
  direction: AxisDirection = 1,
): InputBindingSource | null {
  const match = /^([+-]?)a(\d+)(~?)$/.exec(value ?? "");
  if (!match) return null;
  const [, sign, index, inverted] = match;
  const signed = sign === "-" ? -1 : sign === "+" ? 1 : direction;
  // A sign in the value beats the direction passed in, and the tilde then flips the result: "a1~"
  // with -1 becomes 1, "-a2" stays -1.
  return axisSource(Number(index), inverted ? (-signed as AxisDirection) : signed);
}

/** The profile of a pad whose buttons and axes come in the order of its own hardware. */
export function createControllerInputProfileFromAliasEntry({
  guid,
  mappings,
  name,
}: ControllerAliasEntry): ControllerInputProfile {
  const bindings: ControllerInputBinding[] = [];
  const bind = (controlId: ControllerControlId, source: InputBindingSource | null) => {
    if (source) bindings.push({ controlId, source });
  };

  for (const [sdlName, controlId] of controlBySdlName) {
    bind(controlId, readSingleSource(mappings[sdlName]));
  }
  for (const [axis, negative, positive] of stickAxisMappings) {
    // Half axes count only where the whole axis is missing. Each half may be a button, as in
    // "-righty": "b5".
    if (mappings[axis] === undefined) {
      bind(negative, readSingleSource(mappings[`-${axis}`], -1));
      bind(positive, readSingleSource(mappings[`+${axis}`], 1));
    } else {
      // Buttons aren't accepted for a whole axis: "b3" would otherwise push the stick both ways at
      // once.
      bind(negative, readAxisSource(mappings[axis], -1));
      bind(positive, readAxisSource(mappings[axis], 1));
    }
  }

  // A button of the game would open the menu while playing.
  const gameKeys = bindings
    .filter(({ controlId }) => controlId !== "menu")
    .map(({ source }) => sourceKey(source));
  // Added before the filter below, so it is dropped as well if a game control sits on button 16.
  // With guide and dpup both on "b12", the guide goes and this one stays.
  bind("menu", buttonSource(16));

  return {
    bindings: dedupeControllerBindings([
      ...bindings.filter(
        ({ controlId, source }) => controlId !== "menu" || !gameKeys.includes(sourceKey(source)),
      ),
      ...createFallbackMenuBinding(bindings),
    ]),
    builtIn: true,
    id: `alias:${guid}`,
    maxControllers: 4,
    title: name,
  };
}

/** Select and Start held together open the menu, where they are two buttons. */
export function createFallbackMenuBinding(
  bindings: readonly ControllerInputBinding[],
): ControllerInputBinding[] {
  const select = bindings.find(({ controlId }) => controlId === "select")?.source;
  const start = bindings.find(({ controlId }) => controlId === "start")?.source;
  // A chord is made of two button numbers, so Select on an axis such as "a2" rules it out.
  if (select?.kind !== "gamepadButton" || start?.kind !== "gamepadButton") return [];
  // With one button for both, a single press would open the menu.
  if (select.buttonIndex === start.buttonIndex) return [];
  return [{ controlId: "menu", source: chordSource(select.buttonIndex, start.buttonIndex) }];
}
