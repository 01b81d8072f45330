import type { DesktopNetplayPhase, NetplayLobbyPendingLaunch } from "@retrovane/shared/netplay";
import { expect, it } from "vitest";
import type { TestConnection } from "../backend/testing/test-socket-server.ts";
import { listReceived, startScriptedLobby, waitUntil } from "./testing/scripted-lobby.ts";

type Lobby = Awaited<ReturnType<typeof startScriptedLobby>>;

/** All that the player had to say by itself after the reconnect. */
async function listRepeated({ coordinator }: Lobby, connection: TestConnection) {
  coordinator.refreshVoiceToken();
  const isAllHere = () => listReceived(connection).at(-1)?.type === "refreshVoiceToken";
  await waitUntil(isAllHere);
  return listReceived(connection).slice(0, -1);
}

const launch: NetplayLobbyPendingLaunch = {
  proposalId: "1",
  requestedAtMs: 1,
  roomInviteCode: null,
  status: "preparing",
};

it.each<[string, NetplayLobbyPendingLaunch | null, DesktopNetplayPhase, number]>([
  ["the relay lacks it", launch, "waitingForGuest", 1],
  ["the relay has it", { ...launch, status: "ready" }, "waitingForGuest", 0],
  ["the launch was taken back", null, "waitingForGuest", 0],
  ["another launch is under way", { ...launch, requestedAtMs: 2 }, "waitingForGuest", 0],
  ["the room is closed", launch, "closed", 0],
])("a room's code after a reconnect, when %s", async (_, pendingLaunch, phase, count) => {
  const lobby = await startScriptedLobby();
  const { change, coordinator, join, reconnect, setRoomPhase } = lobby;
  await join();
  change({ pendingLaunch: launch });
  await waitUntil(() => coordinator.getSnapshot().lobby?.pendingLaunch != null);
  const room = { proposalId: "1", roomInviteCode: "ROOM-01" };
  coordinator.publishGameRoom(room);
  setRoomPhase(phase);
  const repeated = await listRepeated(lobby, await reconnect({ pendingLaunch }));
  expect(repeated).toEqual(Array(count).fill({ ...room, lobbyEpoch: 1, type: "publishGameRoom" }));
});
