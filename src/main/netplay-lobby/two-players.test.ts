/*
 * Plays a host and a guest through whole lobby sessions, with local services, files on disk and a
 * line for each player that can be slowed, cut and mended. Each test starts from the same pair:
 * the host has opened a public lobby, and the guest is still outside. The guest's library names a
 * game whose file doesn't exist yet, so a test decides by writing that file when a loan stops
 * being needed. Checks look either at the current snapshot or at the list of those shown so far,
 * because a phase can pass unseen between two polls.
 */
import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { startLocalServices } from "@retrovane/local-services";
import { SignedInstallation } from "@retrovane/local-services/testing/signed-installation";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopNetplayLobbyStateSnapshot } from "@retrovane/shared/netplay";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { createTestGame } from "../netplay/testing/test-games.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { startLobbyPlayer } from "./testing/lobby-player.ts";

/**
 * Four bytes 500,000 times make 2,000,000 bytes. At the 200,000 bytes per second used below that
 * takes about ten seconds, which leaves time to step in halfway.
 */
const rom = "rom ".repeat(500_000);

let services: Awaited<ReturnType<typeof startLocalServices>>;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  services = await startLocalServices();
  // Hooks for a test's end run in reverse order, so the players, who register later, leave while
  // the services still run.
  onTestFinished(() => services.stop());
});

async function startPlayer(gamerTag: string, games?: LibraryGame[]) {
  // With a line for each player, a test can slow or cut one and leave the other alone.
  const line = await services.openLine();
  const installation = await new SignedInstallation().register(services.address);
  const signer: DesktopRequestSigner = {
    createHeaders: (method, pathAndQuery, body) =>
      installation.headersFor(method, pathAndQuery, Buffer.from(body).toString()),
  };
  const relayBaseUrl = line.address;
  const player = await startLobbyPlayer({ gamerTag, games, relayBaseUrl, signer });
  const shown: DesktopNetplayLobbyStateSnapshot[] = [];
  // Subscribed before the player enters a lobby, so the list has the session's history from its
  // beginning.
  player.coordinator.subscribe((snapshot) => shown.push(snapshot));
  return {
    ...player,
    line,
    shown,
    // Looks at the present state only and can miss a short phase. A truthy value is enough, so a
    // test may simply return a path or a field.
    see: (isThere: (snapshot: DesktopNetplayLobbyStateSnapshot) => unknown) =>
      expect.poll(() => isThere(player.coordinator.getSnapshot())).toBeTruthy(),
    /** Also what shows for a moment alone. */
    seePassing: (isThere: (snapshot: DesktopNetplayLobbyStateSnapshot) => unknown) =>
      expect.poll(() => shown.some(isThere)).toBeTruthy(),
  };
}

async function startHostAndGuest() {
  // The second file starts with six more bytes, so it differs from the first in both content and
  // size.
  const folder = await createTestFolder({ "game.sfc": rom, "other.sfc": `other ${rom}` });
  const listGames = (names: string[]) =>
    names.map((id) => createTestGame(path.join(folder, `${id}.sfc`), { id }));
  const host = await startPlayer("Ann", listGames(["game", "other"]));
  // The folder above gets no file of this name. Until a test writes one, the guest has nothing
  // that matches the host's game.
  const guest = await startPlayer("Bob", listGames(["own copy"]));
  const { inviteCode } = await host.coordinator.createLobby({ visibility: "public" });
  if (!inviteCode) throw new Error("The lobby has no code.");
  return { folder, guest, host, inviteCode };
}

