/*
 * Checks the pause menu's sentences, the room's figures, the toasts and the decisions of the pause
 * mirror, without drawing anything. The room tests lay small changes over one playing snapshot and
 * compare the resulting texts. The mirror tests are sequences instead: one mirror remembers what
 * earlier calls told it, so the order of the calls within a test is part of what is tested.
 */
import {
  type DesktopNetplayPhase,
  type DesktopNetplayStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
  type NetplayRoom,
  type NetplayTransferProgress,
} from "@retrovane/shared/netplay";
import { expect, test } from "vitest";
import { PauseMirror } from "./pause-mirror.ts";
import { describeRoomDetails, resolvePauseMenuStatusStrip } from "./room-status.ts";
import { resolvePersistentSyncToast, resolveStatusToast } from "./room-toasts.ts";

/**
 * Both fields matter, because a player counts as connected only when occupied and of status
 * "connected".
 */
const players = [0, 1].map((playerIndex) => ({ occupied: true, playerIndex, status: "connected" }));
const playing: DesktopNetplayStateSnapshot = {
  ...defaultDesktopNetplayStateSnapshot,
  localPlayerIndex: 0,
  phase: "playing",
  room: { maxPlayers: 2, pause: null, players, status: "playing" } as unknown as NetplayRoom,
};
/**
 * Gives a room paused by the given players. Without indexes there are no holders, so the texts
 * must fall back on the requester, index 1, and on the pause's own reason "backgrounded". With
 * holders, their reason "menu" wins, for which there is no special advice.
 */
const pauseFor = (...indexes: number[]) => {
  const holders = indexes.map((playerIndex) => ({ playerIndex, reason: "menu" }));
  const pause = { holders, reason: "backgrounded", requestedByPlayerIndex: 1, sequence: 4 };
  return { ...playing, room: { ...playing.room, pause } as unknown as NetplayRoom };
};

// The holders 1 and 0 come out sorted, so the local player 0 is named first. The error case still
// has a room; its phase alone must keep the strip away.
test.each([
  [playing, "You are Player 1 / Player 2 connected / Synced"],
  [pauseFor(1), "Player 2 paused. Please stand by."],
  [{ ...pauseFor(1), localPlayerIndex: 1 }, "You paused. Close the menu when ready."],
  [pauseFor(1, 0), "you and Player 2 paused. Close the menu when ready."],
  [pauseFor(), "Player 2 paused. They left the app or minimized it. Please stand by."],
  [{ ...playing, phase: "stalled" as const }, "Connection interrupted. Trying to reconnect."],
  [{ ...playing, phase: "error" as const }, undefined],
])("says in the pause menu how the room is doing", (snapshot, message) => {
  expect(resolvePauseMenuStatusStrip(snapshot)?.message).toBe(message);
});

// 49.6 is shown as 50 but lies below the threshold of 50 for "active", so the tone must stay
// "neutral".
test("the frame rate's colour follows what was measured, not what is shown", () => {
  const voice = { connectionStatus: "connected", muted: true, roomAvailable: true } as const;
  const values = describeRoomDetails(playing, voice, 49.6)?.map(({ tone, value }) => [tone, value]);
  expect(values).toEqual([
    ["active", "2/2"],
    ["paused", "Muted"],
    ["active", "Synced"],
    ["neutral", "50"],
  ]);
});

test("tells of each step and each end once, in the players' words", () => {
  const change = (
    before: Partial<DesktopNetplayStateSnapshot>,
    now: Partial<DesktopNetplayStateSnapshot>,
    isInLobby = false,
  ) => resolveStatusToast({ ...playing, ...before }, { ...playing, ...now }, isInLobby)?.title;
  const left = { errorMessage: "Player 2 left netplay.", phase: "error" } as const;
  expect(change({ phase: "ready" }, {})).toBe("Multiplayer started");
  // Going on after a pause isn't a start, so nothing is announced.
  expect(change({ phase: "paused" }, {})).toBeUndefined();
  expect(change({}, left)).toBe("Player 2 left multiplayer.");
  expect(change({}, left, true)).toBe("Player 2 left the game.");
  // The same error in a later snapshot is old news, while another message during the error phase,
  // as in the next check, is told anew.
  expect(change(left, left)).toBeUndefined();
  expect(change(left, { ...left, errorMessage: "Netplay failed." })).toBe("Multiplayer ended");
  expect(change({ phase: "idle" }, left)).toBeUndefined();
  // A failure during the setup stays on screen; one out of the running game does not.
  const isKept = (phase: DesktopNetplayStateSnapshot["phase"]) =>
    resolveStatusToast({ ...playing, phase }, { ...playing, ...left }, false)?.persistent;
  expect([isKept("checkingCompatibility"), isKept("playing")]).toEqual([true, false]);
});

