/*
 * Checks how one hint is reworded for pads with different ids and mappings. A row gives the pad's
 * id, the button indexes captured for some controls and the text expected. From these the test
 * builds a single profile, assigns it to the first player together with the pad, and hands the
 * settings to the printer.
 */
import { buttonSource, type ControllerControlId } from "@retrovane/shared/input";
import { expect, test } from "vitest";
import {
  captureProfileMapping,
  createControllerProfile,
} from "../controller-settings/button-profiles.ts";
import { createFallbackControllerSettingsSnapshot } from "./controller-input-profile.ts";
import { createLetterPrinter } from "./printed-letters.ts";

const xbox = "0:Xbox Wireless Controller (STANDARD GAMEPAD Vendor: 045e Product: 0b13)";
const nintendo = "0:Pro Controller (STANDARD GAMEPAD Vendor: 057e Product: 2009)";
const famicom = "0:usb gamepad (STANDARD GAMEPAD Vendor: 081f Product: e401)";
const unknown = "0:Odd Stick (Vendor: 1234 Product: abcd)";
/**
 * In the standard layout 0 is the lower button, 1 the right, 2 the left and 3 the upper one, so
 * here south and east trade places, and so do north and west.
 */
const asPrinted = { faceEast: 0, faceSouth: 1, faceNorth: 2, faceWest: 3 };

/** `buttons` are those that the user pressed when "Map Buttons" asked for A, B, X and Y. */
test.each<[string, string, Partial<Record<ControllerControlId, number>>, string]>([
  ["a pad", xbox, {}, "A selects, B goes back"],
  ["one with A on the right", nintendo, {}, "B selects, A goes back"],
  ["one in the style of a Famicom's", famicom, {}, "B selects, A goes back"],
  ["an unknown one", unknown, {}, "A selects, B goes back"],
  ["a pad mapped as printed", xbox, asPrinted, "B selects, A goes back"],
  [
    "one mapped to the buttons above and left",
    xbox,
    { faceEast: 0, faceSouth: 2 },
    "X selects, A goes back",
  ],
  ["one that confirms with a bumper", xbox, { faceSouth: 4 }, "LB selects, B goes back"],
  [
    "one with A on the right, mapped as printed",
    nintendo,
    { faceEast: 1, faceSouth: 0 },
    "B selects, A goes back",
  ],
  [
    "an unknown one mapped as printed",
    unknown,
    { faceEast: 2, faceSouth: 1 },
    "B selects, A goes back",
  ],
  ["an unknown one of which only Menu was mapped", unknown, { menu: 10 }, "A selects, B goes back"],
])("hints for %s", (_, padId, buttons, expected) => {
  const settings = createFallbackControllerSettingsSnapshot();
  // Each capture builds on the profile that the last one returned. A row with no buttons keeps the
  // profile as it was created.
  const profile = Object.entries(buttons).reduce(
    (mapped, [controlId, index]) =>
      captureProfileMapping(mapped, controlId as ControllerControlId, buttonSource(index)),
    createControllerProfile("Mine"),
  );
  settings.controllerProfiles = [profile];
  settings.playerAssignments = [
    { playerIndex: 0, primaryControllerId: padId, primaryProfileId: profile.id },
  ];
  // With `{ faceEast: 0, faceSouth: 2 }` on the first pad, confirming sits on the left button,
  // labelled X, and going back on the lower one, labelled A.
  expect(createLetterPrinter(padId, settings)("A selects, B goes back")).toBe(expected);
});
