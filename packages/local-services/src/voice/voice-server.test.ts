/*
 * Checks through real sockets that a voice room can still be found after its sole member has come
 * back. Each entry takes a new grant, connects and reads from the join message who was there.
 */
import { once } from "node:events";
import { SignalResponse } from "@livekit/protocol";
import { afterEach, beforeEach, expect, it } from "vitest";
import { WebSocket } from "ws";
import { type LocalServices, startLocalServices } from "../index.ts";

let services: LocalServices;

beforeEach(async () => {
  services = await startLocalServices();
});

afterEach(() => services.stop());

/** Gives the identities of those who are there already. */
async function enter(identity: string): Promise<string[]> {
  const { address: origin, voice } = services;
  const grant = voice.grant({ identity, mode: "voiceActivation", origin, roomName: "room" });
  const socket = new WebSocket(`${grant.serverUrl}/rtc?access_token=${grant.token}`);
  const [data] = await once(socket, "message");
  const { message } = SignalResponse.fromBinary(data);
  if (message.case !== "join") throw new Error(`"${message.case}" came first.`);
  return message.value.otherParticipants.map((participant) => participant.identity);
}

it("lets somebody who comes back alone be found by the next one", async () => {
  expect(await enter("host")).toEqual([]);
  // The earlier host is removed first, which leaves the list empty and the room empty for a
  // moment. The guest's result shows that the room is still registered afterwards.
  expect(await enter("host")).toEqual([]);
  expect(await enter("guest")).toEqual(["host"]);
});
