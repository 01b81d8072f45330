/*
 * Plays whole games between two scripted players against local services that are started for each
 * test. Before a test, two installations are registered and the host's opens a room;
 * `playTogether` then connects both players, and `expectEqualPlay` waits until they are further on
 * and compares a state that both have kept. Trouble comes from the relay's switches, from the
 * players themselves or from a slow line. What a player has heard, in order, shows how the relay
 * dealt with it.
 */
import type { NetplaySessionDescriptor } from "@retrovane/shared/netplay";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { type LocalServices, startLocalServices } from "../index.ts";
import { ScriptedPlayer } from "../testing/scripted-player.ts";
import { SignedInstallation } from "../testing/signed-installation.ts";

let services: LocalServices;
let inviteCode: string;
let hostInstallation: SignedInstallation;
let guestInstallation: SignedInstallation;

beforeEach(async () => {
  services = await startLocalServices();
  // Registered right after the start, so the services stop even if the rest of the setup fails.
  onTestFinished(() => services.stop());
  const register = () => new SignedInstallation().register(services.address);
  [hostInstallation, guestInstallation] = await Promise.all([register(), register()]);
  const { room } = await hostInstallation
    .createRestClient(services.address)
    .createRoom({ desktopProtocolVersion: 4, session });
  inviteCode = room.inviteCode;
  expect(room).toMatchObject({ pause: null, status: "waitingForGuest" });
});

/**
 * `beforeEach` reads this only when a test begins, by which time the whole module has run, so it
 * may stand below it.
 */
const session: NetplaySessionDescriptor = {
  controller: { inputDelayFrames: 3 },
  core: { coreId: "snes9x", coreName: "snes9x", coreOptionsSha256: "", coreVersion: "1" },
  game: { contentKey: "snes-1", romSha256: "a".repeat(64), systemId: "snes", title: "Game" },
  hostAppVersion: "1.0.0",
  voice: null,
};

type Options = Partial<ConstructorParameters<typeof ScriptedPlayer>[0]>;

/**
 * The options come last and win over the defaults, so a test can put another installation or
 * address behind a role.
 */
function createPlayer(role: "host" | "guest", options: Options = {}): ScriptedPlayer {
  const installation = role === "host" ? hostInstallation : guestInstallation;
  const { address } = services;
  const player = new ScriptedPlayer({ address, installation, inviteCode, role, ...options });
  onTestFinished(() => player.close("leave-room"));
  return player;
}

async function playTogether(options: Options = {}): Promise<[ScriptedPlayer, ScriptedPlayer]> {
  const [host, guest] = [createPlayer("host", options), createPlayer("guest", options)];
  await host.connect();
  await guest.connect();
  return [host, guest];
}

/** Both play on, and their states stay equal: a difference would be repaired, and heard. */
async function expectEqualPlay(players: ScriptedPlayer[], frames = 200): Promise<void> {
  const framesOf = () => players.map(({ game }) => game.frame);
  // Counted from the player who is ahead: at frames 500 and 503 the goal is 703, and the slower
  // one has to pass it too.
  const goal = Math.max(...framesOf()) + frames;
  await expect.poll(() => Math.min(...framesOf())).toBeGreaterThan(goal);
  const [host, guest] = players.map(({ game }) => game.keptStates);
  // The players needn't have kept the same frames, so only those that both have can be compared.
  const hashed = [...(host ?? [])].filter(([frame]) => guest?.has(frame));
  // Compares the last shared frame. If there is none, the left side is undefined and the check
  // fails.
  expect(hashed.at(-1)).toEqual([hashed.at(-1)?.[0], guest?.get(hashed.at(-1)?.[0] ?? 0)]);
}

test("brings two players to one state and plays on from it, with a code that lacks its dash", async () => {
  // The relay has to find the room by the code as people may type it: without the dash and in
  // small letters.
  inviteCode = inviteCode.replace("-", "").toLowerCase();
  const players = await playTogether();
  // Changed on the host's side alone, so equal play shows that the guest has taken the host's
  // state.
  players[0].game.state = 77;
  await expectEqualPlay(players);
  // Heartbeat answers depend on timing, so they are left out. The rest must come in exactly this
  // order.
  expect(players[1].heard.filter((type) => type !== "heartbeatAck")).toEqual([
    "roomJoined",
    "compatibilityRequested",
    "roomStateChanged",
    "snapshotChunk",
    "snapshotComplete",
    "startSession",
  ]);
});

test("hands a large state over through the file relay", async () => {
  const players = await playTogether({ stateBytes: 9 * 1024 * 1024 });
  players[0].game.state = 77;
  await expectEqualPlay(players);
  expect(players[1].heard).toContain("snapshotFileRelayDownloadReady");
});

test("stops both games at one frame, until nobody holds the pause", async () => {
  const players = await playTogether();
  const [host, guest] = players;
  await expectEqualPlay(players);
  // The guest hears of it long after its frame: it can't have played past it.
  services.relay.switches.holdBack = (type, playerIndex) =>
    type === "sessionPauseScheduled" && playerIndex === 1 ? 300 : 0;
  host.say({ localFrame: 0, reason: "menu", requestId: "1", type: "requestSessionPause" });
  await expect.poll(() => host.machine.state.room?.status).toBe("paused");
  expect(guest.game.frame).toBe(host.game.frame);
  guest.say({ localFrame: 0, reason: "menu", requestId: "2", type: "requestSessionPause" });
  await expect.poll(() => host.machine.pause.current()?.holders).toHaveLength(2);
  // The host lets go twice, but the second time must not count for the guest, whose hold keeps the
  // game paused.
  host.say({ reason: "menu", requestId: "3", sequence: 1, type: "requestSessionResume" });
  host.say({ reason: "menu", requestId: "4", sequence: 1, type: "requestSessionResume" });
  await expect.poll(() => guest.machine.pause.current()?.holders).toHaveLength(1);
  expect(guest.machine.state.room?.status).toBe("paused");
  guest.say({ reason: "menu", requestId: "5", sequence: 1, type: "requestSessionResume" });
  await expectEqualPlay(players);
  expect(host.machine.state.room).toMatchObject({ pause: null, status: "playing" });
});

