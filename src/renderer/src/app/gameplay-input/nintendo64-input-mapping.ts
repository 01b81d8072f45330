/*
 * Holds the default N64 controls as tables of button and source, and builds from them one shared
 * profile when the module loads. Keyboard rows are bound once, to player 0, and `InputStateReader`
 * passes them in gameplay to whoever has the keyboard; pad rows are repeated for each player
 * index. Arrow keys, pad directions and the left stick also get an analog target. The menu
 * bindings name no player, so every player's pad can steer the menu.
 */
import {
  axisSource,
  buttonSource,
  chordSource,
  controllerPlayerIndexes,
  type DesktopInputMappingProfile,
  type EmulatorButtonId,
  type GameplayInputBinding,
  type InputBindingSource,
  keySource,
  type MenuInputBinding,
  mapSystemControlToEmulatorAnalogTarget,
} from "@retrovane/shared/input";
import type { PlatformId } from "@retrovane/shared/platform";

type Row = readonly [EmulatorButtonId, InputBindingSource];

// biome-ignore format: reads as a table
const menuBindings: MenuInputBinding[] = [
  { actionId: "up", source: keySource("ArrowUp") },
  { actionId: "down", source: keySource("ArrowDown") },
  { actionId: "left", source: keySource("ArrowLeft") },
  { actionId: "right", source: keySource("ArrowRight") },
  { actionId: "confirm", source: keySource("Enter") },
  { actionId: "back", source: keySource("Backspace") },
  { actionId: "toggleMenu", source: keySource("Escape") },
  { actionId: "confirm", source: buttonSource(0) },
  { actionId: "back", source: buttonSource(1) },
  { actionId: "secondary", source: keySource("KeyA") },
  { actionId: "secondary", source: buttonSource(2) },
  { actionId: "secondary", source: buttonSource(3) },
  { actionId: "toggleMenu", source: buttonSource(16) },
  { actionId: "toggleMenu", source: chordSource(8, 9) },
  { actionId: "up", source: buttonSource(12) },
  { actionId: "down", source: buttonSource(13) },
  { actionId: "left", source: buttonSource(14) },
  { actionId: "right", source: buttonSource(15) },
  { actionId: "left", source: axisSource(0, -1) },
  { actionId: "right", source: axisSource(0, 1) },
  { actionId: "up", source: axisSource(1, -1) },
  { actionId: "down", source: axisSource(1, 1) },
];

/**
 * The button names say which way each source moves the stick. Bound without `preserveButton`, a
 * source that moves the stick doesn't press its direction as well.
 */
const leftStick: readonly Row[] = [
  ["left", axisSource(0, -1)],
  ["right", axisSource(0, 1)],
  ["up", axisSource(1, -1)],
  ["down", axisSource(1, 1)],
];
/**
 * The same four names as for the left stick, but bound with `preserveButton`: a press moves the
 * stick fully or by the target's magnitude, and the game sees the direction button, too.
 */
const padDirections: readonly Row[] = [
  ["up", buttonSource(12)],
  ["down", buttonSource(13)],
  ["left", buttonSource(14)],
  ["right", buttonSource(15)],
];
const arrowKeys: readonly Row[] = [
  ["up", keySource("ArrowUp")],
  ["down", keySource("ArrowDown")],
  ["left", keySource("ArrowLeft")],
  ["right", keySource("ArrowRight")],
];
const startAndSelectKeys: readonly Row[] = [
  ["select", keySource("ShiftLeft")],
  ["select", keySource("ShiftRight")],
  ["start", keySource("Enter")],
];

// biome-ignore format: reads as a table
const nintendo64Keys: readonly Row[] = [
  ["b", keySource("KeyZ")], ["b", keySource("Space")], ["y", keySource("KeyX")],
  ["l", keySource("KeyQ")], ["r", keySource("KeyW")], ["z", keySource("KeyE")],
  ["cUp", keySource("KeyI")], ["cDown", keySource("KeyK")],
  ["cLeft", keySource("KeyJ")], ["cRight", keySource("KeyL")],
  ...startAndSelectKeys,
];
// biome-ignore format: reads as a table
const nintendo64Pad: readonly Row[] = [
  ["b", buttonSource(0)], ["y", buttonSource(1)], ["l", buttonSource(4)], ["r", buttonSource(5)],
  ["z", buttonSource(7)], ["l2", buttonSource(6)], ["r2", buttonSource(7)],
  ["l3", buttonSource(10)], ["r3", buttonSource(11)],
  ["select", buttonSource(8)], ["start", buttonSource(9)],
  ["cLeft", axisSource(2, -1)], ["cRight", axisSource(2, 1)],
  ["cUp", axisSource(3, -1)], ["cDown", axisSource(3, 1)],
];

/**
 * Each row becomes a binding of its own, so one source may stand in several rows: pad button 7
 * presses both `z` and `r2`. Likewise several sources may press one button, as both Shift keys do
 * for `select`.
 */
const bind = (rows: readonly Row[], playerIndex: number): GameplayInputBinding[] =>
  rows.map(([buttonId, source]) => ({ buttonId, playerIndex, source }));

/** Moves the stick; with `preserveButton` it presses the direction, too. */
const bindNintendo64Stick = (
  rows: readonly Row[],
  playerIndex: number,
  preserveButton: boolean,
): GameplayInputBinding[] =>
  bind(rows, playerIndex).map((binding) => {
    // The control's name is built from the button's, "left" giving `n64StickLeft`. Rows passed
    // here must therefore be named after a direction.
    const direction = binding.buttonId.charAt(0).toUpperCase() + binding.buttonId.slice(1);
    const target = mapSystemControlToEmulatorAnalogTarget(`n64Stick${direction}`);
    // The flag goes on a copy, so the target that the mapping gave stays as it is. Without a
    // target the binding remains a plain button.
    const analogTarget = target && preserveButton ? { ...target, preserveButton } : target;
    return { ...binding, analogTarget };
  });

/** Serves while no controller settings are stored. */
export const nintendo64DesktopInputMappingProfile: DesktopInputMappingProfile = {
  gameplayBindings: [
    ...bindNintendo64Stick(arrowKeys, 0, true),
    ...bind(nintendo64Keys, 0),
    ...controllerPlayerIndexes.flatMap((playerIndex) => [
      ...bind(nintendo64Pad, playerIndex),
      ...bindNintendo64Stick(padDirections, playerIndex, true),
      ...bindNintendo64Stick(leftStick, playerIndex, false),
    ]),
  ],
  id: "n64-modern",
  maxControllers: 4,
  menuBindings,
  title: "N64 Modern Controller",
};

/**
 * Gives null for every other platform and when no platform is known, so callers must cope with
 * having no default profile.
 */
export function resolveDefaultInputMappingProfileForPlatform(
  platformId: PlatformId | null,
): DesktopInputMappingProfile | null {
  return platformId === "n64" ? nintendo64DesktopInputMappingProfile : null;
}
