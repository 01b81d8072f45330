/*
 * Checks how the room state machine takes in relay messages: which count as current, what they do
 * to the frame clock, and when a runtime reset, pause or resync is in force. Fixed cases cover the
 * order of epochs, the clock and the path from repair to restart. A seeded random run then sends
 * contradictory messages and checks rules that must hold after every step.
 */
import type { NetplayRoom, NetplayRoomPause } from "@retrovane/shared/netplay";
import { expect, test } from "vitest";
import type { NetplayServerMessage } from "./room-messages.ts";
import { RoomStateMachine } from "./room-state-machine.ts";
import { Random } from "./testing/random.ts";
import { createRoom } from "./testing/records.ts";

const pause: NetplayRoomPause = {
  holders: [],
  pauseAtFrame: 90,
  pausedAtFrame: null,
  reason: "menu",
  requestedByPlayerIndex: 1,
  sequence: 1,
  state: "pausing",
};

/**
 * Carries the three ordering numbers and no room, so a test can move the epochs without replacing
 * the room.
 */
function ack(roomEpoch: number, sessionEpoch: number, eventSeq: number): NetplayServerMessage {
  return { eventSeq, roomEpoch, sessionEpoch, type: "heartbeatAck" };
}

/**
 * The message's epochs are taken from the room, so the two agree whatever `changes` holds. The
 * local player sits at index 1.
 */
function join(changes: Partial<NetplayRoom> = {}): RoomStateMachine {
  const machine = new RoomStateMachine();
  const room = createRoom(changes);
  const { roomEpoch, sessionEpoch } = room;
  machine.apply({
    inputSocketToken: "input",
    resumeToken: "resume",
    room,
    roomEpoch,
    sessionEpoch,
    type: "roomJoined",
    voice: null,
    yourPlayerIndex: 1,
  });
  return machine;
}

// The numbers compare from left to right: room epoch, then session epoch, then event. So (5, 3, 1)
// counts although event 1 is below 40, while (4, 2, 99) doesn't. An equal triple, (5, 2, 40),
// still counts.
test.each([
  [4, 2, 99, false],
  [5, 1, 99, false],
  [5, 2, 39, false],
  [5, 2, 40, true],
  [5, 3, 1, true],
  [6, 2, 1, true],
])(
  "with room 5, session 2 and event 40 held, (%i, %i, %i) counts: %s",
  (room, session, event, counts) => {
    const machine = join({ eventSeq: 40, roomEpoch: 5, sessionEpoch: 2 });
    const before = machine.state;
    const after = machine.apply(ack(room, session, event));
    // A refused message must return the very same state object, so identity alone tells whether
    // anything changed.
    expect(after === before).toBe(!counts);
    expect(after.latestEventSeq).toBe(counts ? event : 40);
    expect(machine.reconnectTokens.current()?.roomEpoch).toBe(counts ? room : 5);
    machine.reset();
    // Room epoch 3 would be refused while 5 is held; after the reset nothing is held to compare
    // with, so it is taken.
    expect(machine.apply(ack(3, 2, 0))).toMatchObject({ roomEpoch: 3, sessionEpoch: 2 });
  },
);

test("moves the frame clock only for exactly the session that is played", () => {
  const machine = join({ roomEpoch: 5, sessionEpoch: 2 });
  const frameOf = (sessionEpoch: number) =>
    ({
      frame: { canonicalFrame: 70, frame: 70, roomEpoch: 5, sessionEpoch },
      type: "serverFrame",
    }) as const;
  // Session 3 is ahead of the held 2, and its frame is still ignored: being newer isn't enough for
  // the clock.
  machine.apply(frameOf(3));
  expect(machine.frameClock.snapshot().serverFrame).toBe(0);
  machine.apply(frameOf(2));
  expect(machine.frameClock.snapshot().serverFrame).toBe(70);
  // A newer session without a room leaves the clock at 70 but already calls for a runtime reset.
  machine.apply(ack(5, 3, 1));
  expect(machine.frameClock.snapshot().serverFrame).toBe(70);
  expect(machine.state.runtimeResetRequired).toBe(true);
  // Acknowledged here so that the flag seen at the end has to come from session 4.
  machine.acknowledgeRuntimeReset();
  const room = createRoom({ roomEpoch: 5, sessionEpoch: 4 });
  // This message brings a room, so the clock follows it, even back from 70 to 0.
  machine.apply({ room, type: "roomStateChanged" });
  expect(machine.frameClock.snapshot().serverFrame).toBe(0);
  expect(machine.state.runtimeResetRequired).toBe(true);
});

