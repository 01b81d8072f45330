/*
 * Plays the relay by script and checks what a lobby coordinator sends, shows and keeps on disk
 * while the selected game's ROM is found, missing, lent or lost. Most tests change the lobby on
 * the relay's side, wait for the messages that the coordinator sends back, and compare their
 * statuses in order. Player 0 is the host and player 1 the guest; a test that plays the guest asks
 * for player index 1. The last two tests look at the folder of lent ROMs instead.
 */
import { createHash } from "node:crypto";
import { mkdir, readdir, rm, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, readFiles, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type {
  LobbyGameCandidate,
  NetplayLobbyGameReadiness,
  NetplayLobbySelectedGame,
} from "@retrovane/shared/netplay";
import { expect, it } from "vitest";
import type { TestConnection } from "../backend/testing/test-socket-server.ts";
import { createTestGame } from "../netplay/testing/test-games.ts";
import {
  createPlayer,
  listReceived,
  startScriptedLobby,
  waitUntil,
} from "./testing/scripted-lobby.ts";

const digest = (content: string) => createHash("sha256").update(content).digest("hex");

/**
 * The defaults fit a file that holds "rom": 3 bytes and the digest of that text. A new proposal id
 * with the same digest is the same game chosen again.
 */
function propose(
  proposalId: string,
  changes: Partial<LobbyGameCandidate> = {},
): NetplayLobbySelectedGame {
  const game = { coreId: "snes9x", romSizeBytes: 3, systemId: "snes", title: "Game" } as const;
  return { game: { ...game, contentSha256: digest("rom"), ...changes }, proposalId };
}

/**
 * What the relay lists as said by a player, by default the guest. It replaces the whole readiness
 * list, so nothing said earlier remains in it.
 */
function say(status: NetplayLobbyGameReadiness["status"], proposalId = "1", playerIndex = 1) {
  return { gameReadiness: [{ detail: null, playerIndex, proposalId, status, updatedAtMs: 0 }] };
}

/**
 * Fits the default proposal: the same digest, and 3 bytes in a single chunk of 3.
 */
const offer = {
  chunkCount: 1,
  chunkSizeBytes: 3,
  proposalId: "1",
  role: "download",
  sha256: digest("rom"),
  sizeBytes: 3,
  token: "token",
  transferId: "t",
};

const listRequests = (connection: TestConnection, type: string) =>
  listReceived(connection).filter((message) => message.type === type);

it("finds the selected game in the library, and takes no player's word back", async () => {
  const folder = await createTestFolder({ "a.sfc": "rom", "b.sfc": "other size", "c.sfc": "mor" });
  // Just "a" has the right content. "gone" has no file, "b" has another size, and "c" has the
  // right size but another digest. The match comes last, so the search must get past all the
  // others.
  const games = ["gone", "b", "c", "a"].map((id) =>
    createTestGame(path.join(folder, `${id}.sfc`), { id }),
  );
  const { change, coordinator, join } = await startScriptedLobby({ games });
  const connection = await join();
  const count = () => listRequests(connection, "setGameReadiness").length;

  change({ selectedGame: propose("1") });
  await waitUntil(() => count() === 1);
  expect(coordinator.getSnapshot().selectedLocalLibraryGameId).toBe("a");
  // Another report is under way when the player is ready.
  change({ status: "gameSelected" });
  await waitUntil(() => coordinator.getSnapshot().lobby?.status === "gameSelected");
  coordinator.setGameReadiness({ detail: null, proposalId: "1", status: "ready" });
  // Index 0 is this player, so the relay now lists the player's own word for the proposal.
  change(say("ready", "1", 0));
  await waitUntil(() => coordinator.getSnapshot().lobby?.gameReadiness?.length === 1);
  // Nothing more should be sent, so there is no message to wait for. The pause gives a late
  // "notReady" the time to show up.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(listRequests(connection, "setGameReadiness").at(-1)?.status).toBe("ready");

  // Without a digest no file can be recognised, so the ROM counts as missing and the earlier find
  // is forgotten.
  change({ selectedGame: propose("2", { contentSha256: undefined }) });
  const detail = "Selected game does not include a ROM fingerprint.";
  await waitUntil(() => listReceived(connection).at(-1)?.detail === detail);
  expect(coordinator.getSnapshot().selectedLocalLibraryGameId).toBeNull();

  // What isn't proposed yet isn't what the lobby plays.
  connection.socket.terminate();
  await waitUntil(() => coordinator.getSnapshot().phase === "reconnecting");
  await coordinator.selectLibraryGame({ libraryGameId: "a" });
  expect(coordinator.getSnapshot().selectedLocalLibraryGameId).toBeNull();
});

it("tells a relay that has forgotten it that the player is ready, until that is listed", async () => {
  const folder = await createTestFolder({ "a.sfc": "rom" });
  const games = [createTestGame(path.join(folder, "a.sfc"), { id: "a" })];
  const { change, coordinator, join } = await startScriptedLobby({ games });
  const connection = await join();
  const seeStatuses = async (...expected: string[]) => {
    // Waiting for the exact number of messages also catches a report that is sent once too often.
    await waitUntil(() => connection.received.length === expected.length);
    expect(listReceived(connection).map(({ status }) => status)).toEqual(expected);
  };
  change({ selectedGame: propose("1") });
  await seeStatuses("notReady");
  coordinator.setGameReadiness({ detail: null, proposalId: "1", status: "ready" });
  // While the relay lists the player's word, further messages lead to no report.
  change(say("ready", "1", 0));
  await waitUntil(() => coordinator.getSnapshot().lobby?.gameReadiness?.length === 1);
  await seeStatuses("notReady", "ready");
  // The proposal was reported already, but its entry is gone from the list, so the next report
  // says "ready" once more.
  change({ gameReadiness: [] });
  await seeStatuses("notReady", "ready", "ready");
  // The repeated word isn't listed either, so it is said again. Just a listed entry ends this.
  change({ gameReadiness: [] });
  await seeStatuses("notReady", "ready", "ready", "ready");
});

it("recognises a missing game once it was added to the library", async () => {
  const folder = await createTestFolder();
  const filePath = path.join(folder, "a.sfc");
  // The library knows the game from the start, but its file isn't written until later.
  const games = [createTestGame(filePath, { id: "a" })];
  const { change, coordinator, join, libraryChanges } = await startScriptedLobby({ games });
  const connection = await join();
  change({ selectedGame: propose("1", { isLendable: false }) });
  await waitUntil(() => connection.received.length === 1);
  expect(listReceived(connection)[0]).toMatchObject({
    detail: "This disc can't be lent. Add your own copy of the game to play.",
    status: "missingRom",
  });
  // Once listed, the missing ROM isn't reported again with each message. The change of the library
  // must get past this, and does so by forgetting which proposal was reported.
  change(say("missingRom", "1", 0));
  await writeFile(filePath, "rom");
  libraryChanges.notify();
  await waitUntil(() => listReceived(connection).at(-1)?.status === "notReady");
  expect(coordinator.getSnapshot().selectedLocalLibraryGameId).toBe("a");
});

it("says that a guest's game is gone once it can't be played, and not that it is ready when it is back", async () => {
  const folder = await createTestFolder({ "a.sfc": "rom" });
  const filePath = path.join(folder, "a.sfc");
  const games = [createTestGame(filePath, { id: "a" })];
  const { change, coordinator, join, libraryChanges } = await startScriptedLobby({
    games,
    playerIndex: 1,
  });
  const connection = await join();
  const listStatuses = () =>
    listRequests(connection, "setGameReadiness").map(({ status }) => status);
  change({ selectedGame: propose("1") });
  await waitUntil(() => listStatuses().length === 1);
  coordinator.setGameReadiness({ detail: null, proposalId: "1", status: "ready" });
  // The file goes after the player has said "ready", so the return to the lobby has to look for it
  // anew.
  await rm(filePath);
  coordinator.returnToLobby({ proposalId: "1" });
  await waitUntil(() => listStatuses().length === 3);
  await writeFile(filePath, "rom");
  libraryChanges.notify();
  await waitUntil(() => listStatuses().length === 4);
  // Reporting the ROM as missing also drops the player's "ready". The file's return therefore
  // gives "notReady", and the player has to confirm again.
  expect(listStatuses()).toEqual(["notReady", "ready", "missingRom", "notReady"]);
});

it("lends a ROM to whoever lacks it, and tries again at most twice", async () => {
  const { change, coordinator, join, welcome } = await startScriptedLobby();
  const connection = await join();
  let step = 0;
  /** Once all that was changed has had its effect. */
  const countRequests = async () => {
    step += 1;
    change({ status: `step ${step}` });
    await waitUntil(() => coordinator.getSnapshot().lobby?.status === `step ${step}`);
    // Messages on one connection arrive in the order they were sent. Once this one is there, any
    // transfer request made before it has arrived, too, so that even a count that stays the same
    // can be relied on.
    coordinator.refreshVoiceToken();
    await waitUntil(() => listRequests(connection, "refreshVoiceToken").length === step);
    return listRequests(connection, "requestRomTransfer").length;
  };
  const away = [createPlayer(0), createPlayer(1, { connected: false })];
  // The guest is listed as lacking the ROM but is away, and nothing is lent to an absent player.
  change({ players: away, selectedGame: propose("1"), ...say("missingRom") });
  expect(await countRequests()).toBe(0);
  // Being back isn't enough: the listed "missingRom" dates from before. The request counts as open
  // until the guest says something else.
  change({ players: [createPlayer(0), createPlayer(1)] });
  expect(await countRequests()).toBe(0);
  // Any other status closes the request, and the next "missingRom" starts a new one.
  change(say("unknown"));
  change(say("missingRom"));
  // A report on another proposal than the selected one is passed over, so the count stays at 1.
  change(say("missingRom", "an earlier one"));
  expect(await countRequests()).toBe(1);
  // With one request made, two more are allowed for the same proposal. The fourth attempt stays at
  // 3.
  for (const expected of [2, 3, 3]) {
    change(say("unknown"));
    change(say("missingRom"));
    expect(await countRequests()).toBe(expected);
  }
  // A player who goes away takes the used-up tries along: the count for this seat starts again at
  // 0.
  change({ players: [createPlayer(0), createPlayer(1, { connected: false, occupied: false })] });
  change({ players: [createPlayer(0), createPlayer(1)] }); // somebody else
  change(say("unknown"));
  change(say("missingRom"));
  expect(await countRequests()).toBe(4);
  // What was granted while one of them was away is lost. The guest says so once back.
  change({ players: [createPlayer(0), createPlayer(1, { connected: false })] });
  change({ players: [createPlayer(0), createPlayer(1)] });
  change(say("unknown"));
  change(say("missingRom"));
  expect(await countRequests()).toBe(5);
  // The guest says nothing new here. A host who joins again forgets the open request, so the
  // standing "missingRom" is enough for a sixth.
  welcome(connection);
  expect(await countRequests()).toBe(6);
  // A game that can't be lent is never asked for, although it is a new proposal with fresh tries.
  change({ selectedGame: propose("2", { isLendable: false }), ...say("missingRom", "2") });
  expect(await countRequests()).toBe(6);
});

it("says why a ROM didn't arrive, so that the host can try again", async () => {
  const { change, coordinator, join, relayFolder, server } = await startScriptedLobby({
    playerIndex: 1,
  });
  const connection = await join();
  change({ lobbyId: "..", selectedGame: propose("1") });
  await waitUntil(() => connection.received.length === 1);
  // Index 1 is this player here. With the report listed, the messages that follow can come just
  // from the transfer.
  change(say("missingRom"));
  const grant = { ...offer, relayUrl: server.address };
  // Nobody asked for another file.
  connection.send({
    grant: { ...grant, sha256: digest("evil") },
    type: "romTransferDownloadReady",
  });
  connection.send({ grant, type: "romTransferDownloadReady" });
  // One report from before and two after the failed download. The grant with the other digest is
  // dropped before a download begins, so it adds none.
  await waitUntil(() => connection.received.length === 3);
  // The server has no reply for this transfer, and the guest passes the reason on to the lobby as
  // the detail of its report.
  const reason = "File relay request failed: 404";
  expect(listReceived(connection).slice(1)).toMatchObject([
    { detail: null, status: "unknown" },
    { detail: reason, status: "missingRom" },
  ]);
  expect(coordinator.getSnapshot().transferProgress).toMatchObject({ phase: "failed" });
  // Neither grant leaves anything behind: one is refused, the other fails.
  expect(await readdir(relayFolder)).toEqual([]);
});

it("asks again for a ROM that may have been offered while the line was broken", async () => {
  const { change, join, server, welcome } = await startScriptedLobby({ playerIndex: 1 });
  // The application may have been started anew since.
  change({ selectedGame: propose("1"), ...say("missingRom") });
  const connection = await join();
  const seeReports = async (count: number) => {
    // Each report that asks again is a pair of messages, "unknown" and then "missingRom", so three
    // reports make six.
    await waitUntil(() => connection.received.length === 2 * count);
    const reports = listReceived(connection).map(({ status }) => status);
    expect(reports).toEqual(Array(count).fill(["unknown", "missingRom"]).flat());
  };
  // The relay already lists "missingRom" for this player, yet joining makes the guest say it
  // again.
  await seeReports(1);
  welcome(connection);
  // No download is running, so the second welcome makes the guest ask once more.
  await seeReports(2);
  // The relay drops what is said of the choice before.
  change({ gameReadiness: [], selectedGame: propose("2") });
  await seeReports(3);

  // What is on its way serves the next choice of the same game, too.
  server.replies["GET /v1/transfers/t/status"] = { ...offer, status: "uploading" };
  connection.send({
    grant: { ...offer, relayUrl: server.address },
    type: "romTransferDownloadReady",
  });
  // The digest is the same, so the running download isn't ended by the new proposal.
  change({ selectedGame: propose("3") });
  await waitUntil(() => connection.received.length > 6);
  // Index 6 is the first message after the three pairs. As a ROM is on its way, "missingRom" comes
  // without an "unknown" before it, which would ask the host for another transfer.
  expect(listReceived(connection)[6]).toMatchObject({ proposalId: "3", status: "missingRom" });
});

it("keeps a lent ROM as long as it may be played", async () => {
  const { coordinator, join, relayFolder, setRoomPhase } = await startScriptedLobby();
  // Stands in the place where a ROM lent in this lobby would be kept.
  await writeFiles(relayFolder, { "lobby-1/1/t/payload.rom": "rom" });
  const listLobbies = () => readdir(relayFolder);
  await join();
  setRoomPhase("playing");
  // The game is still being played from the lent file, so leaving the lobby mustn't remove it.
  coordinator.leaveLobby({});
  expect(await listLobbies()).toEqual(["lobby-1"]);
  // The player comes back to the lobby, whose game then ends.
  await join();
  // Now it is the other way round: the game has ended, but the player is still in the lobby. The
  // files go once both are over.
  setRoomPhase("closed");
  expect(await listLobbies()).toEqual(["lobby-1"]);
  coordinator.leaveLobby({});
  // Leaving doesn't wait for the removal, hence the polling.
  await expect.poll(listLobbies).toEqual([]);
});

it("removes what was forgotten for a day", async () => {
  const { relayFolder: folder, storage } = await startScriptedLobby();
  await storage.cleanupStaleTransfers(); // there is no such folder yet
  await writeFiles(folder, {
    "a/1/old/payload.rom": "",
    "b/1/old/payload.part": "",
    "b/1/new/manifest.json": "",
    "a file": "",
  });
  await mkdir(path.join(folder, "empty"));
  // File times are given in seconds: 24 hours are 86,400. The clean-up runs a moment later, so
  // these entries are just over a day old.
  const hoursAgo = (hours: number) => Date.now() / 1_000 - hours * 3_600;
  // The folders are set back as well, since writing the files has just given them a new time.
  for (const name of ["a/1/old/payload.rom", "a/1/old", "b/1/old/payload.part", "b/1/old"]) {
    await utimes(path.join(folder, name), hoursAgo(24), hoursAgo(24));
  }
  await utimes(path.join(folder, "b/1/new/manifest.json"), hoursAgo(23), hoursAgo(23));
  await storage.cleanupStaleTransfers();
  expect(Object.keys(await readFiles(folder))).toEqual(["a file", "b/1/new/manifest.json"]);
  // Folders left without content go too, as "a" and "empty" do. "b" stays for its newer transfer,
  // and a plain file is left alone.
  expect((await readdir(folder)).sort()).toEqual(["a file", "b"]);
});
