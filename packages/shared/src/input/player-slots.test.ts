import { expect, test } from "vitest";
import { completeSettings } from "./controller-settings.fixture.ts";
import type { ControllerPlayerAssignment } from "./controller-settings.ts";
import { assignControllerToPlayerSlot, assignKeyboardBackupToPlayerSlot } from "./player-slots.ts";

type Slot = [primary: string | null, backup?: string | null];

const settingsOf = (slots: Slot[]) => ({
  ...completeSettings(),
  playerAssignments: slots.map(([primary, backup = null], playerIndex) => ({
    backupControllerId: backup,
    backupProfileId: backup && `${backup}'s`,
    playerIndex,
    primaryControllerId: primary,
    primaryProfileId: primary && `${primary}'s`,
  })),
});

/** "A(auto)+keyboard(keyboard's)" for a slot with two inputs. */
const inShort = (slots: ControllerPlayerAssignment[]) =>
  slots.map((slot) =>
    [
      slot.primaryControllerId && `${slot.primaryControllerId}(${slot.primaryProfileId})`,
      slot.backupControllerId && `+${slot.backupControllerId}(${slot.backupProfileId})`,
    ].join(""),
  );

test.each<[string, Slot[], string | null, number, string[]]>([
  ["fills an empty slot", [], "0:A", 1, ["", "0:A(auto)", "", ""]],
  ["trades places", [["A"], ["B"]], "B", 0, ["B(auto)", "A(A's)", "", ""]],
  ["stays, chosen anew", [["A"]], "A", 0, ["A(auto)", "", "", ""]],
  ["meets its old id without a slot", [["A"]], "2:A", 1, ["", "2:A(auto)", "", ""]],
  ["leaves its twin alone", [["0:A"]], "1:A", 1, ["0:A(0:A's)", "1:A(auto)", "", ""]],
  [
    "moves the keyboard down",
    [["keyboard", "B"]],
    "A",
    0,
    ["A(auto)+keyboard(keyboard's)", "", "", ""],
  ],
  [
    "trades places beside the keyboard, which stays with its player",
    [["A"], ["keyboard", "B"]],
    "B",
    0,
    ["B(auto)", "A(A's)+keyboard(keyboard's)", "", ""],
  ],
  ["displaces a pad from nowhere", [["A"]], "B", 0, ["B(auto)", "", "", ""]],
  [
    "displaces no pad into a filled slot",
    [["A"], ["C", "B"]],
    "B",
    0,
    ["B(auto)", "C(C's)", "", ""],
  ],
  ["goes nowhere in particular", [["A"], ["B"]], "A", 7, ["", "B(B's)", "", ""]],
  ["is taken away", [["A", "B"]], null, 0, ["+B(B's)", "", "", ""]],
  [
    "is the keyboard",
    [["A"], ["B", "keyboard"]],
    "keyboard",
    0,
    ["keyboard(keyboard)", "B(B's)", "", ""],
  ],
])("a controller %s", (_, slots, controllerId, playerIndex, expected) => {
  const { playerAssignments } = assignControllerToPlayerSlot(
    settingsOf(slots),
    controllerId,
    playerIndex,
  );
  expect(inShort(playerAssignments)).toEqual(expected);
});

test("the keyboard is one player's second input, or nobody's", () => {
  const settings = settingsOf([
    ["keyboard", "A"],
    ["B", "C"],
  ]);
  const withKeyboard = assignKeyboardBackupToPlayerSlot(settings, 1);
  expect(inShort(withKeyboard.playerAssignments)).toEqual([
    "+A(A's)",
    "B(B's)+keyboard(keyboard)",
    "",
    "",
  ]);
  const without = assignKeyboardBackupToPlayerSlot(withKeyboard, null);
  expect(inShort(without.playerAssignments)).toEqual(["+A(A's)", "B(B's)", "", ""]);
});
