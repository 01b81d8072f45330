/*
 * Checks which of a core's declared values is chosen for a key and a graphics profile.
 */
import { expect, test } from "vitest";
import { chooseOptionValue } from "./core-options.ts";

// "ultra" is step 3, but with two sizes it stops at the last, index 1.
test.each([
  ["other_setting", "Label; disabled|enabled", "ultra", "disabled"],
  ["a_internal_resolution", "Size; 1x(native)|2x|4x|8x|16x", "native", "1x(native)"],
  ["a_internal_resolution", "Size; 1x(native)|2x|4x|8x|16x", "sharp", "4x"],
  ["a_internal_resolution", "Size; 256x192|512x384", "ultra", "512x384"],
  ["desmume_pointer_type", "Pointer Type; mouse|touch", "native", "touch"],
] as const)("%s (%s) at %s is %s", (key, declaration, profile, value) => {
  expect(chooseOptionValue(key, declaration, profile)).toBe(value);
});
