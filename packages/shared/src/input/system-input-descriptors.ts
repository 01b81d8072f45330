/*
 * Lists, system by system, the controls to be mapped, each with label, prompt and glyph. Small
 * builders make the controls, shared arrays hold the groups that several consoles have in common,
 * and descriptor joins them into one ordered list per system. Ids are typed as SystemControlId, so
 * one that system-controls.ts does not define fails to compile. Everything is built once at load
 * and groups are reused by reference: the same control object appears under several systems and
 * must not be changed in place.
 */
import type { PlatformId } from "../platform/index.ts";
import { type DirectionFamily, directions, type SystemControlId } from "./system-controls.ts";

/** One control that the mapping screens ask the user to map. */
export interface SystemInputControl {
  /**
   * Leads to the emulator button, and to the analog target if there is one, through the maps in
   * system-controls.ts.
   */
  id: SystemControlId;
  label: string;
  prompt: string;
  /**
   * The builders start with true; passing a control through optional is what turns it off.
   */
  required: boolean;
  /** A short glyph shown with the label. */
  symbol: string | null;
}

export interface SystemInputDescriptor {
  /**
   * A flat list in the order in which the controls were handed to descriptor.
   */
  controls: SystemInputControl[];
  systemId: PlatformId;
  title: string;
}

/**
 * The other builders all end here. They differ in the wording of the prompt and in whether the
 * glyph repeats the label, is given separately or stays null.
 */
function control(
  id: SystemControlId,
  label: string,
  prompt: string,
  symbol: string | null = null,
): SystemInputControl {
  return { id, label, prompt, required: true, symbol };
}

/** A button that the user picks a control for. */
const button = (id: SystemControlId, label: string, symbol = label) =>
  control(id, label, `Press the control for ${label}.`, symbol);

/** A button that pads have under the same name. */
const press = (id: SystemControlId, label: string, symbol: string | null = label) =>
  control(id, label, `Press ${label}.`, symbol);

/**
 * Takes one control or a list and returns a list either way. The controls are copied, so a group
 * that is required elsewhere keeps its flag.
 */
const optional = (controls: SystemInputControl | SystemInputControl[]) =>
  [controls].flat().map((it) => ({ ...it, required: false }));

/**
 * The wording leaves the choice of control open, as in "Press or move the control for Up.", so a
 * stick can answer for the D-Pad.
 */
const dpad = (family: DirectionFamily) =>
  directions.map((it) =>
    control(`${family}${it}`, `D-Pad ${it}`, `Press or move the control for ${it}.`),
  );

/**
 * Names the D-Pad itself, as in "Press D-Pad Up.", where dpad would accept a control that is
 * moved. The null is needed because press otherwise uses the label as glyph.
 */
const fixedDpad = (family: DirectionFamily) =>
  directions.map((it) => press(`${family}${it}`, `D-Pad ${it}`, null));

/**
 * The moved text completes the prompt: with "the left stick" it reads "Move the left stick up."
 * Unlike the function of the same name in system-controls.ts, this one makes screen entries and no
 * analog targets.
 */
const stick = (family: DirectionFamily, label: string, moved: string) =>
  directions.map((it) =>
    control(`${family}${it}`, `${label} ${it}`, `Move ${moved} ${it.toLowerCase()}.`),
  );

/**
 * Keyed by the direction names so that arrows[it] can be looked up while mapping over directions;
 * C Up gets the glyph C↑.
 */
const arrows = { Down: "↓", Left: "←", Right: "→", Up: "↑" };

/**
 * Single controls and groups may be mixed freely. Only one level of nesting is undone, so each
 * group must itself be flat, which is why the shared groups below that contain other groups end in
 * flat().
 */
function descriptor(
  systemId: PlatformId,
  title: string,
  ...controls: (SystemInputControl | SystemInputControl[])[]
): SystemInputDescriptor {
  return { controls: controls.flat(), systemId, title };
}

// biome-ignore-start format: reads as a table
const genericStart = press("genericStart", "Start", null);
/**
 * The Game Boy Advance does not use this pair: its Select prompt also mentions Back, so it lists
 * its own Select and takes genericStart alone.
 */
const genericSystem = [press("genericSelect", "Select", null), genericStart];
/**
 * Six controls: the four directions, then B, then A.
 */
