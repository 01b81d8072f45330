/*
 * Starts the real local services for each test and talks to them as programs of players would,
 * over HTTP and WebSockets. The setup registers three installations, lets the first create a
 * public lobby and the second join it, and leaves the third for whoever a test needs besides. What
 * players say is answered only through messages that arrive later, so the tests poll the state
 * that each scripted player has gathered before they go on.
 */
import { createHash, randomBytes } from "node:crypto";
import { once } from "node:events";
import { FileRelayHttpClient } from "@retrovane/file-relay-sdk";
import {
  createLobbyRequest,
  joinLobbyRequest,
  type NetplayLobbyPlace,
  type NetplayLobbyServerMessage,
  NetplayWebSocketEndpoint,
} from "@retrovane/netplay-sdk";
import type { LobbyGameCandidate } from "@retrovane/shared/netplay";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import { type LocalServices, startLocalServices } from "../index.ts";
import { ScriptedLobbyPlayer } from "../testing/scripted-lobby-player.ts";
import { SignedInstallation } from "../testing/signed-installation.ts";

/**
 * The lending test cuts this into two pieces at the granted chunk size, so it must be longer than
 * one chunk and no longer than two.
 */
const rom = randomBytes(1_500_000);
/**
 * Hash and size come from `rom` itself, because the lobby hands both to the file relay when the
 * game is lent.
 */
const game: LobbyGameCandidate = {
  contentSha256: createHash("sha256").update(rom).digest("hex"),
  coreId: "snes9x",
  romSizeBytes: rom.length,
  systemId: "snes",
  title: "Game",
};
/**
 * The epoch that a lobby's view carries for as long as it lives.
 */
const lobbyEpoch = 1;

let services: LocalServices;
let installations: SignedInstallation[];
let hostPlace: NetplayLobbyPlace;
let guestPlace: NetplayLobbyPlace;
let host: ScriptedLobbyPlayer;
let guest: ScriptedLobbyPlayer;

// The order matters: the first to join gets the host's place, so Ann must have hers before Bob
// asks. Both have entered by the end, so tests can speak at once.
beforeEach(async () => {
  services = await startLocalServices();
  onTestFinished(() => services.stop());
  installations = await Promise.all(
    [1, 2, 3].map(() => new SignedInstallation().register(services.address)),
  );
  const request = createLobbyRequest({ displayName: "Ann", visibility: "public" });
  hostPlace = await createClient(0).createLobby(request);
  host = createPlayer(0);
  await host.enter(hostPlace);
  guestPlace = await createClient(1).joinLobby(
    hostPlace.lobby.inviteCode,
    joinLobbyRequest({ displayName: "Bob" }),
  );
  guest = createPlayer(1);
  await guest.enter(guestPlace);
});

const installationOf = (index: number) => installations[index] as SignedInstallation;
const createClient = (index: number) => installationOf(index).createRestClient(services.address);
const createPlayer = (index: number) =>
  new ScriptedLobbyPlayer(services.address, installationOf(index));

/**
 * Returns once the guest has heard of the new proposal. `?? before` keeps a missing id from
 * passing for a change.
 */
async function choose(chosen = game): Promise<string> {
  const before = host.machine.state.lobby?.selectedGame?.proposalId;
  host.say({ game: chosen, lobbyEpoch, type: "selectGame" });
  const readProposal = () => guest.machine.state.lobby?.selectedGame?.proposalId ?? before;
  await expect.poll(readProposal).not.toBe(before);
  return readProposal() as string;
}

test("players meet, talk, choose a game and find its room, and come back", async () => {
  expect(guest.machine.state.lobby?.players).toMatchObject([
    { connected: true, displayName: "Ann" },
    { connected: true, displayName: "Bob" },
  ]);
  // The chat message goes to its sender too, so both machines are expected to hold it.
  guest.say({ body: "Hello", lobbyEpoch, type: "chat" });
  for (const { machine } of [host, guest]) {
    await expect.poll(() => machine.state.chatMessages).toMatchObject([{ body: "Hello" }]);
  }
  // The second choice replaces the first and gets an id of its own; what follows must name that
  // one to be heard.
  await choose({ ...game, title: "Another" });
  const proposalId = await choose();
  const ready = { detail: null, lobbyEpoch, proposalId, status: "ready" } as const;
  guest.say({ ...ready, type: "setGameReadiness" });
  await expect.poll(() => host.machine.state.lobby?.gameReadiness).toHaveLength(1);
  // Dropped, since only the host may launch.
  guest.say({ lobbyEpoch, proposalId, type: "launchGame" });
  host.say({ lobbyEpoch, proposalId, type: "launchGame" });
  await expect.poll(() => guest.machine.state.lobby?.pendingLaunch?.status).toBe("preparing");
  // Also dropped: while the launch is still being prepared, only the host may call it off.
  // Otherwise the room published next would find no launch to belong to.
  guest.say({ lobbyEpoch, proposalId, type: "returnToLobby" });
  host.say({ lobbyEpoch, proposalId, roomInviteCode: "ABCD-EF", type: "publishGameRoom" });
  await expect
    .poll(() => guest.machine.state.lobby?.pendingLaunch)
    .toMatchObject({ roomInviteCode: "ABCD-EF", status: "ready" });
  // Now that the room is ready, either player may end the launch. Whichever message comes second
  // finds none pending and is ignored.
  for (const player of [guest, host]) player.say({ lobbyEpoch, proposalId, type: "returnToLobby" });
  await expect.poll(() => host.machine.state.lobby?.pendingLaunch).toBeNull();
  // Messages out of turn are dropped silently, so neither player has seen an error.
  expect([host, guest].map(({ machine }) => machine.state.lastError)).toEqual([null, null]);
});

