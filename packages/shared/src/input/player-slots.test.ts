/*
 * Checks who gets which controller when one is assigned, made a second input or newly plugged in.
 * Slots are written as short pairs, run through the functions under test, and turned back into
 * short strings for comparison. Each controller starts with a profile named after itself, so the
 * strings also show whether a profile travelled with its controller.
 */
import { expect, test } from "vitest";
import { completeSettings } from "./controller-settings.fixture.ts";
import type { ControllerPlayerAssignment } from "./controller-settings.ts";
import { rememberControllers } from "./known-controllers.ts";
import { assignBackupToPlayerSlot, assignControllerToPlayerSlot } from "./player-slots.ts";

/**
 * A slot's position in the list is its player index.
 */
type Slot = [primary: string | null, backup?: string | null];

/**
 * "A" gets the profile "A's"; an "auto" in a result therefore means that the controller had no
 * place before.
 */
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

// Four strings are expected even for one slot, because assigning fills up the list to one slot for
// each player. Ids such as "0:A" and "1:A" are two equal pads, while "A" is the form without a
// slot number and matches "2:A".
test.each<[string, Slot[], string | null, number, string[]]>([
  ["fills an empty slot", [], "0:A", 1, ["", "0:A(auto)", "", ""]],
  ["trades places", [["A"], ["B"]], "B", 0, ["B(B's)", "A(A's)", "", ""]],
  ["stays, chosen anew", [["A"]], "A", 0, ["A(A's)", "", "", ""]],
  ["meets its old id without a slot", [["A"]], "2:A", 1, ["", "2:A(A's)", "", ""]],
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
    ["B(B's)", "A(A's)+keyboard(keyboard's)", "", ""],
  ],
  ["displaces a pad from nowhere", [["A"]], "B", 0, ["B(auto)", "", "", ""]],
  [
    "displaces no pad into a filled slot",
    [["A"], ["C", "B"]],
    "B",
    0,
    ["B(B's)", "C(C's)", "", ""],
  ],
  ["goes nowhere in particular", [["A"], ["B"]], "A", 7, ["", "B(B's)", "", ""]],
  ["is taken away", [["A", "B"]], null, 0, ["+B(B's)", "", "", ""]],
  [
    "is the keyboard",
    [["A"], ["B", "keyboard"]],
    "keyboard",
    0,
    ["keyboard(keyboard's)+A(A's)", "B(B's)", "", ""],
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
  // Player 1's second input C has to give way to the keyboard and then appears nowhere. Player 0
  // loses the keyboard but keeps A as the second input, which does not move up.
  const settings = settingsOf([
    ["keyboard", "A"],
    ["B", "C"],
  ]);
  const withKeyboard = assignBackupToPlayerSlot(settings, "keyboard", 1);
  expect(inShort(withKeyboard.playerAssignments)).toEqual([
    "+A(A's)",
    "B(B's)+keyboard(keyboard's)",
    "",
    "",
  ]);
  // The index null matches no slot, so the keyboard is taken out and put in nowhere.
  const without = assignBackupToPlayerSlot(withKeyboard, "keyboard", null);
  expect(inShort(without.playerAssignments)).toEqual(["+A(A's)", "B(B's)", "", ""]);
});

test("a new pad takes the first player without one, and a known pad without a place stays out", () => {
  const pad = (id: string) => ({ id, label: id, transport: "usb" }) as const;
  // Player 0 has only a keyboard and player 1 a pad as second input, so player 1 counts as having
  // a pad and player 0 does not.
  const settings = {
    ...settingsOf([["keyboard"], [null, "0:Friend's"]]),
    knownControllers: [pad("0:Friend's"), pad("1:Unused"), pad("2:Away")],
  };
  // Two pads come back under other slot numbers, 0:Unused and 3:Friend's, and two are new. 1:New
  // takes player 0 and pushes the keyboard down; 2:New passes over player 1 and takes player 2.
  const connected = [pad("0:Unused"), pad("3:Friend's"), pad("1:New"), pad("2:New")];
  const remembered = rememberControllers(settings, connected);
  expect(inShort(remembered.playerAssignments)).toEqual([
    "1:New(auto)+keyboard(keyboard's)",
    "+3:Friend's(0:Friend's's)",
    "2:New(auto)",
    "",
  ]);
  // 2:Away is not connected but stays known, after the connected ones.
  expect(remembered.knownControllers.map(({ id }) => id)).toEqual([
    ...connected.map(({ id }) => id),
    "2:Away",
  ]);
  // Remembering the same pads again must change nothing, or each repeat could shift the players.
  expect(rememberControllers(remembered, connected)).toEqual(remembered);
});

test("a new pad stays with the player who holds it in the running game", () => {
  const pad = (id: string, playerIndex: number) =>
    ({ id, label: id, playerIndex, transport: "usb" }) as const;
  // The pads arrive in the opposite order of their players, so going by arrival alone would swap
  // them.
  const { knownControllers, playerAssignments } = rememberControllers(settingsOf([]), [
    pad("0:Second", 1),
    pad("1:First", 0),
  ]);
  expect(inShort(playerAssignments)).toEqual(["1:First(auto)", "0:Second(auto)", "", ""]);
  // The holder belongs to the running game and must not get into the stored list.
  expect(knownControllers[0]).not.toHaveProperty("playerIndex");
});