test("shows how much of the shared state has arrived", () => {
  const stateTransferProgress = {
    bytesComplete: 1536,
    bytesTotal: 1024 ** 2,
    percentComplete: 0.5,
    phase: "downloading",
    purpose: "state-snapshot",
  } as NetplayTransferProgress;
  // The room's status is enough to show the toast, even while the snapshot's phase still says
  // "playing".
  const room = { ...playing.room, status: "syncingState" } as NetplayRoom;
  const toast = resolvePersistentSyncToast({ ...playing, room, stateTransferProgress });
  expect(toast?.message).toBe("Receiving shared state 50% (2 KB / 1.0 MB).");
  expect(resolvePersistentSyncToast(playing)).toBeUndefined();
});

/**
 * The mirror is shared by all calls of one test, while the room is built afresh for each call,
 * with the changes laid over it last.
 */
function createMirror() {
  const mirror = new PauseMirror();
  const menu = { open: false, ownsPause: false };
  const room = { isGameplayActive: true, menu, phase: "playing", sessionEpoch: 1 } as const;
  return {
    follow: (
      pauseSequence: number | undefined,
      open: boolean,
      changes: { phase?: DesktopNetplayPhase; sessionEpoch?: number } = {},
    ) => mirror.follow({ ...room, menu: { ...menu, open }, pauseSequence, ...changes }),
    mirror,
  };
}

test("the menu opens and closes with the other's pause, but not against the player", () => {
  const { follow, mirror } = createMirror();
  expect([follow(1, false), follow(1, true), follow(undefined, true)]).toEqual([
    "open",
    undefined,
    "close",
  ]);
  expect(follow(2, false)).toBe("open");
  // The player closes the menu over pause 2. Seeing 2 again must not reopen it, the end of the
  // pause clears the memory, and pause 3 opens the menu as usual.
  mirror.noteResume(2);
  expect([follow(2, false), follow(undefined, false), follow(3, false)]).toEqual([
    undefined,
    undefined,
    "open",
  ]);
  follow(undefined, false);
  mirror.noteResume(undefined); // before the relay has told of the pause
  // With no number known at the resume, the next pause to appear, 4, is the one held back; 5 is a
  // new one.
  expect([follow(4, false), follow(undefined, false), follow(5, false)]).toEqual([
    undefined,
    undefined,
    "open",
  ]);
  follow(undefined, false);
  mirror.noteResume(undefined); // the request was lost with the line
  follow(undefined, false, { phase: "recovering" });
  // The new session drops the pending suppression, which would otherwise have swallowed this
  // pause.
  expect(follow(1, false, { sessionEpoch: 2 })).toBe("open");
});

test("who has paused keeps the menu, and the room is asked again after each interruption", () => {
  const { follow, mirror } = createMirror();
  follow(undefined, true);
  mirror.notePause();
  // The mirror already counts the pause as asked for, so a mere change of phase within the session
  // asks for nothing.
  expect(follow(undefined, true, { phase: "stalled" })).toBeUndefined();
  expect(follow(undefined, true)).toBeUndefined();
  follow(1, true, { phase: "paused" });
  expect(follow(undefined, true, { phase: "syncingState", sessionEpoch: 2 })).toBeUndefined();
  // Session 2 has forgotten the request, but it is repeated only once the room is in play again,
  // not during the syncing before.
  expect(follow(undefined, true, { sessionEpoch: 2 })).toBe("askForPause");
  mirror.notePause();
  expect(follow(undefined, true, { sessionEpoch: 2 })).toBeUndefined();
  follow(undefined, true, { phase: "recovering", sessionEpoch: 2 });
  follow(undefined, false, { phase: "recovering", sessionEpoch: 2 }); // closed by the player
  // Closing the menu gave up the player's own pause, so session 3 isn't asked for one.
  expect(follow(undefined, false, { sessionEpoch: 3 })).toBeUndefined();
});

test("a menu that was opened before the game closes when it starts", () => {
  const { follow } = createMirror();
  // This call records that the room isn't in play yet; the next one then counts as the start.
  follow(undefined, true, { phase: "waitingForGuest" });
  expect(follow(undefined, true)).toBe("close");
});
