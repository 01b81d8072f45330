/*
 * Text from the relay is decoded and then checked against the schema for its message type before
 * anyone gets to use it. Either failure ends in `refuse`, which logs the detail and throws one
 * general error.
 */
import {
  decodeServerMessage,
  type NetplayServerMessage,
  netplayRoomSchema,
  roomServerMessages,
} from "@retrovane/netplay-sdk";
import type { NetplayRoom } from "@retrovane/shared/netplay";
import * as v from "valibot";

export function readServerMessage(text: string): NetplayServerMessage {
  const message = decode(text);
  return read(roomServerMessages[message.type], message) as NetplayServerMessage;
}

export function readRoom(value: unknown): NetplayRoom {
  return read(netplayRoomSchema, value);
}

function decode(text: string): NetplayServerMessage {
  try {
    return decodeServerMessage(text);
  } catch (error) {
    return refuse((error as Error).message);
  }
}

function read<Value>(schema: v.GenericSchema<unknown, Value>, value: unknown): Value {
  // Checking stops at the first issue, so the logged path names that one, or is null if it has
  // none.
  const { issues, output, success } = v.safeParse(schema, value, { abortEarly: true });
  return success ? output : refuse(v.getDotPath(issues[0]));
}

function refuse(reason: string | null): never {
  console.warn(`[retrovane-netplay] Unreadable from the relay: ${reason}`);
  throw new Error("The multiplayer service sent something that can't be read.");
}
