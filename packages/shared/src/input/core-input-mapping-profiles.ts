/*
 * Builds the tables that say, console by console, which pad control drives which console control.
 * Rows are put together from shared fragments, and `mapping` expands them into flat pairs when the
 * module loads. The default of each console is then derived from the finished list by taking the
 * first profile with its `systemId`. The order of that list therefore matters: putting another wii
 * profile first would change what the wii uses by default.
 */
import type { PlatformId } from "../platform/index.ts";
import { type DirectionFamily, directions, type SystemControlId } from "./system-controls.ts";
import type { ControllerControlId } from "./vocabulary.ts";

/**
 * One pad control and the console control it drives. Several bindings may share a console control:
 * in the "gb" row the d-pad and the left stick both drive the "genericDpad" directions.
 */
export interface CoreInputBinding {
  controllerControlId: ControllerControlId;
  systemControlId: SystemControlId;
}

/** For one console, which control of a pad drives each control of the console. */
export interface CoreInputMappingProfile {
  /**
   * In the order in which the parts of a row are written; a pair of direction groups contributes
   * one binding per direction.
   */
  bindings: CoreInputBinding[];
  builtIn: boolean;
  /**
   * What defaults and controller assignments refer to, so two profiles of one console need
   * different ids.
   */
  id: string;
  systemId: PlatformId;
  title: string;
}

/** The mapping that a console uses when the controller has none of its own. */
export interface SystemMappingDefault {
  /**
   * May name a profile that no longer exists; the tests expect the console's built-in one to serve
   * then.
   */
  mappingProfileId: string;
  systemId: string;
}

/**
 * These are prefixes, not complete control ids: `mapping` appends the name of a direction to each.
 */
type PadDirections = "dpad" | "leftStick" | "rightStick";

/** Four directions at once, or single buttons in order. */
type Bindings =
  readonly [PadDirections, DirectionFamily] | Partial<Record<ControllerControlId, SystemControlId>>;

/**
 * Turns the compact parts of a row into a built-in profile. Without an `id` the profile is named
 * after its console, so "gb" becomes "gb-standard". The two wii rows must pass their own ids,
 * because both would otherwise be "wii-standard".
 */
function mapping(
  systemId: PlatformId,
  title: string,
  parts: Bindings[],
  id = `${systemId}-standard`,
): CoreInputMappingProfile {
  // An array part is a pair of prefixes: the same direction is appended to both, so up on the pad
  // meets up on the console, and likewise for the others. An object part gives its entries as they
  // stand. Both end as pairs of pad control and console control, which the next step can treat
  // alike.
  const pairs = parts.flatMap((part) =>
    Array.isArray(part)
      ? directions.map((it) => [part[0] + it, part[1] + it])
      : Object.entries(part),
  );
  // The joined names are plain strings to the compiler, hence the cast below. A prefix and
  // direction that don't form a real control id would not be reported here, so a new direction
  // family needs an id for each direction.
  return {
    bindings: pairs.map(
      ([controllerControlId, systemControlId]) =>
        ({ controllerControlId, systemControlId }) as CoreInputBinding,
    ),
    builtIn: true,
    id,
    systemId,
    title,
  };
}

// biome-ignore-start format: reads as a table
const genericDirections: Bindings[] = [
  ["dpad", "genericDpad"],
  ["leftStick", "genericDpad"],
];
/**
 * Rows for consoles without a select button, "gg" and "sms", write out start alone instead of
 * using this.
 */
const genericSystem: Bindings = { select: "genericSelect", start: "genericStart" };

/**
 * Buttons are matched by position, not by the letter printed on the pad: the right one is A and
 * the bottom one is B.
 */
const twoButtons: Bindings = { faceEast: "genericA", faceSouth: "genericB" };
/**
 * Kept apart from the face buttons because "gba" has shoulders but only two face buttons.
 */
