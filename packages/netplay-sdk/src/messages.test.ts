/*
 * Tests the two steps by which relay messages are read: the decoders, which go by the type, and
 * the schemas, which check and adapt a lobby or a room. The first half shows that a decoder passes
 * on what it does not look at, and which error each kind of bad input gets. The second half shows
 * where the schemas give way, as with free places, long text and unknown fields, and where they
 * refuse. Both halves matter together, since neither step does the other's work.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import {
  decodeLobbyServerMessage,
  decodePublicLobbyDirectoryServerMessage,
} from "./lobby-messages.ts";
import { netplayLobbySchema } from "./lobby-schema.ts";
import { decodeServerMessage } from "./room-messages.ts";
import { netplayRoomSchema } from "./room-schema.ts";

/**
 * The keys serve twice: the tables below pick a decoder by them, and they appear in the test
 * titles.
 */
const decoders = {
  directory: decodePublicLobbyDirectoryServerMessage,
  lobby: decodeLobbyServerMessage,
  room: decodeServerMessage,
};

// A grant of 1 would fail the schema for that message, so its passing shows that the decoder does
// not look past the type.
test.each([
  ["room", { type: "roomStateChanged" }],
  ["room", { type: "pong" }],
  ["lobby", { grant: 1, type: "romTransferUploadGranted" }],
  ["directory", { lobbies: [], type: "snapshot" }],
] as const)("a %s lets %j through as it is", (socket, message) => {
  expect(decoders[socket](JSON.stringify(message))).toEqual(message);
});

// Arrays, null and numbers are valid JSON, so they get past the parser and must be stopped by the
// check for a type. The "toString" row guards against names that each object inherits, and
// "roomJoined" against mixing up the two sockets.
test.each([
  ["room", [], "Netplay server message is missing a type."],
  ["room", null, "Netplay server message is missing a type."],
  ["room", { type: 5 }, "Netplay server message is missing a type."],
  ["room", { type: "ping" }, "Unknown netplay server message type: ping"],
  ["room", { type: "toString" }, "Unknown netplay server message type: toString"],
  ["lobby", 1, "Lobby server message is missing a type."],
  ["lobby", { type: "roomJoined" }, "Unknown lobby server message type: roomJoined"],
  ["directory", { type: "pong" }, "Public lobby directory message is not a snapshot."],
  [
    "directory",
    { lobbies: {}, type: "snapshot" },
    "Public lobby directory snapshot is missing lobbies.",
  ],
] as const)("a %s refuses %j", (socket, message, error) => {
  expect(() => decoders[socket](JSON.stringify(message))).toThrow(error);
});

/**
 * Leaves out what may be missing, such as voice, selectedGame and lobbyId's companions eventSeq
 * and lobbyEpoch. The tests spread it and change one part at a time.
 */
const lobby = {
  capabilities: {},
  inviteCode: "AB12-CD",
  lobbyId: "lobby",
  players: [
    {
      capabilities: {},
      color: "amber",
      connected: true,
      occupied: true,
      playerIndex: 0,
      role: "host",
      status: "dozing",
    },
  ],
  status: "dozing",
};

/**
 * Its place has neither color nor capabilities, which a taken place in a lobby needs.
 */
const room = {
  eventSeq: 1,
  frameClock: { canonicalFrame: 0, nextReleaseFrame: 0, releasedFrame: null },
  inviteCode: "AB12-CD",
  maxPlayers: 2,
  players: [{ displayNumber: 1, occupied: true, playerIndex: 0, role: "host", status: "dozing" }],
  roomEpoch: 1,
  roomId: "room",
  session: {
    controller: {},
    core: { coreId: "snes9x" },
    game: { romSha256: "", systemId: "snes", title: "Harbor Lights" },
  },
  sessionEpoch: 1,
  status: "ready",
};

test("a place of nobody may tell nothing, but where it is", () => {
  const free = { occupied: false, playerIndex: 1, role: "guest" };
  const nothing = { capabilities: null, color: null, connected: null, displayName: null };
  const parse = (place: object) => v.safeParse(netplayLobbySchema, { ...lobby, players: [place] });
  // Once with the fields missing and once with them null: both must end in the same defaults.
  for (const place of [free, { ...free, ...nothing, occupied: null, status: null }]) {
    expect(parse(place).output).toMatchObject({
      players: [
        { capabilities: {}, color: "", connected: false, occupied: false, status: "empty" },
      ],
    });
  }
  // Fits neither kind of place: occupied rules out the free one, and the nulls rule out the taken
  // one.
  expect(parse({ ...free, ...nothing, occupied: true }).success).toBe(false);
  // The role has no default, so a free place is refused without it.
  expect(parse({ ...free, role: null }).success).toBe(false);
});

test("what others have written is cut, not refused", () => {
  // The emoji takes units 200 and 201, so a cut at 200 splits it. That is why 199 letters are
  // expected and not 200. The repeat makes the text 10,050 units long.
  const long = `${"x".repeat(199)}\u{1f600}`.repeat(50);
  const cut = "x".repeat(199);
  const game = { coreId: "snes9x", startStateLabel: long, systemId: "snes", title: long };
  const readiness = { detail: long, playerIndex: 0, proposalId: "1", status: "missingRom" };
  // Puts the long text into four fields at different depths, as each of them needs the cut in its
  // own schema.
  const given = {
    ...lobby,
    gameReadiness: [readiness],
    players: [{ ...lobby.players[0], displayName: long }],
    selectedGame: { game, proposalId: "1" },
  };
  expect(v.parse(netplayLobbySchema, given)).toMatchObject({
    gameReadiness: [{ detail: cut }],
    players: [{ displayName: cut }],
    selectedGame: { game: { startStateLabel: cut, title: cut } },
  });
});

test.each([
  ["lobby", netplayLobbySchema, lobby],
  ["room", netplayRoomSchema, room],
] as const)("a %s may say more than is known, and needs only what is read", (_, schema, known) => {
  // The unknown field has to be in the output as well: it is kept, neither refused nor stripped.
  const given = { ...known, addedLater: { by: "the relay" } };
  expect(v.parse(schema, given)).toEqual(given);
  // The other side of that leniency: a negative index in one place is enough to refuse the whole
  // lobby or room.
  const broken = { ...known, players: [{ ...known.players[0], playerIndex: -1 }] };
  expect(v.is(schema, broken)).toBe(false);
});