const twoButtons = [dpad("genericDpad"), button("genericB", "B"), button("genericA", "A")].flat();
const genericShoulders = optional([button("genericL", "L"), button("genericR", "R")]);
/**
 * Ten controls: the six of twoButtons, then Y, X and the two optional shoulders.
 */
const sixButtons = [
  twoButtons,
  button("genericY", "Y"),
  button("genericX", "X"),
  genericShoulders,
].flat();
/**
 * Buttons 1 and 2 use the ids genericB and genericA, so 1 presses the emulator's b and 2 its a.
 * Start is already included and there is no Select, so the systems that use this group add nothing
 * to it.
 */
const numberedButtons = [
  dpad("genericDpad"),
  control("genericB", "1", "Press the control for Button 1.", "1"),
  control("genericA", "2", "Press the control for Button 2.", "2"),
  genericStart,
].flat();

/**
 * The label holds the word that the prompt speaks of, the third argument the shape that is shown
 * as glyph.
 */
const playStationFace = [
  button("psCross", "Cross", "×"),
  button("psCircle", "Circle", "○"),
  button("psSquare", "Square", "□"),
  button("psTriangle", "Triangle", "△"),
];
/**
 * The PlayStation Portable makes its own pair instead, with the labels L and R on the ids psL1 and
 * psR1.
 */
const playStationShoulders = optional([
  press("psL1", "L1"),
  press("psR1", "R1"),
  press("psL2", "L2"),
  press("psR2", "R2"),
]);
const playStationSystem = [press("psSelect", "Select", null), press("psStart", "Start", null)];

/**
 * Ids tell controls apart only within one system: ps1, psp and ps2 all list psDpad, so a stored
 * mapping needs the system as well. Labels are not unique even there, as wiiOne and wiiRemoteOne
 * are both labelled 1. Not each known control is asked for either: the n64 entry leaves out the
 * n64Dpad family, although system-controls.ts maps it.
 */