const shoulders: Bindings = { leftBumper: "genericL", rightBumper: "genericR" };
/**
 * Four face buttons and two shoulders, for "snes" and "ds". It includes both fragments above, so a
 * change to either also reaches these consoles.
 */
const sixButtons: Bindings = {
  ...twoButtons,
  faceNorth: "genericX",
  faceWest: "genericY",
  ...shoulders,
};

/**
 * Also by position, with the cross at the bottom and the triangle at the top. "ps1", "ps2" and
 * "psp" share it, so an edit changes all three.
 */
const playStationFace: Bindings = {
  faceSouth: "psCross",
  faceEast: "psCircle",
  faceWest: "psSquare",
  faceNorth: "psTriangle",
};
/**
 * The bumpers are the first pair and the triggers the second. Unlike `shoulders`, this covers four
 * controls.
 */
const playStationShoulders: Bindings = {
  leftBumper: "psL1",
  rightBumper: "psR1",
  leftTrigger: "psL2",
  rightTrigger: "psR2",
};
/**
 * Separate from the shoulders because the "psp" row leaves stick clicks out, while "ps1" and "ps2"
 * include them.
 */
const playStationStickClicks: Bindings = { leftStickClick: "psL3", rightStickClick: "psR3" };
/**
 * Shared by the same three consoles as the face buttons.
 */
const playStationSystem: Bindings = { select: "psSelect", start: "psStart" };

