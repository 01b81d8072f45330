/*
 * Builds the relay's paths for status, joining and the sockets. The query builders list their
 * parameters in an object, listGiven drops the undefined ones, and one of two encoders joins the
 * rest in the order of the object's keys. Moving a key there therefore changes the path. Room and
 * input sockets use one encoder and the lobby socket the other, and the two write a space
 * differently.
 */
import type { NetplayLobbyCapabilities } from "@retrovane/shared/netplay";
import type { NetplayLobbyReconnectTicket } from "./lobby-messages.ts";
import type { NetplayReconnectTicket } from "./room-messages.ts";

/**
 * Goes into the socket queries here and into the lobby requests, so both change together.
 */
export const netplayProtocolVersion = 4;

export interface NetplayJoinQuery {
  inviteCode: string;
  /** Takes the player's own place again, whatever the role. */
  reconnect?: NetplayReconnectTicket | null;
  /**
   * Required even with a ticket, but then left out of the query.
   */
  role: "host" | "guest";
  supportsRomFileRelay?: boolean;
  supportsStateFileRelay?: boolean;
}

export interface NetplayInputJoinQuery {
  inputSocketToken: string;
  inviteCode: string;
  playerIndex: number;
  roomEpoch: number;
  sessionEpoch: number;
}

export interface NetplayLobbyJoinQuery {
  /**
   * Once this is given, the three that are sent appear as true or false. Without it, none of them
   * is in the query.
   */
  capabilities?: Partial<NetplayLobbyCapabilities>;
  displayName?: string | null;
  inviteCode: string;
  reconnect?: NetplayLobbyReconnectTicket | null;
}

/** Relative to the relay's address. They are signed, so the order in a query counts. */
export const netplayPaths = {
  createLobby: "/v1/lobbies",
  createRoom: "/v1/rooms",
  joinLobby: (inviteCode: string) => `/v1/lobbies/${encodeCode(inviteCode)}/join`,
  lobbyStatus: (inviteCode: string) => `/v1/lobbies/${encodeCode(inviteCode)}/status`,
  publicLobbies: "/v1/lobbies/public",
  publicLobbiesWebSocket: "/v1/lobbies/public/ws",
  roomStatus: (inviteCode: string) => `/v1/rooms/${encodeCode(inviteCode)}/status`,

  // A playerIndex of 0 is sent as "0", because only undefined drops out.
  websocketInputJoin: (values: NetplayInputJoinQuery) =>
    `/v1/ws/input?${createUriQuery({
      inviteCode: values.inviteCode.trim(),
      protocolVersion: netplayProtocolVersion,
      playerIndex: values.playerIndex,
      roomEpoch: values.roomEpoch,
      sessionEpoch: values.sessionEpoch,
      inputSocketToken: values.inputSocketToken,
    })}`,

  // A ticket's index, epoch and token take the place of the role. Without a ticket, or with null,
  // those three are undefined and drop out, and the role is sent.
  websocketJoin: ({ reconnect, ...values }: NetplayJoinQuery) =>
    `/v1/ws?${createUriQuery({
      inviteCode: values.inviteCode.trim(),
      role: reconnect ? undefined : values.role,
      protocolVersion: netplayProtocolVersion,
      supportsStateFileRelay: values.supportsStateFileRelay,
      supportsRomFileRelay: values.supportsRomFileRelay,
      playerIndex: reconnect?.playerIndex,
      roomEpoch: reconnect?.roomEpoch,
      resumeToken: reconnect?.resumeToken,
    })}`,

  // Blanks alone trim to an empty name, which || turns into undefined so that the parameter drops
  // out. The === true writes a capability that is missing as false. The parameters of the ticket
  // come last and only with a ticket.
  websocketLobbyJoin: ({ capabilities, reconnect, ...values }: NetplayLobbyJoinQuery) =>
    `/v1/lobbies/ws?${createFormQuery({
      inviteCode: values.inviteCode.trim(),
      protocolVersion: netplayProtocolVersion,
      displayName: values.displayName?.trim() || undefined,
      ...(capabilities && {
        supportsTemporarySessionRomRelay: capabilities.supportsTemporarySessionRomRelay === true,
        supportsLobbyVoice: capabilities.supportsLobbyVoice === true,
        supportsMultiGameLobby: capabilities.supportsMultiGameLobby === true,
      }),
      playerIndex: reconnect?.playerIndex,
      lobbyEpoch: reconnect?.lobbyEpoch,
      resumeToken: reconnect?.resumeToken,
    })}`,
};

/**
 * A value of undefined means that the parameter is left out.
 */
type QueryValues = Record<string, string | number | boolean | undefined>;

/**
 * Encodes the slash too, so a code stays within one segment of the path: "a/b" becomes a%2Fb.
 */
function encodeCode(inviteCode: string): string {
  return encodeURIComponent(inviteCode.trim());
}

/**
 * Only the values are encoded. The names go in as they are, so they must be plain words, like the
 * keys used above.
 */
function createUriQuery(values: QueryValues): string {
  return listGiven(values)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join("&");
}

/**
 * URLSearchParams writes a space as +, where encodeURIComponent writes %20. Swapping the two
 * encoders would change the signed text for such values.
 */
function createFormQuery(values: QueryValues): string {
  return String(new URLSearchParams(Object.fromEntries(listGiven(values))));
}

/**
 * Keeps the order in which the keys were written. False, 0 and empty text stay in as strings; { a:
 * 0, b: undefined } gives the one pair a and "0".
 */
function listGiven(values: QueryValues): [string, string][] {
  return Object.entries(values).flatMap(([name, value]) =>
    value === undefined ? [] : [[name, String(value)]],
  );
}