test("lends a game to a player who lacks it, once all of it has come", async () => {
  const proposalId = await choose();
  host.say({ lobbyEpoch, proposalId, receiverPlayerIndex: 1, type: "requestRomTransfer" });
  const findGrant = (player: ScriptedLobbyPlayer) =>
    player.heard.find((message) => "grant" in message) as
      | Extract<NetplayLobbyServerMessage, { grant: unknown }>
      | undefined;
  await expect.poll(() => findGrant(host)?.type).toBe("romTransferUploadGranted");
  const upload = findGrant(host)?.grant;
  if (!upload) throw new Error("Nothing was granted.");
  const client = new FileRelayHttpClient({ baseUrl: upload.relayUrl, fetchImpl: fetch });
  const pieces = [rom.subarray(0, upload.chunkSizeBytes), rom.subarray(upload.chunkSizeBytes)];
  for (const [chunkIndex, bytes] of pieces.entries()) {
    // Checked before each of the two uploads: the guest must hear nothing while a piece is still
    // to come.
    expect(findGrant(guest)).toBeUndefined();
    await client.uploadChunk({ ...upload, bytes: new Uint8Array(bytes), chunkIndex });
  }
  await expect.poll(() => findGrant(guest)?.grant.role).toBe("download");
  // The poll above has seen the grant, so the fallback only satisfies the type checker.
  const download = findGrant(guest)?.grant ?? upload;
  expect((await client.getTransferStatus(download.transferId, download.token)).status).toBe(
    "ready",
  );
  // Both pieces are fetched at once; `Promise.all` keeps them in order for joining.
  const received = [0, 1].map((chunkIndex) => client.downloadChunk({ ...download, chunkIndex }));
  expect(Buffer.concat(await Promise.all(received)).equals(rom)).toBe(true);
  // The host's token serves for uploading and is turned away here.
  await expect(client.downloadChunk({ ...upload, chunkIndex: 0 })).rejects.toThrow("401");
});

test("keeps the place of a player whose line broke, and closes when the host leaves", async () => {
  // This reason isn't among those that mean leaving, so the guest's place stays taken while the
  // socket is gone.
  guest.close("heartbeat-failed");
  const readStatus = () => host.machine.state.lobby?.players[1]?.status;
  await expect.poll(readStatus).toBe("reconnecting");
  const { inviteCode } = hostPlace.lobby;
  // A third installation finds both places taken, although one of the players is away.
  await expect(createClient(2).joinLobby(inviteCode, joinLobbyRequest())).rejects.toThrow("400");
  // The same installation gets its old place back, with the token it already had.
  expect(await createClient(1).joinLobby(inviteCode, joinLobbyRequest())).toMatchObject({
    playerIndex: 1,
    resumeToken: guestPlace.resumeToken,
  });
  await guest.enter(guestPlace);
  await expect.poll(readStatus).toBe("connected");
  // This reason does mean leaving, and a lobby doesn't outlive its host's departure.
  host.close("lobby-left");
  await expect.poll(() => guest.machine.state.lastError?.message).toBe("Lobby closed.");
  // The host returns with the old ticket, whose token no longer fits a place. The answer's epoch
  // is the ticket's 1 plus 1.
  const late = createPlayer(0);
  await late.enter(hostPlace);
  expect(late.heard).toMatchObject([{ lobbyEpoch: 2, type: "lobbyClosed" }]);
});

test("shows who looks for players, and every change", async () => {
  const endpoint = new NetplayWebSocketEndpoint(installationOf(2));
  const { headers, pathAndQuery } = await endpoint.publicLobbiesRequest();
  const viewer = new WebSocket(`${services.address.replace("http", "ws")}${pathAndQuery}`, {
    headers,
  });
  const lists: unknown[][] = [];
  viewer.on("message", (data) => lists.push(JSON.parse(String(data)).lobbies));
  // The listener above was added first, so the first list is stored by the time this wait ends.
  await once(viewer, "message");
  // Two places less two players leave no open slot.
  expect(lists[0]).toMatchObject([{ hostedBy: "Ann", openSlots: 0, status: "waitingForGame" }]);
  await choose();
  await expect.poll(() => lists.at(-1)).toMatchObject([{ selectedGame: { title: "Game" } }]);
  // With no idle time allowed, the next regular check closes the lobby, and an emptied lobby is no
  // longer public.
  Object.assign(services.relay.switches, { lobbyUnusedMs: 0 });
  await expect.poll(() => lists.at(-1)).toEqual([]);
  expect(guest.machine.state.lastError?.message).toBe("Lobby closed due to inactivity.");
});

test("players of a lobby with voice get a pass each, and a new one when they ask", async () => {
  const voice = { enabled: true, mode: "pushToTalk" } as const;
  const place = await createClient(2).createLobby(
    createLobbyRequest({ displayName: "Cid", voice }),
  );
  const player = createPlayer(2);
  await player.enter(place);
  const { privateGrant, roomAvailable } = player.machine.state.voice;
  // The first place has index 0 and is counted from one here, hence `p1`.
  const participantIdentity = `lobby-${place.lobby.lobbyId}-p1`;
  expect(roomAvailable).toBe(true);
  expect(privateGrant).toMatchObject({ mode: "pushToTalk", participantIdentity });
  player.say({ lobbyEpoch, type: "refreshVoiceToken" });
  await expect
    .poll(() => player.machine.state.voice.privateGrant?.token)
    .not.toBe(privateGrant?.token);
  // Ann's lobby was created without voice, so it has no voice room.
  expect(host.machine.state.voice.roomAvailable).toBe(false);
});
