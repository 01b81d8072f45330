/*
 * Holds the ids for pad controls, emulator buttons, menu actions and players as constant tuples,
 * from which the union types are derived, so that an id is added in one place.
 */
import { isMemberOf } from "../is-member-of.ts";

/** The controls of a physical pad, named by position. */
export const controllerControlIds = [
  "dpadUp",
  "dpadDown",
  "dpadLeft",
  "dpadRight",
  "faceSouth",
  "faceEast",
  "faceWest",
  "faceNorth",
  "leftBumper",
  "rightBumper",
  "leftTrigger",
  "rightTrigger",
  "leftStickClick",
  "rightStickClick",
  "leftStickUp",
  "leftStickDown",
  "leftStickLeft",
  "leftStickRight",
  "rightStickUp",
  "rightStickDown",
  "rightStickLeft",
  "rightStickRight",
  "select",
  "start",
  "menu",
] as const;
export type ControllerControlId = (typeof controllerControlIds)[number];

/** The buttons that the runner knows, in the order of an input sample. */
export const emulatorButtonIds = [
  "up",
  "down",
  "left",
  "right",
  "a",
  "b",
  "cUp",
  "cDown",
  "cLeft",
  "cRight",
  "x",
  "y",
  "l",
  "l2",
  "l3",
  "r",
  "r2",
  "r3",
  "z",
  "select",
  "start",
  "menu",
] as const;
export type EmulatorButtonId = (typeof emulatorButtonIds)[number];

export const menuActionIds = [
  "up",
  "down",
  "left",
  "right",
  "confirm",
  "back",
  "secondary",
  "toggleMenu",
] as const;
export type MenuActionId = (typeof menuActionIds)[number];

/**
 * Counted from zero. resolvePlayerInputs walks this list to give out devices, so its length has to
 * agree with the maxControllers of 4 in composeRuntimeInputMappingProfile.
 */
export const controllerPlayerIndexes = [0, 1, 2, 3] as const;

export const isControllerControlId = isMemberOf(controllerControlIds);
