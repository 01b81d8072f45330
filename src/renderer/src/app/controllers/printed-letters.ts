import {
  type ControllerControlId,
  type ControllerDeviceId,
  type ControllerInputProfile,
  type DesktopControllerSettingsSnapshot,
  hasStandardLayout,
  listControllerPlaces,
  pairControllers,
  resolveControllerProfile,
  sourceKey,
  standardControllerInputProfile,
} from "@retrovane/shared/input";
import { createControllerControlLabel } from "../controller-settings/input-labels.ts";
import { isRightButtonA } from "./controller-descriptor.ts";

const controls = new Map<string, ControllerControlId>([
  ["A", "faceSouth"],
  ["B", "faceEast"],
  ["X", "faceWest"],
  ["Y", "faceNorth"],
]);
const swappedLetters: Record<string, string> = { A: "B", B: "A", X: "Y", Y: "X" };

/** Gives hints, which call the buttons as most pads do, the letters that are printed on this one. */
export function createLetterPrinter(
  padId: ControllerDeviceId,
  settings: DesktopControllerSettingsSnapshot,
): (hint: string) => string {
  const places = pairControllers([padId], listControllerPlaces(settings), (it) => it.controllerId);
  const profile = resolveControllerProfile(settings, places.get(padId)?.profileId, padId);
  const unmapped = resolveControllerProfile({ ...settings, controllerProfiles: [] }, null, padId);
  const isMapped = ["A", "B"].some(
    (letter) => findButton(profile, letter) !== findButton(unmapped, letter),
  );
  const isUnknown = unmapped.id === standardControllerInputProfile.id && !hasStandardLayout(padId);
  // Where its letters are only its user has told, who was asked for A as consoles have it: on the right.
  const isSwapped = (isMapped && isUnknown) || isRightButtonA(padId);
  const findLabel = (letter: string) => {
    const button = findButton(profile, letter);
    const place = unmapped.bindings.find(({ source }) => sourceKey(source) === button);
    return place ? createControllerControlLabel(place.controlId) : letter;
  };
  return (hint) =>
    hint.replace(/\b[ABXY]\b/g, (letter) => {
      const label = isMapped && !isUnknown ? findLabel(letter) : letter;
      return (isSwapped && swappedLetters[label]) || label;
    });
}

/** What does on the pad what the letter's button does on most. */
function findButton({ bindings }: ControllerInputProfile, letter: string): string | undefined {
  const binding = bindings.find(
    ({ controlId, source }) =>
      controlId === controls.get(letter) && source.kind === "gamepadButton",
  );
  return binding && sourceKey(binding.source);
}