test("a pause that is let go before it is reached is reached first", async () => {
  const players = await playTogether();
  const [host] = players;
  await expectEqualPlay(players);
  host.say({ localFrame: 0, reason: "menu", requestId: "1", type: "requestSessionPause" });
  // Sent at once, while the stop is still some frames away. Sequence 1 is the first pause of the
  // session.
  host.say({ reason: "menu", requestId: "2", sequence: 1, type: "requestSessionResume" });
  await expect.poll(() => host.heard).toContain("sessionResumeScheduled");
  await expectEqualPlay(players);
});

test("repairs a state that was damaged on its way", async () => {
  // Set before the players connect, so that it is there when the first state is handed over.
  services.relay.switches.stateDamage.isWanted = true;
  const players = await playTogether({ stateBytes: 4 });
  await expect.poll(() => players[1].heard).toContain("stateHashMismatch");
  await expectEqualPlay(players);
  // The session began with epoch 1, and one repair makes it 2.
  expect(players[1].machine.state.sessionEpoch).toBe(2);
});

test.each([
  ["with its ticket", true],
  ["as the same installation", false],
])(
  "a player whose line broke comes back %s, and both go on from one state",
  async (_how, withTicket) => {
    const players = await playTogether();
    const [host, guest] = players;
    await expectEqualPlay(players);
    const token = guest.machine.reconnectTokens.current()?.resumeToken;
    guest.cut();
    await expect.poll(() => host.machine.state.room?.status).toBe("recovering");
    await guest.connect({ withTicket });
    await expectEqualPlay(players);
    // The token belongs to the place, which the guest kept while its line was broken.
    expect(guest.machine.reconnectTokens.current()?.resumeToken).toBe(token);
    // Once more, while its old socket still counts as open.
    await guest.connect({ withTicket });
    await expectEqualPlay(players);
    // One recovery for the cut line and one for the replaced socket, which takes the epoch from 1
    // to 3.
    expect(host.heard.filter((type) => type === "recoveryResyncRequired")).toHaveLength(2);
    expect(host.machine.state).toMatchObject({ room: { status: "playing" }, sessionEpoch: 3 });
  },
);

test("notices a silent line, and keeps its place for a while", async () => {
  const players = await playTogether();
  const [host, guest] = players;
  await expectEqualPlay(players);
  // Shortened only once both play, so that connecting still has the usual limits. The silence is
  // noticed first, and the place is given up half a second later.
  Object.assign(services.relay.switches, { longestSilenceMs: 5_000, placeKeptMs: 500 });
  guest.fallSilent();
  await expect.poll(() => host.heard).toContain("recoveryStarted");
  await expect.poll(() => host.heard).toContain("playerExited");
  await guest.connect();
  expect(guest.heard.at(-1)).toBe("Your place in this room has been given up.");
});

test("a player who leaves is gone at once, and who only reconnects is not", async () => {
  const [host, guest] = await playTogether();
  await expectEqualPlay([host, guest]);
  guest.close("reconnecting");
  await expect.poll(() => host.heard).toContain("recoveryStarted");
  // A new player object with the guest's installation, which knows nothing of the first one's
  // token, still gets the place.
  const next = createPlayer("guest");
  await next.connect();
  await expectEqualPlay([host, next]);
  host.close("reconnecting");
  await expect.poll(() => next.heard).toContain("recoveryStarted");
  next.close("leave-room");
  // The relay may not yet have dealt with the guest's leaving when the host returns, so the host
  // connects anew at each try until it is told.
  const comeBack = async () => {
    await host.connect();
    return host.heard.at(-1);
  };
  await expect.poll(comeBack).toBe("Player 2 left netplay.");
});

test("lets no third player in, and no two who would drift apart", async () => {
  const guest = createPlayer("guest", { fingerprint: { coreBuild: "other", desktopVersion: "2" } });
  const host = createPlayer("host");
  // Both connect at once, so the outcome can't depend on who comes first.
  await Promise.all([host.connect(), guest.connect()]);
  const sentence = "The players have different versions of the emulator for this game.";
  for (const { heard } of [host, guest]) await expect.poll(() => heard).toContain(sentence);
  const installation = await new SignedInstallation().register(services.address);
  // Neither role has room for a stranger, even though the two players in it couldn't start a game.
  for (const role of ["host", "guest"] as const) {
    const third = createPlayer(role, { installation });
    await third.connect();
    expect(third.heard).toEqual(["This room is full."]);
  }
});

test("chooses a longer input delay for a slow line, and survives its holes", async () => {
  const line = await services.openLine({ delayMs: 20, jitterMs: 5 });
  const players = await playTogether({ address: line.address, stateBytes: 1024 * 1024 });
  await expectEqualPlay(players, 60);
  // If the room were missing, the fallback's delay of 3 would fail the next check.
  const { controller } = players[0].machine.state.room?.session ?? session;
  expect(controller.inputDelayFrames).toBeGreaterThanOrEqual(4);
  line.swallow(500);
  await expectEqualPlay(players, 60);
  // What the line swallowed has to be made good within the session, without a recovery.
  expect(players[0].heard).not.toContain("recoveryStarted");
});