it("two players meet, lend a game, play it, and come back", async () => {
  const { guest, host, inviteCode } = await startHostAndGuest();
  // The code must be found in small letters too, and a look at the lobby must leave the guest
  // idle.
  const preview = await guest.coordinator.previewLobby({ inviteCode: inviteCode.toLowerCase() });
  expect(preview.lobby.players[0]).toMatchObject({ displayName: "Ann", role: "host" });
  expect(guest.coordinator.getSnapshot().phase).toBe("idle");
  await guest.coordinator.joinLobby({ inviteCode });
  await host.see(({ lobby }) => lobby?.players[1]?.displayName === "Bob");

  await host.coordinator.selectLibraryGame({ libraryGameId: "game", startStateLabel: "Slot 3" });
  await guest.see((snapshot) => snapshot.selectedTemporaryRomFilePath);
  const { lobby, selectedTemporaryRomFilePath } = guest.coordinator.getSnapshot();
  expect(await readFile(String(selectedTemporaryRomFilePath), "utf8")).toBe(rom);
  expect(lobby?.selectedGame?.game.startStateLabel).toBe("Slot 3");
  // The set drops repeats but keeps the order of first appearance. Many reports of one phase count
  // once, and the sequence of phases is still checked.
  const phases = ({ shown }: typeof guest) => [
    ...new Set(shown.flatMap(({ transferProgress }) => transferProgress?.phase ?? [])),
  ];
  expect(phases(guest)).toEqual(["validating", "downloading", "complete"]);
  expect(phases(host)).toEqual(["validating", "uploading", "complete"]);

  const proposalId = String(lobby?.selectedGame?.proposalId);
  for (const { coordinator } of [guest, host]) {
    coordinator.setGameReadiness({ detail: null, proposalId, status: "ready" });
  }
  await host.see(
    (snapshot) =>
      snapshot.lobby?.gameReadiness?.filter(({ status }) => status === "ready").length === 2,
  );
  expect((await guest.coordinator.sendChat({ body: "Go!" })).chatMessages).toHaveLength(1);
  await host.see(({ chatMessages }) => chatMessages[0]?.body === "Go!");

  // The guest's view is awaited after each step, before the host takes the next one; otherwise a
  // later state could replace the one being checked.
  host.coordinator.launchGame({ proposalId });
  await guest.see((snapshot) => snapshot.lobby?.pendingLaunch?.status === "preparing");
  host.coordinator.publishGameRoom({ proposalId, roomInviteCode: "ROOM-01" });
  await guest.see((snapshot) => snapshot.lobby?.pendingLaunch?.roomInviteCode === "ROOM-01");
  host.coordinator.returnToLobby({ proposalId });
  await guest.see((snapshot) => snapshot.lobby?.pendingLaunch === null);

  // Another start of the same game is another proposal, but the ROM is there already.
  await host.coordinator.selectLibraryGame({ libraryGameId: "game" });
  // Both conditions are needed: the path was already there before this choice, so only the new
  // proposal id shows that the choice has arrived.
  await guest.see(
    (snapshot) =>
      snapshot.lobby?.selectedGame?.proposalId !== proposalId &&
      snapshot.selectedTemporaryRomFilePath === selectedTemporaryRomFilePath,
  );
  guest.coordinator.leaveLobby({});
  await host.see((snapshot) => !snapshot.lobby?.players[1]?.occupied);
  // Not even the lobby's empty folder may remain. The relay folder itself has to, since reading a
  // missing one would fail.
  await expect.poll(() => readdir(guest.relayFolder)).toEqual([]);
});

it("the host's last choice arrives, whatever was lent before, and nothing twice", async () => {
  const { folder, guest, host, inviteCode } = await startHostAndGuest();
  // Whatever is on its way when a transfer ends may still arrive: that isn't all of it.
  await writeFile(path.join(folder, "game.sfc"), rom.repeat(2));
  await guest.coordinator.joinLobby({ inviteCode });
  for (const { line } of [guest, host]) line.conditions = { bytesPerSecond: 200_000 };
  const select = (libraryGameId: string, startStateLabel?: string) =>
    host.coordinator.selectLibraryGame({ libraryGameId, startStateLabel });
  const seeUpload = () =>
    host.see(({ transferProgress }) => transferProgress?.phase === "uploading");
  await select("game");
  await seeUpload();
  await select("other");
  await select("game", "Slot 1");
  await seeUpload();
  await select("game", "Slot 2");
  // Only the host's line is freed. The guest's stays slow, so that the choice of "Slot 3" falls
  // into the middle of the download.
  host.line.conditions = {};
  await guest.see(({ transferProgress }) => transferProgress?.phase === "downloading");
  await select("game", "Slot 3");
  guest.line.conditions = {};
  await guest.see((snapshot) => snapshot.selectedTemporaryRomFilePath);
  const { lobby, selectedTemporaryRomFilePath } = guest.coordinator.getSnapshot();
  expect(lobby?.selectedGame?.game.startStateLabel).toBe("Slot 3");
  expect(path.basename(String(selectedTemporaryRomFilePath))).toBe("payload.sfc");
  const uploads = host.shown.flatMap(({ transferProgress }) => transferProgress?.transferId ?? []);
  // Five choices may show only two transfers: another slot for a game that is on its way must not
  // send it again. The set is needed because one transfer reports its progress many times.
  expect(new Set(uploads).size).toBe(2);
});

