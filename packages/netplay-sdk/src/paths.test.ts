/*
 * Compares the paths from netplayPaths with their full expected text. Each row of the table holds
 * a built path and the string it must equal, covering path segments, room and input queries, and
 * lobby queries with and without a ticket.
 */
import { expect, test } from "vitest";
import { netplayPaths } from "./paths.ts";

/**
 * The space and the slash in the token bring out the encoding: a%20b%2Fc in a room query, a+b%2Fc
 * in a lobby query.
 */
const ticket = { playerIndex: 1, resumeToken: "a b/c", roomEpoch: 7 };
const lobbyTicket = { lobbyEpoch: 4, playerIndex: 1, resumeToken: "a b/c" };

// Some codes have blanks around them to show the trimming. With a ticket the role is gone from the
// room query. Missing capabilities turn into false once any are given, supportsLobby is not sent,
// and a name of blanks alone leaves no parameter.
test.each([
  [netplayPaths.roomStatus(" AB12CD "), "/v1/rooms/AB12CD/status"],
  [netplayPaths.joinLobby("a/b"), "/v1/lobbies/a%2Fb/join"],
  [
    netplayPaths.websocketJoin({
      inviteCode: " AB12CD",
      role: "guest",
      supportsStateFileRelay: true,
    }),
    "/v1/ws?inviteCode=AB12CD&role=guest&protocolVersion=4&supportsStateFileRelay=true",
  ],
  [
    netplayPaths.websocketJoin({
      inviteCode: "AB12CD",
      reconnect: ticket,
      role: "guest",
      supportsStateFileRelay: true,
    }),
    "/v1/ws?inviteCode=AB12CD&protocolVersion=4&supportsStateFileRelay=true&playerIndex=1&roomEpoch=7&resumeToken=a%20b%2Fc",
  ],
  [
    netplayPaths.websocketInputJoin({
      inputSocketToken: "a b",
      inviteCode: "AB12CD",
      playerIndex: 0,
      roomEpoch: 7,
      sessionEpoch: 2,
    }),
    "/v1/ws/input?inviteCode=AB12CD&protocolVersion=4&playerIndex=0&roomEpoch=7&sessionEpoch=2&inputSocketToken=a%20b",
  ],
  [
    netplayPaths.websocketLobbyJoin({
      capabilities: { supportsLobby: true, supportsTemporarySessionRomRelay: true },
      displayName: " Big Bob ",
      inviteCode: "AB12CD",
      reconnect: lobbyTicket,
    }),
    "/v1/lobbies/ws?inviteCode=AB12CD&protocolVersion=4&displayName=Big+Bob" +
      "&supportsTemporarySessionRomRelay=true&supportsLobbyVoice=false&supportsMultiGameLobby=false" +
      "&playerIndex=1&lobbyEpoch=4&resumeToken=a+b%2Fc",
  ],
  [
    netplayPaths.websocketLobbyJoin({ displayName: "  ", inviteCode: "AB12CD", reconnect: null }),
    "/v1/lobbies/ws?inviteCode=AB12CD&protocolVersion=4",
  ],
])("signs %s", (path, expected) => {
  // Whole strings, not parsed parameters, so that a change of order or of encoding fails.
  expect(path).toBe(expected);
});
