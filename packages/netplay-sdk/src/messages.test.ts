import { expect, test } from "vitest";
import {
  decodeLobbyServerMessage,
  decodePublicLobbyDirectoryServerMessage,
} from "./lobby-messages.ts";
import { decodeServerMessage } from "./room-messages.ts";

const decoders = {
  directory: decodePublicLobbyDirectoryServerMessage,
  lobby: decodeLobbyServerMessage,
  room: decodeServerMessage,
};

test.each([
  ["room", { type: "roomStateChanged" }],
  ["room", { type: "pong" }],
  ["lobby", { grant: 1, type: "romTransferUploadGranted" }],
  ["directory", { lobbies: [], type: "snapshot" }],
] as const)("a %s lets %j through as it is", (socket, message) => {
  expect(decoders[socket](JSON.stringify(message))).toEqual(message);
});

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
