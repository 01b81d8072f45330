/*
 * Floods a joined lobby client with 20,000 randomly mangled relay messages and checks that it
 * still takes over a final join. Copies of a few templates get members replaced from a list of
 * unsuitable values and are sent in batches, while a subscriber reads the snapshots that result.
 * After the player has left, the folder on disk must hold just the expected entries, so ids such
 * as "../.." led to no writing or deleting there.
 */
import { readdir } from "node:fs/promises";
import path from "node:path";
import { writeFiles } from "@retrovane/node-kit/testing/test-files";
import { expect, it } from "vitest";
import { startScriptedLobby, waitUntil } from "./testing/scripted-lobby.ts";

const nasty = [
  null,
  -1,
  1e308,
  "",
  "..",
  "../../../outside",
  "x".repeat(20_000),
  [],
  {},
  [null],
  { __proto__: 1, length: 5 },
  true,
];

/** The same numbers in every run. */
function createRandom(seed: number) {
  // The state stays between 1 and the modulus minus 1, so a result is at least 0 and below limit.
  // A seed of 7 gives 7 * 48,271 = 337,897 first, which is a tiny fraction of the modulus, so the
  // first pick is 0. A seed of 0 would stay 0 for ever.
  let state = seed;
  return (limit: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return Math.floor((state / 2_147_483_647) * limit);
  };
}

/** Some members become something that they should never be. */
function mutate(value: unknown, random: (limit: number) => number): unknown {
  if (typeof value !== "object" || value === null) return value;
  // About one member in twelve is replaced whole and the others are descended into, so a change
  // may strike at any depth.
  const change = (member: unknown) =>
    random(12) === 0 ? nasty[random(nasty.length)] : mutate(member, random);
  if (Array.isArray(value)) return value.map(change);
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, change(member)]));
}

it("bears whatever a relay and a peer send", async () => {
  const { coordinator, folder, join, lookUp, server } = await startScriptedLobby();
  await writeFiles(folder, { "managed-library/precious": "saves" });
  const connection = await join();
  const { lobby } = coordinator.getSnapshot();
  const sha256 = "a".repeat(64);
  const game = { contentSha256: sha256, coreId: "snes9x", systemId: "snes", title: "Game" };
  const playing = { ...lobby, lobbyId: "..", selectedGame: { game, proposalId: ".." } };
  const event = { eventSeq: 1, lobbyEpoch: 1 };
  const grant = {
    chunkCount: 1,
    chunkSizeBytes: 1,
    proposalId: "..",
    relayUrl: server.address,
    role: "download",
    sha256,
    sizeBytes: 1,
    token: "token",
    transferId: "../..",
  };
  const line = { body: "Hi", messageId: "1", playerIndex: 0, sentAtMs: 1 };
  const templates = [
    { ...event, lobby: playing, type: "lobbyStateChanged" },
    { ...event, lobby: playing, resumeToken: "a", type: "lobbyJoined", yourPlayerIndex: 0 },
    { message: line, type: "chatMessage" },
    { grant, type: "romTransferDownloadReady" },
    { grant: { ...grant, role: "upload" }, type: "romTransferUploadGranted" },
    { ...event, type: "voiceTokenRefreshed", voice: { serverUrl: "", token: "" } },
    { code: "staleLobbyEpoch", message: "Hm.", type: "error" },
  ];
  const random = createRandom(7);
  let told = 0;
  coordinator.subscribe((snapshot) => {
    told += 1;
    // Calling trim throws if a value of another type has got into the snapshot as a string.
    for (const player of snapshot.lobby?.players ?? []) player.role.trim();
    for (const { body } of snapshot.chatMessages) body.trim();
    snapshot.lobby?.selectedGame?.game.title.trim();
  });
  for (let sent = 0; sent < 20_000; sent += 500) {
    for (let count = 0; count < 500; count += 1) {
      const template = templates[random(templates.length)];
      // The type is put back after the mangling, so that each message still names one of the seven
      // kinds.
      connection.send(Object.assign(mutate(template, random) as object, { type: template?.type }));
    }
    await waitUntil(() => connection.socket.bufferedAmount === 0);
  }
  // The numbers here are far above those of the join that follows, which goes back to 1. The wait
  // below needs that last join to be applied all the same.
  connection.send({ ...event, eventSeq: 2 ** 50, lobby, lobbyEpoch: 2 ** 50, type: "lobbyJoined" });
  connection.send({
    ...event,
    lobby: { ...lobby, status: "last" },
    resumeToken: "a",
    type: "lobbyJoined",
    yourPlayerIndex: 0,
  });
  await waitUntil(() => coordinator.getSnapshot().lobby?.status === "last");
  expect(coordinator.getSnapshot().phase).toBe("connected");
  // Without this the test would also pass if nearly all messages were dropped unseen.
  expect(told).toBeGreaterThan(1_000);
  expect(lookUp).toHaveBeenCalled();
  coordinator.leaveLobby({});
  await waitUntil(() => connection.farewell !== undefined);
  expect(await readdir(folder)).toEqual(["managed-library"]);
  const libraryFolder = path.join(folder, "managed-library");
  expect((await readdir(libraryFolder)).sort()).toEqual([".netplay-relay", "precious"]);
});
