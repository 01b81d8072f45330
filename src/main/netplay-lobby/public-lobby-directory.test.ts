/*
 * Runs the directory with its real HTTP client and connection against a local socket server, and
 * collects the lists that a subscriber gets. The first test goes through two consumers, a failed
 * start, a lost line and the last stop, in that order, since each step builds on the consumer
 * count and the connections left by the one before. The second asks once over HTTP, which opens no
 * line.
 */
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import { expect, it, onTestFinished, vi } from "vitest";
import { createTestSigner, startSocketServer } from "../backend/testing/test-socket-server.ts";
import { DesktopNetplayHttpClient } from "../netplay/relay-http-client.ts";
import { PublicLobbyDirectory } from "./public-lobby-directory.ts";
import { waitUntil } from "./testing/scripted-lobby.ts";

const summary: NetplayPublicLobbySummary = {
  createdAtMs: 1,
  hostedBy: "Ann",
  inviteCode: "AB12-CD",
  lobbyId: "1",
  maxPlayers: 2,
  openSlots: 1,
  playerCount: 1,
  selectedGame: null,
  status: "waiting",
};

async function startDirectory() {
  // Just these two are faked, so that the reconnect delay and the minute at the end pass at once.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const server = await startSocketServer();
  const signer = createTestSigner();
  const settings = { enabled: true };
  const client = new DesktopNetplayHttpClient(signer);
  const directory = new PublicLobbyDirectory(client, signer, async () => {
    if (!settings.enabled) throw new Error("Multiplayer is turned off.");
    return { relayBaseUrl: server.address };
  });
  const lists: NetplayPublicLobbySummary[][] = [];
  directory.subscribe((lobbies) => lists.push(lobbies));
  onTestFinished(() => {
    directory.stop();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  return { directory, lists, server, settings, warn };
}

it("follows the list while somebody looks at it, also after a loss", async () => {
  const { directory, lists, server, settings, warn } = await startDirectory();
  const { connections } = server;
  await directory.start();
  // A second consumer: the count is 2, yet there is still one connection.
  await directory.start();
  settings.enabled = false;
  // The failed start takes back its own count, from 3 to 2, so the two stops below are enough to
  // close the line.
  await expect(directory.start()).rejects.toThrow("Multiplayer is turned off.");
  await waitUntil(() => connections.length === 1);
  connections[0]?.send({ type: "pong" });
  connections[0]?.send({ lobbies: [summary, null, { lobbyId: 5 }], type: "snapshot" });
  await waitUntil(() => lists.length === 1);
  expect(lists).toEqual([[summary]]);
  expect(warn.mock.lastCall).toEqual([
    "[retrovane-netplay] public lobby directory error: Public lobby directory message is not a snapshot.",
  ]);

  connections[0]?.socket.close(1001, "restart");
  await waitUntil(() => String(warn.mock.lastCall).endsWith("disconnected: restart"));
  await vi.advanceTimersByTimeAsync(1_000);
  await waitUntil(() => connections.length === 2);
  directory.stop();
  // One consumer is left after the first stop, so this list must still arrive.
  connections[1]?.send({ lobbies: [], type: "snapshot" });
  await waitUntil(() => lists.length === 2);
  directory.stop();
  await waitUntil(() => connections[1]?.farewell === "1000 public-lobby-directory-unused");
  // The lost line came back after a second. One that was closed on purpose stays closed, even
  // after a minute.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(connections).toHaveLength(2);
});

it("tells everybody of a list that was asked for", async () => {
  const { directory, lists, server } = await startDirectory();
  server.replies["GET /v1/lobbies/public"] = { lobbies: [summary] };
  expect(await directory.list()).toEqual([summary]);
  expect(lists).toEqual([[summary]]);
  // An answer without lobbies reads as an empty list, not as a failure.
  server.replies["GET /v1/lobbies/public"] = {};
  expect(await directory.list()).toEqual([]);
});