it.each(["guest", "host"] as const)(
  "a loan that fails at the %s is forgotten once the guest has a copy, and told of without places",
  async (side) => {
    const { folder, inviteCode, ...players } = await startHostAndGuest();
    const { guest, host } = players;
    await host.coordinator.selectLibraryGame({ libraryGameId: "game" });
    // The host's file goes after the choice, so choosing works and reading it for the loan
    // doesn't. On the guest's side a plain file takes the place of the relay folder, and no folder
    // can be made below it.
    if (side === "host") await rm(path.join(folder, "game.sfc"));
    else await writeFiles(guest.folder, { "managed-library/.netplay-relay": "in the way" });
    await guest.coordinator.joinLobby({ inviteCode });
    const { see, shown } = players[side];
    await see(({ transferProgress }) => transferProgress?.phase === "failed");
    await writeFile(path.join(folder, "own copy.sfc"), rom);
    // Writing the file alone tells the guest nothing; this makes it look at its library again.
    guest.libraryChanges.notify();
    await see(({ transferProgress }) => transferProgress === null);
    expect(guest.coordinator.getSnapshot().selectedLocalLibraryGameId).toBe("own copy");
    // A failure has to show a message that starts with a capital letter, and nothing the host was
    // shown may contain the path of the temporary folder.
    expect(JSON.stringify(shown)).toMatch(/"errorMessage":"[A-Z]/);
    expect(JSON.stringify(host.shown)).not.toContain(tmpdir());
  },
);

it("a loan that nobody needs any longer keeps nobody waiting", async () => {
  const { folder, guest, host, inviteCode } = await startHostAndGuest();
  await guest.coordinator.joinLobby({ inviteCode });
  host.line.conditions = { bytesPerSecond: 200_000 };
  await host.coordinator.selectLibraryGame({ libraryGameId: "game" });
  await host.see(({ transferProgress }) => transferProgress);
  await writeFile(path.join(folder, "own copy.sfc"), rom);
  guest.libraryChanges.notify();
  await host.see(({ transferProgress }) => transferProgress === null);
  const phases = host.shown.map(({ transferProgress }) => transferProgress?.phase);
  // Progress going back to null doesn't tell a dropped loan from a finished one. The history does:
  // it must never have been complete.
  expect(phases).not.toContain("complete");
});

it("a game that failed to arrive three times is lent anew once it is chosen again", async () => {
  const { guest, host, inviteCode } = await startHostAndGuest();
  const obstacle = path.join(guest.folder, "managed-library", ".netplay-relay");
  await writeFiles(guest.folder, { "managed-library/.netplay-relay": "in the way" });
  await guest.coordinator.joinLobby({ inviteCode });
  await host.coordinator.selectLibraryGame({ libraryGameId: "game" });
  // Counts transfers, not snapshots, since one failed transfer can appear in several of them.
  const countFailures = () => {
    const progress = guest.shown.flatMap(({ transferProgress }) => transferProgress ?? []);
    const failed = progress.filter(({ phase }) => phase === "failed");
    return new Set(failed.map(({ transferId }) => transferId)).size;
  };
  await expect.poll(countFailures).toBe(3);
  // The obstacle goes before the new choice, so that the loan which follows can make its folders.
  await rm(obstacle);
  await host.coordinator.selectLibraryGame({ libraryGameId: "game", startStateLabel: "Slot 1" });
  await guest.see((snapshot) => snapshot.selectedTemporaryRomFilePath);
});

it("a ROM arrives although the line breaks halfway", async () => {
  const { guest, host, inviteCode } = await startHostAndGuest();
  await guest.coordinator.joinLobby({ inviteCode });
  guest.line.conditions = { bytesPerSecond: 200_000 };
  await host.coordinator.selectLibraryGame({ libraryGameId: "game" });
  await guest.see(({ transferProgress }) => transferProgress?.phase === "downloading");
  // The line stays cut until it is mended below. The failure is therefore seen while it is down,
  // and the ROM can arrive only afterwards.
  guest.line.cut("error", Infinity);
  await guest.see(({ transferProgress }) => transferProgress?.phase === "failed");
  // Full speed returns before the line does, so the rest doesn't have to pass at the slow rate.
  guest.line.conditions = {};
  guest.line.mend();
  await guest.see((snapshot) => snapshot.selectedTemporaryRomFilePath);
});

it("a guest who was away when the ROM was offered gets it all the same", async () => {
  const { guest, host, inviteCode } = await startHostAndGuest();
  await guest.coordinator.joinLobby({ inviteCode });
  host.line.conditions = { bytesPerSecond: 200_000 };
  await host.coordinator.selectLibraryGame({ libraryGameId: "game" });
  await host.see(({ transferProgress }) => transferProgress?.phase === "uploading");
  // Cut while the host is still sending slowly, so the guest is gone before the upload is
  // complete. Only then may the host's line run at full speed.
  guest.line.cut("error", Infinity);
  host.line.conditions = {};
  // Searches the history, because the completed phase may show only for a moment.
  await host.seePassing(({ transferProgress }) => transferProgress?.phase === "complete");
  // Makes sure that the guest really was away when the upload ended; otherwise the wait below
  // would prove nothing.
  expect(guest.coordinator.getSnapshot().connected).toBe(false);
  guest.line.mend();
  await expect
    .poll(() => guest.coordinator.getSnapshot().selectedTemporaryRomFilePath)
    .toBeTruthy();
});

it("a player who is cut off finds back, and the host's leave ends it for all", async () => {
  const { guest, host, inviteCode } = await startHostAndGuest();
  // One entry for each update of the public list, holding the names of the hosts. The last entry
  // is the list as it stands.
  const lists: string[][] = [];
  guest.directory.subscribe((lobbies) => lists.push(lobbies.map(({ hostedBy }) => hostedBy)));
  await guest.directory.start();
  await expect.poll(() => lists.at(-1)).toEqual(["Ann"]);
  await guest.coordinator.joinLobby({ inviteCode });
  guest.line.cut("error", Infinity);
  // The break has to be seen before the line is mended, or the wait for "connected" could be met
  // by the state from before it.
  await guest.see(({ phase }) => phase === "reconnecting");
  guest.line.mend();
  await guest.see(({ phase }) => phase === "connected");
  // The host must see the guest's return too, so that its leave reaches a guest who is back.
  await host.see(({ lobby, phase }) => phase === "connected" && lobby?.players[1]?.connected);
  host.coordinator.leaveLobby({});
  await guest.see(({ phase }) => phase === "closed");
  // The guest keeps its last record of the lobby after the end, now with the status closed, so the
  // reason can still be shown.
  const { errorMessage, lobby } = guest.coordinator.getSnapshot();
  expect({ errorMessage, status: lobby?.status }).toEqual({
    errorMessage: "Lobby closed.",
    status: "closed",
  });
  await expect.poll(() => lists.at(-1)).toEqual([]);
  // The hook in startLobbyPlayer only leaves the lobby, so the directory that this test started is
  // stopped here.
  guest.directory.stop();
});