/** The first profile of a console is its default; the very first serves when nothing else fits. */
export const defaultCoreInputMappingProfiles: readonly CoreInputMappingProfile[] = [
  mapping("gb", "Game Boy Standard", [...genericDirections, twoButtons, genericSystem]),
  mapping("gbc", "Game Boy Color Standard", [...genericDirections, twoButtons, genericSystem]),
  mapping("gba", "Game Boy Advance Standard", [
    ...genericDirections,
    twoButtons,
    shoulders,
    genericSystem,
  ]),
  mapping("nes", "NES Standard", [...genericDirections, twoButtons, genericSystem]),
  mapping("snes", "Super Nintendo Standard", [...genericDirections, sixButtons, genericSystem]),
  mapping("ds", "Nintendo DS Standard", [...genericDirections, sixButtons, genericSystem]),
  mapping("3ds", "Nintendo 3DS Standard", [
    ["leftStick", "threeDsCirclePad"],
    ["rightStick", "threeDsCStick"],
    ["dpad", "threeDsDpad"],
    { faceEast: "threeDsA", faceSouth: "threeDsB", faceNorth: "threeDsX", faceWest: "threeDsY" },
    {
      leftBumper: "threeDsL",
      rightBumper: "threeDsR",
      leftTrigger: "threeDsZL",
      rightTrigger: "threeDsZR",
    },
    { select: "threeDsSelect", start: "threeDsStart" },
  ]),
  mapping("genesis", "Genesis 6-Button Standard", [
    ...genericDirections,
    { faceWest: "genesisA", faceSouth: "genesisB", faceEast: "genesisC" },
    { leftBumper: "genesisX", faceNorth: "genesisY", rightBumper: "genesisZ" },
    { select: "genesisMode", start: "genesisStart" },
  ]),
  mapping("saturn", "Saturn 6-Button Standard", [
    ["dpad", "saturnDpad"],
    ["leftStick", "saturnDpad"],
    { faceWest: "saturnA", faceSouth: "saturnB", faceEast: "saturnC" },
    { leftBumper: "saturnX", faceNorth: "saturnY", rightBumper: "saturnZ" },
    { leftTrigger: "saturnL", rightTrigger: "saturnR", start: "saturnStart" },
  ]),
  mapping("gg", "Game Gear Standard", [
    ...genericDirections,
    twoButtons,
    { start: "genericStart" },
  ]),
  mapping("sms", "Master System Standard", [
    ...genericDirections,
    twoButtons,
    { start: "genericStart" },
  ]),
  mapping("ps1", "PlayStation Standard", [
    ["dpad", "psDpad"],
    ["leftStick", "psDpad"],
    playStationFace,
    playStationShoulders,
    playStationStickClicks,
    playStationSystem,
  ]),
  mapping("ps2", "PlayStation 2 Standard", [
    ["dpad", "psDpad"],
    ["leftStick", "psAnalog"],
    ["rightStick", "psRightAnalog"],
    playStationFace,
    playStationShoulders,
    playStationStickClicks,
    playStationSystem,
  ]),
  mapping("psp", "PSP Standard", [
    ["dpad", "psDpad"],
    ["leftStick", "pspAnalog"],
    playStationFace,
    playStationShoulders,
    playStationSystem,
  ]),
  mapping("dreamcast", "Dreamcast Standard", [
    ["leftStick", "dreamcastAnalog"],
    ["dpad", "dreamcastDpad"],
    {
      faceSouth: "dreamcastA",
      faceEast: "dreamcastB",
      faceWest: "dreamcastX",
      faceNorth: "dreamcastY",
    },
    { leftTrigger: "dreamcastL", rightTrigger: "dreamcastR", start: "dreamcastStart" },
  ]),
  mapping("gamecube", "GameCube Standard", [
    ["leftStick", "gamecubeMainStick"],
    ["rightStick", "gamecubeCStick"],
    ["dpad", "gamecubeDpad"],
    {
      faceSouth: "gamecubeA",
      faceEast: "gamecubeB",
      faceWest: "gamecubeX",
      faceNorth: "gamecubeY",
    },
    {
      leftTrigger: "gamecubeL",
      rightTrigger: "gamecubeR",
      rightBumper: "gamecubeZ",
      start: "gamecubeStart",
    },
  ]),
  mapping(
    "wii",
    "Wii Remote Sideways",
    [
      ["dpad", "wiiDpad"],
      ["leftStick", "wiiDpad"],
      {
        faceSouth: "wiiRemoteOne",
        faceEast: "wiiRemoteTwo",
        faceWest: "wiiRemoteA",
        faceNorth: "wiiRemoteB",
      },
      { leftBumper: "wiiTiltLeft", rightBumper: "wiiTiltRight" },
      {
        select: "wiiMinus",
        start: "wiiPlus",
        rightTrigger: "wiiShake",
        rightStickClick: "wiiHome",
      },
    ],
    "wii-remote-sideways",
  ),
  mapping(
    "wii",
    "Wii Classic Controller",
    [
      ["leftStick", "wiiLeftStick"],
      ["rightStick", "wiiRightStick"],
      ["dpad", "wiiDpad"],
      { faceEast: "wiiA", faceSouth: "wiiB", faceNorth: "wiiX", faceWest: "wiiY" },
      { leftBumper: "wiiL", rightBumper: "wiiR", leftTrigger: "wiiZL", rightTrigger: "wiiZR" },
      { select: "wiiMinus", start: "wiiPlus", rightStickClick: "wiiHome" },
    ],
    "wii-classic-controller",
  ),
  mapping(
    "n64",
    "N64 Modern",
    [
      ["leftStick", "n64Stick"],
      ["dpad", "n64Dpad"],
      { faceSouth: "n64A", faceEast: "n64B" },
      ["rightStick", "n64C"],
      { leftBumper: "n64L", rightBumper: "n64R", rightTrigger: "n64Z", start: "n64Start" },
    ],
    "n64-modern",
  ),
];
// biome-ignore-end format: reads as a table

/** One row per console, in the order above. */
export const defaultSystemDefaultCoreInputMappings: readonly SystemMappingDefault[] =
  defaultCoreInputMappingProfiles
    .filter(
      ({ systemId }, index, profiles) =>
        profiles.findIndex((other) => other.systemId === systemId) === index,
    )
    .map(({ id, systemId }) => ({ mappingProfileId: id, systemId }));