export const defaultSystemInputDescriptors: readonly SystemInputDescriptor[] = [
  descriptor("gb", "Game Boy", twoButtons, genericSystem),
  descriptor("gbc", "Game Boy Color", twoButtons, genericSystem),
  descriptor(
    "gba",
    "Game Boy Advance",
    twoButtons,
    genericShoulders,
    control("genericSelect", "Select", "Press Select or Back."),
    genericStart,
  ),
  descriptor("snes", "Super Nintendo", sixButtons, genericSystem),
  descriptor("nes", "NES", twoButtons, genericSystem),
  descriptor(
    "genesis",
    "Sega Genesis",
    dpad("genericDpad"),
    button("genesisA", "A"),
    button("genesisB", "B"),
    button("genesisC", "C"),
    optional([button("genesisX", "X"), button("genesisY", "Y"), button("genesisZ", "Z")]),
    optional(press("genesisMode", "Mode", null)),
    press("genesisStart", "Start", null),
  ),
  descriptor(
    "saturn",
    "Sega Saturn",
    dpad("saturnDpad"),
    button("saturnA", "A"),
    button("saturnB", "B"),
    button("saturnC", "C"),
    button("saturnX", "X"),
    button("saturnY", "Y"),
    button("saturnZ", "Z"),
    optional([press("saturnL", "L"), press("saturnR", "R")]),
    press("saturnStart", "Start", null),
  ),
  descriptor("gg", "Game Gear", numberedButtons),
  descriptor("sms", "Master System", numberedButtons),
  descriptor(
    "n64",
    "Nintendo 64",
    stick("n64Stick", "Analog", "the control for the N64 analog stick"),
    control("n64A", "A", "Press the control for the N64 A button.", "A"),
    control("n64B", "B", "Press the control for the N64 B button.", "B"),
    directions.map((it) =>
      control(`n64C${it}`, `C ${it}`, `Move or press the control for C ${it}.`, `C${arrows[it]}`),
    ),
    optional([button("n64L", "L"), button("n64R", "R")]),
    control("n64Z", "Z Trigger", "Press the control for Z targeting.", "Z"),
    press("n64Start", "Start", null),
  ),
  descriptor("ds", "Nintendo DS", sixButtons, genericSystem),
  descriptor(
    "3ds",
    "Nintendo 3DS",
    stick("threeDsCirclePad", "Circle Pad", "the Circle Pad"),
    optional(stick("threeDsCStick", "C-Stick", "the C-Stick")),
    dpad("threeDsDpad"),
    button("threeDsB", "B"),
    button("threeDsA", "A"),
    button("threeDsY", "Y"),
    button("threeDsX", "X"),
    optional([
      press("threeDsL", "L"),
      press("threeDsR", "R"),
      press("threeDsZL", "ZL"),
      press("threeDsZR", "ZR"),
    ]),
    press("threeDsSelect", "Select", null),
    press("threeDsStart", "Start", null),
  ),
  descriptor(
    "ps1",
    "PlayStation",
    dpad("psDpad"),
    playStationFace,
    playStationShoulders,
    playStationSystem,
  ),
  descriptor(
    "psp",
    "PlayStation Portable",
    stick("pspAnalog", "Analog", "the analog stick"),
    dpad("psDpad"),
    playStationFace,
    optional([press("psL1", "L"), press("psR1", "R")]),
    playStationSystem,
  ),
  descriptor(
    "ps2",
    "PlayStation 2",
    stick("psAnalog", "Left Stick", "the left stick"),
    optional(stick("psRightAnalog", "Right Stick", "the right stick")),
    dpad("psDpad"),
    playStationFace,
    playStationShoulders,
    optional([press("psL3", "L3"), press("psR3", "R3")]),
    playStationSystem,
  ),
  descriptor(
    "dreamcast",
    "Dreamcast",
    stick("dreamcastAnalog", "Analog", "the analog control"),
    fixedDpad("dreamcastDpad"),
    button("dreamcastA", "A"),
    button("dreamcastB", "B"),
    optional([button("dreamcastX", "X"), button("dreamcastY", "Y")]),
    optional(control("dreamcastL", "L Trigger", "Press or squeeze L.", "L")),
    optional(control("dreamcastR", "R Trigger", "Press or squeeze R.", "R")),
    press("dreamcastStart", "Start", null),
  ),
  descriptor(
    "gamecube",
    "Nintendo GameCube",
    stick("gamecubeMainStick", "Main Stick", "the main stick"),
    optional(
      directions.map((it) =>
        control(
          `gamecubeCStick${it}`,
          `C-Stick ${it}`,
          `Move the C-Stick ${it.toLowerCase()}.`,
          `C${arrows[it]}`,
        ),
      ),
    ),
    fixedDpad("gamecubeDpad"),
    button("gamecubeA", "A"),
    button("gamecubeB", "B"),
    optional([button("gamecubeX", "X"), button("gamecubeY", "Y")]),
    optional(control("gamecubeL", "L", "Press or squeeze L.", "L")),
    optional(control("gamecubeR", "R", "Press or squeeze R.", "R")),
    optional(press("gamecubeZ", "Z")),
    press("gamecubeStart", "Start", null),
  ),
  descriptor(
    "wii",
    "Nintendo Wii",
    stick("wiiLeftStick", "Left Stick", "the left stick"),
    optional(stick("wiiRightStick", "Right Stick", "the right stick")),
    fixedDpad("wiiDpad"),
    press("wiiA", "A"),
    press("wiiB", "B"),
    optional([press("wiiX", "X"), press("wiiY", "Y")]),
    optional([press("wiiOne", "1"), press("wiiTwo", "2")]),
    press("wiiRemoteOne", "1"),
    press("wiiRemoteTwo", "2"),
    optional([press("wiiRemoteA", "A"), press("wiiRemoteB", "B")]),
    optional(control("wiiTiltLeft", "Tilt Left", "Press the control for tilt left.")),
    optional(control("wiiTiltRight", "Tilt Right", "Press the control for tilt right.")),
    optional([press("wiiL", "L"), press("wiiR", "R"), press("wiiZL", "ZL"), press("wiiZR", "ZR")]),
    press("wiiMinus", "Minus", "-"),
    press("wiiPlus", "Plus", "+"),
    optional(press("wiiHome", "Home", null)),
    optional(control("wiiShake", "Shake", "Shake the Wii Remote.")),
  ),
];
// biome-ignore-end format: reads as a table
