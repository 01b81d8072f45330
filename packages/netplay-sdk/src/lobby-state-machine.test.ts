/*
 * Feeds relay messages to the lobby state machine and looks at the state that comes back. Two
 * tests follow a written story, one through the life of a lobby and one through its chat. The
 * third plays 2,000 seeded random runs of 30 messages and checks after each step the rules that no
 * order of messages may break. The seed and step are in the failure text, so a failing run can be
 * played again.
 */
import type { NetplayVoiceGrant } from "@retrovane/shared/netplay";
import { expect, test } from "vitest";
import type { NetplayLobbyServerMessage } from "./lobby-messages.ts";
import { LobbyStateMachine } from "./lobby-state-machine.ts";
import { Random } from "./testing/random.ts";
import { createLobby } from "./testing/records.ts";

const grant = { expiresAt: "2026-01-01", token: "secret" } as NetplayVoiceGrant;

function changed(lobbyEpoch: number, eventSeq: number): NetplayLobbyServerMessage {
  return { eventSeq, lobby: createLobby(), lobbyEpoch, type: "lobbyStateChanged" };
}

function joined(lobbyEpoch: number, eventSeq: number): NetplayLobbyServerMessage {
  return {
    eventSeq,
    lobby: createLobby(),
    lobbyEpoch,
    resumeToken: "resume",
    type: "lobbyJoined",
    voice: grant,
    yourPlayerIndex: 0,
  };
}

function say(messageId: string, sentAtMs: number, body = ""): NetplayLobbyServerMessage {
  return { message: { body, messageId, playerIndex: 0, sentAtMs }, type: "chatMessage" };
}

test("follows a lobby from joining to its end", () => {
  const machine = new LobbyStateMachine();
  machine.apply(joined(4, 30));
  expect(machine.state).toMatchObject({ connected: true, voice: { privateGrant: grant } });
  // Number 29 is behind the 30 from joining in the same epoch, so the message is dropped.
  expect(machine.apply(changed(4, 29)).latestEventSeq).toBe(30);
  // A higher epoch wins although its number falls from 30 to 1. The ticket takes the new epoch and
  // keeps its token; the private grant goes, but the wish for voice stays.
  expect(machine.apply(changed(5, 1))).toMatchObject({
    latestEventSeq: 1,
    reconnectTicket: { lobbyEpoch: 5, playerIndex: 0, resumeToken: "resume" },
    voice: { privateGrant: null, requested: true, roomAvailable: false },
  });
  // Joining is not compared with what is held, so epoch 2 may replace epoch 5.
  expect(machine.apply(joined(2, 1)).lobbyEpoch).toBe(2);
  machine.apply({
    eventSeq: 2,
    lobby: null,
    lobbyEpoch: 2,
    reason: "inactive",
    type: "lobbyClosed",
  });
  expect(machine.state).toMatchObject({
    connected: false,
    lastError: { code: "lobbyClosed", message: "Lobby closed due to inactivity." },
    reconnectTicket: null,
  });
});

test("keeps each chat line once, by time, and drops the oldest", () => {
  const machine = new LobbyStateMachine({ chatHistoryLimit: 3 });
  for (const message of [
    say("a", 5),
    say("b", 9),
    say("a", 7, "again"),
    say("c", 6),
    say("d", 9),
  ]) {
    machine.apply(message);
  }
  // The second "a" is a repeat and is ignored, text and time included. By time the rest is a (5),
  // c (6), b (9), d (9); the limit of 3 drops a, and b stays ahead of d because it came first.
  expect(machine.state.chatMessages.map(({ messageId }) => messageId)).toEqual(["c", "b", "d"]);
});

test("goes back to an older lobby in no order of messages, unless it joins anew", () => {
  for (let seed = 0; seed < 2_000; seed++) {
    const random = new Random(seed);
    const machine = new LobbyStateMachine();
    for (let step = 0; step < 30; step++) {
      // Few different values, so that equal and older numbers turn up often within a run.
      const [epoch, event] = [1 + random.below(3), random.below(5)];
      const message = random.pick<NetplayLobbyServerMessage>([
        changed(epoch, event),
        changed(epoch, event),
        joined(epoch, event),
        { eventSeq: event, lobbyEpoch: epoch, type: "voiceTokenRefreshed", voice: grant },
        { eventSeq: event, lobby: null, lobbyEpoch: epoch, reason: "", type: "lobbyClosed" },
      ]);
      // Still the earlier state after the next call, because apply replaces the state object and
      // does not change it.
      const before = machine.state;
      const after = machine.apply(message);
      const story = `seed ${seed}, step ${step}, ${JSON.stringify(message)}`;
      if (message.type !== "lobbyJoined") {
        // Joins epoch and event into one number to compare: epoch 2 with event 0 gives 20, above
        // the 14 of epoch 1 with event 4. This holds as long as event numbers stay below 10.
        const age = (state: typeof after) => state.lobbyEpoch * 10 + state.latestEventSeq;
        expect(age(after), story).toBeGreaterThanOrEqual(age(before));
      }
      // Holds after joining too: no order of messages may leave a private grant without a voice
      // room.
      expect(after.voice.privateGrant && !after.voice.roomAvailable, story).not.toBe(true);
    }
  }
});
