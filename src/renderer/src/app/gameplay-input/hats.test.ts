/*
 * Runs readConnectedPads against a stubbed navigator and checks that a hat reported as axes comes
 * out as pressed d-pad buttons. The platform and the pad's id decide which axes count as the hat,
 * so the table varies both along with the axis values. The second test feeds the same readings to
 * NewInputs, as a capture of new inputs would.
 */
import { hatButtons } from "@retrovane/shared/input";
import { afterEach, expect, test, vi } from "vitest";
import { NewInputs } from "../controller-settings/capture/new-inputs.ts";
import { readConnectedPads } from "./gamepads.ts";

afterEach(() => vi.unstubAllGlobals());

const { down, left, right, up } = hatButtons;
const known = "8BitDo SN30 Pro (Vendor: 2dc8 Product: 6001)";
const unknown = "Pad (Vendor: 1234 Product: 5678)";

function readPads(platform: string, id: string, axes: number[]) {
  const pad = { axes, buttons: [], connected: true, id, index: 0 };
  vi.stubGlobal("navigator", { getGamepads: () => [pad], platform, userAgent: "" });
  return readConnectedPads();
}

/**
 * Ten entries, because off Linux the hat is read from index 9 and a shorter list counts as having
 * none.
 */
const windowsAxes = (direction: number) => [0, 0, 0, 0, 0, 0, 0, 0, 0, direction];

test.each<[string, string, number[], number[]]>([
  ["Linux x86_64", known, [0, 0, 0, 0, -1, -1, 0, 0], []],
  ["Linux x86_64", known, [0, 0, 0, 0, -1, -1, -1, 0], [left]],
  ["Linux x86_64", known, [0, 0, 0, 0, -1, -1, 1, 1], [down, right]],
  ["Linux x86_64", known, [0, -1], [up]],
  ["Linux x86_64", unknown, [0, 0, -1, -1], []],
  [
    "Linux x86_64",
    "Pro Controller (STANDARD GAMEPAD Vendor: 057e Product: 2009)",
    [0, 0, 1, 1],
    [],
  ],
  ...["Win32", "MacIntel"].flatMap((platform): [string, string, number[], number[]][] =>
    [[up], [up, right], [right], [down, right], [down], [down, left], [left], [up, left], []].map(
      (buttons, step) => [
        platform,
        unknown,
        windowsAxes(Math.fround(-1 + (step * 2) / 7)),
        buttons,
      ],
    ),
  ),
  ["Win32", unknown, windowsAxes(3.29), []],
  ["Win32", unknown, windowsAxes(0), []],
  ["Win32", unknown, [0, 0], []],
])("on %s the hat of %s at %j presses %j", (platform, id, axes, expected) => {
  const [pad] = readPads(platform, id, axes);
  const pressed = (pad?.buttons ?? []).flatMap((isPressed, index) => (isPressed ? [index] : []));
  // The pressed indexes come out ascending, so the expected ones are sorted to match.
  expect(pressed).toEqual(expected.toSorted());
});

test("a hat is captured as a button alone, and rests as sticks do", () => {
  const read = (direction: number) => readPads("Win32", known, windowsAxes(direction));
  expect(read(9 / 7)[0]?.axes).toEqual(windowsAxes(0));
  const newInputs = new NewInputs(read(9 / 7));
  // In order these are up with left, up, rest and left. Up is still held in the second reading, so
  // it is no new input; left counts again after the rest.
  const sources = [1, -1, 9 / 7, 5 / 7].map((direction) => newInputs.read(read(direction)));
  expect(sources.map((it) => it?.source)).toEqual([
    { buttonIndex: up, kind: "gamepadButton" },
    undefined,
    undefined,
    { buttonIndex: left, kind: "gamepadButton" },
  ]);
});
