/*
 * Checks what the relay sends against schemas before other code gets it: a broken message or lobby
 * answer throws, while a broken entry in a public list is merely left out.
 */
import {
  decodeLobbyServerMessage,
  lobbyServerMessages,
  type NetplayLobbyServerMessage,
  netplayLobbySchema,
  publicLobbySchema,
} from "@retrovane/netplay-sdk";
import type { NetplayLobby, NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import * as v from "valibot";

/** Lets nothing through that the page or the back end could stumble over. */
export function readLobbyServerMessage(text: string): NetplayLobbyServerMessage {
  const message = decodeLobbyServerMessage(text);
  const whole = read(lobbyServerMessages[message.type], message);
  if (whole) return whole as NetplayLobbyServerMessage;
  throw new Error("The lobby sent something that can't be understood.");
}

export function keepWholeSummaries(lobbies: unknown): NetplayPublicLobbySummary[] {
  // A failed entry turns into an empty array, which flatMap drops: one whole entry, a null and a
  // half entry give a list of one.
  return Array.isArray(lobbies) ? lobbies.flatMap((it) => read(publicLobbySchema, it) ?? []) : [];
}

/** For what the relay answers outside of the socket. */
export function requireLobbyAnswer<Answer extends { lobby: NetplayLobby }>(answer: Answer): Answer {
  // Despite its type the answer may be null. It is then read as having no lobby, instead of
  // failing on the property access.
  const lobby = read(netplayLobbySchema, answer?.lobby);
  if (lobby) return { ...answer, lobby };
  throw new Error("The netplay relay returned an unexpected response.");
}

function read<Value>(schema: v.GenericSchema<unknown, Value>, value: unknown): Value | null {
  const { output, success } = v.safeParse(schema, value, { abortEarly: true });
  return success ? output : null;
}
