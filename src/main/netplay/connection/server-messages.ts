import {
  decodeServerMessage,
  type NetplayServerMessage,
  netplayRoomSchema,
  roomServerMessages,
} from "@retrovane/netplay-sdk";
import type { NetplayRoom } from "@retrovane/shared/netplay";
import * as v from "valibot";

export function readServerMessage(text: string): NetplayServerMessage {
  const message = decodeServerMessage(text);
  return read(roomServerMessages[message.type], message) as NetplayServerMessage;
}

export function readRoom(value: unknown): NetplayRoom {
  return read(netplayRoomSchema, value);
}

function read<Value>(schema: v.GenericSchema<unknown, Value>, value: unknown): Value {
  const { issues, output, success } = v.safeParse(schema, value, { abortEarly: true });
  if (success) return output;
  console.warn(`[retrovane-netplay] Unreadable from the relay: ${v.getDotPath(issues[0])}`);
  throw new Error("The multiplayer service sent something that can't be read.");
}