test("a repair comes before a pause, and ends with the next start", () => {
  const machine = join();
  machine.apply({ pause, room: createRoom(), type: "sessionPauseScheduled" });
  expect(machine.effectivePauseReason()).toBe("user");
  const room = createRoom({ sessionEpoch: 2 });
  const epochs = { eventSeq: 2, roomEpoch: 1, sessionEpoch: 2 };
  machine.apply({ mismatch: { repairFrame: 600 }, room, type: "stateHashMismatch", ...epochs });
  // Scheduled again while the repair is under way, so that both reasons hold at once and their
  // precedence shows.
  machine.apply({ pause, room, type: "sessionPauseScheduled" });
  expect(machine.effectivePauseReason()).toBe("stateResync");
  expect(machine.state.resync).toMatchObject({ mustLoadSnapshot: true, role: "guest" });
  expect(machine.apply({ code: "x", message: "Broken", type: "error" }).lastError).toEqual({
    code: "x",
    kind: "relayError",
    message: "Broken",
  });
  // The start has to end three things together: the repair, the pause beneath it and the last
  // relay error.
  machine.apply({ room, startFrame: 600, type: "startSession" });
  expect(machine.state).toMatchObject({ lastError: null, resync: null });
  expect(machine.effectivePauseReason()).toBeNull();
});

/** Whatever a confused relay may say, with numbers that often collide. */
function createMessage(random: Random): NetplayServerMessage {
  // Kept small so that older, equal and newer epochs all turn up often. The room below gets the
  // same numbers as the message around it.
  const epochs = { roomEpoch: random.below(3), sessionEpoch: random.below(3) };
  const event = { ...epochs, eventSeq: random.below(5) };
  const releasedFrame = random.below(99);
  const frameClock = { canonicalFrame: releasedFrame, nextReleaseFrame: 0, releasedFrame };
  const room = createRoom({ ...event, frameClock });
  return random.pick<NetplayServerMessage>([
    ack(epochs.roomEpoch, epochs.sessionEpoch, event.eventSeq),
    { room, type: "roomStateChanged" },
    { room, type: "recoveryResyncRequired", ...event },
    { mismatch: {}, room, type: "stateHashMismatch", ...event },
    { room, startFrame: 0, type: "startSession" },
    { pause, room, type: "sessionPauseScheduled" },
    { resumeAtFrame: 1, room, sequence: random.below(2), type: "sessionResumeScheduled" },
    { playerIndex: 0, room, type: "playerExited", ...epochs },
    { frame: { canonicalFrame: 1, frame: releasedFrame, ...epochs }, type: "serverFrame" },
    { input: { frame: releasedFrame, payload: [], playerIndex: 0 }, type: "inputFrame", ...epochs },
    { code: "", message: "", type: "error" },
  ]);
}

test("keeps its word in any order of messages", () => {
  // Runs 2,000 seeds of 40 messages, 80,000 in all. The seed fixes the sequence, so a failure can
  // be replayed.
  for (let seed = 0; seed < 2_000; seed++) {
    const random = new Random(seed);
    const machine = join();
    for (let step = 0; step < 40; step++) {
      const message = createMessage(random);
      // Asked before `apply`, which may move the epochs that the answer depends on.
      const isCurrent = machine.isMessageCurrent(message);
      const before = { clock: machine.frameClock.snapshot(), state: machine.state };
      // Properties are evaluated in the order written, so `state` must stay first: the clock has
      // to be read after the message is applied.
      const { clock, state } = {
        state: machine.apply(message),
        clock: machine.frameClock.snapshot(),
      };
      const story = `seed ${seed}, step ${step}, ${JSON.stringify(message)}`;
      if (!isCurrent) {
        expect(state, story).toBe(before.state);
        expect(clock, story).toEqual(before.clock);
      }
      // The room is taken over whole, as the same object, and not merged with the old one.
      if ("room" in message && isCurrent) expect(state.room, story).toBe(message.room);
      // Without a room in the message the clock may stand still or advance, but not go back.
      if (!("room" in message)) {
        expect(clock.serverFrame, story).toBeGreaterThanOrEqual(before.clock.serverFrame);
      }
      if (message.type === "startSession") {
        expect([machine.pause.current(), machine.resync.current()], story).toEqual([null, null]);
      }
      // Leaving session 0 is exempt, since 0 means that no session was known and so nothing needs
      // a reset.
      if (state.sessionEpoch > before.state.sessionEpoch && before.state.sessionEpoch > 0) {
        expect(state.runtimeResetRequired, story).toBe(true);
      }
    }
  }
});
