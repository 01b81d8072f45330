/*
 * Checks how a database entry's mappings turn into bindings. The lists are compared whole and in
 * order, so moving a row in the profile's tables, or a step that adds bindings, changes the
 * expected results.
 */
import { expect, test } from "vitest";
import type { ControllerAliasEntry } from "./controller-alias-catalog.ts";
import { createControllerInputProfileFromAliasEntry } from "./controller-alias-profile.ts";
import { axisSource, buttonSource, chordSource, hatButtons } from "./input-binding-source.ts";

/**
 * The cast is enough because the profile is made from these three members alone.
 */
function bindingsOf(mappings: Record<string, string>) {
  const entry = { guid: "ab", mappings, name: "Pad" } as unknown as ControllerAliasEntry;
  const { bindings } = createControllerInputProfileFromAliasEntry(entry);
  return bindings.map(({ controlId, source }) => [controlId, source]);
}

/**
 * Button 16 opens the menu on a pad with no mappings at all, so it ends up in each list here.
 */
const menuButton = ["menu", buttonSource(16)];

// The tilde in "a1~" flips the axis, so up is its positive side. Names outside the tables, such as
// platform and touchpad, bind nothing. The chord comes last because it is made from the finished
// Select and Start.
test("a pad's own numbers become its profile", () => {
  expect(
    // biome-ignore format: reads as a table
    bindingsOf({
      a: "b1", b: "b0", back: "b10", guide: "b2", start: "b11",
      dpup: "h0.1", dpright: "h0.2", dpdown: "h0.4", dpleft: "h0.8",
      lefttrigger: "a5", leftx: "a0", lefty: "a1~",
      platform: "Linux", touchpad: "b9",
    }),
  ).toEqual([
    ["faceSouth", buttonSource(1)],
    ["faceEast", buttonSource(0)],
    ["select", buttonSource(10)],
    ["menu", buttonSource(2)],
    ["leftTrigger", axisSource(5, 1)],
    ["start", buttonSource(11)],
    ["dpadDown", buttonSource(hatButtons.down)],
    ["dpadLeft", buttonSource(hatButtons.left)],
    ["dpadRight", buttonSource(hatButtons.right)],
    ["dpadUp", buttonSource(hatButtons.up)],
    ["leftStickLeft", axisSource(0, -1)],
    ["leftStickRight", axisSource(0, 1)],
    ["leftStickUp", axisSource(1, 1)],
    ["leftStickDown", axisSource(1, -1)],
    menuButton,
    ["menu", chordSource(10, 11)],
  ]);
});

// Where the guide shares button 12 with the d-pad, the d-pad keeps it. A whole "leftx" hides
// "-leftx" even though its button can't be used.
test.each([
  ["nothing", {}, [menuButton]],
  ["a guide button already in the standard place", { guide: "b16" }, [menuButton]],
  [
    "a guide button that is also a d-pad direction",
    { dpup: "b12", guide: "b12" },
    [["dpadUp", buttonSource(12)], menuButton],
  ],
  [
    "half axes, one of them a button",
    { "+righty": "+a3", "-righty": "b5" },
    [["rightStickUp", buttonSource(5)], ["rightStickDown", axisSource(3, 1)], menuButton],
  ],
  ["a button for a whole stick axis", { "-leftx": "a0", leftx: "b3" }, [menuButton]],
  ["a diagonal and a second hat", { dpleft: "h1.8", dpup: "h0.3" }, [menuButton]],
  [
    "select on an axis, which no chord can hold",
    { back: "a2", start: "b1" },
    [["select", axisSource(2, 1)], ["start", buttonSource(1)], menuButton],
  ],
])("a pad with %s", (_, mappings, expected) => {
  expect(bindingsOf(mappings)).toEqual(expected);
});
