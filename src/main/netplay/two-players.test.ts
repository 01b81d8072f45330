/*
 * Runs two complete coordinators against the local services and checks that their games stay equal
 * through pauses, broken lines, drift and an abandoned transfer. Each player has a line of its own
 * to the relay, which a test can cut or slow down without touching the other's. meet brings both
 * into one room, and expectEqualPlay is the common check, which leaves them playing so that it can
 * be repeated. Progress is polled in real time, as network, files and the games' timers all run
 * for real.
 */
import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import { SignedInstallation } from "@retrovane/local-services/testing/signed-installation";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { app } from "electron";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { DesktopNetplayCoordinator, type DesktopNetplayServices } from "./coordinator.ts";
import { DesktopNetplayFileHasher } from "./file-hasher.ts";
import { DesktopNetplayFileRelayTransferWorker } from "./file-relay/transfer-worker.ts";
import { DesktopNetplayHttpClient } from "./relay-http-client.ts";
import { PlayingRunner } from "./testing/playing-runner.ts";
import { createRoomServices, testGame } from "./testing/room-scene.ts";

// Two back ends with the local relay between them. Only their games are made up.

interface Player {
  line: Awaited<ReturnType<LocalServices["openLine"]>>;
  rooms: DesktopNetplayCoordinator;
  runner: PlayingRunner;
}

let services: LocalServices;
let host: Player;
let guest: Player;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  app.setPath("userData", await createTestFolder());
  services = await startLocalServices();
  // Vitest runs these callbacks in reverse order, so the services, registered first, stop after
  // both players have left their rooms.
  onTestFinished(() => services.stop());
  [host, guest] = await Promise.all([createPlayer(), createPlayer()]);
});

async function createPlayer(): Promise<Player> {
  const line = await services.openLine();
  // Registration goes straight to the services, while the coordinator's relay address is the line,
  // so cutting or slowing the line affects what goes through that address.
  const installation = await new SignedInstallation().register(services.address);
  const signer: DesktopRequestSigner = {
    createHeaders: (method, pathAndQuery, body) =>
      installation.headersFor(method, pathAndQuery, Buffer.from(body).toString()),
  };
  const runner = new PlayingRunner();
  const worker = new DesktopNetplayFileRelayTransferWorker(new DesktopNetplayFileHasher());
  const rooms = new DesktopNetplayCoordinator({
    ...createRoomServices(runner, worker),
    appSettingsService: {
      getSettings: async () => ({ netplay: { enabled: true, relayBaseUrl: line.address } }),
    },
    relay: new DesktopNetplayHttpClient(signer),
    signer,
  } as unknown as DesktopNetplayServices);
  // The room is left while the game can still step; then the timer is cleared, which would
  // otherwise go on ticking after the test.
  onTestFinished(async () => {
    await rooms.leaveRoom();
    runner.end();
  });
  return { line, rooms, runner };
}

async function meet(): Promise<void> {
  host.runner.play({ coreId: "snes9x", gameId: testGame.id, platformId: "snes" });
  // The guest's core starts at 0, so equal states later show that the guest has taken over the
  // host's. No netplay mode is on yet, so this sets coreState.
  host.runner.gameState = 77;
  const { inviteCode } = await host.rooms.createRoom({ mode: null, sessionId: null });
  await guest.rooms.joinRoom({ inviteCode: inviteCode ?? "", libraryGameId: testGame.id });
}

/** Both get further, and a pause finds them in the same state. */
async function expectEqualPlay(): Promise<void> {
  const getFrames = () => [host.runner.frame, guest.runner.frame];
  // Measured from the faster player, so both must advance by more than 60 frames: from 100 and 104
  // the goal is 164, and the slower one has to pass it.
  const goal = Math.max(...getFrames()) + 60;
  await expect.poll(() => Math.min(...getFrames())).toBeGreaterThan(goal);
  // The games run on separate timers, so frame and state can be compared only once both stand
  // still at the agreed pause.
  await host.rooms.requestSessionPause({ reason: "menu" });
  await expect.poll(getPhases).toEqual(["paused", "paused"]);
  expect(host.runner.frame).toBe(guest.runner.frame);
  expect(host.runner.gameState).toBe(guest.runner.gameState);
  await host.rooms.requestSessionResume({ reason: "menu" });
  await expect.poll(getPhases).toEqual(["playing", "playing"]);
}

function getPhases(): string[] {
  return [host, guest].map(({ rooms }) => rooms.getSnapshot().phase);
}

it("play one game, and one who leaves ends it for both", async () => {
  await meet();
  await expectEqualPlay();
  await host.rooms.leaveRoom();
  // Phases are listed host first: the one who leaves is idle, and the one left behind sees an
  // error.
  await expect.poll(getPhases).toEqual(["idle", "error"]);
  expect(guest.rooms.getSnapshot().errorMessage).toBe("Player 1 left netplay.");
  expect([host.runner.sessionId, guest.runner.sessionId]).toEqual([null, null]);
});

it.each(["close", "error"] as const)("find each other when their line breaks: %s", async (how) => {
  await meet();
  await expectEqualPlay();
  // Only the guest's line breaks, yet the host has to enter recovery as well. The line is mended
  // after both have done so.
  guest.line.cut(how, Infinity);
  await expect.poll(getPhases).toEqual(["recovering", "recovering"]);
  guest.line.mend();
  await expectEqualPlay();
});

it("repair a game that has drifted apart", async () => {
  await meet();
  await expectEqualPlay();
  // Reads and writes the running game's state, so from here on the guest's state differs from the
  // host's by 1.
  guest.runner.gameState += 1;
  // The check waits for the new session epoch, so that equal play is measured after the repair has
  // begun and not before the drift is noticed.
  await expect.poll(() => guest.rooms.getSnapshot().room?.sessionEpoch).toBe(2);
  await expectEqualPlay();
});

it("leave while a large state is on its way, and play in the next room", async () => {
  // 9 MiB at 1 MiB per second takes about nine seconds, long enough to leave in the middle of the
  // download. The limit is set before meeting, so it holds from the first byte.
  host.runner.stateBytes = 9 * 1024 * 1024;
  guest.line.conditions = { bytesPerSecond: 1024 * 1024 };
  await meet();
  const getProgress = () => guest.rooms.getSnapshot().stateTransferProgress;
  await expect.poll(getProgress).toMatchObject({ role: "download" });
  // The limit is lifted so that the rest of the test doesn't crawl. Leaving isn't awaited, since
  // the phases polled next show when both sides are done.
  guest.line.conditions = {};
  void guest.rooms.leaveRoom();
  await expect.poll(getPhases).toEqual(["error", "idle"]);
  // The same two coordinators meet again, so anything the abandoned room left behind in them would
  // show here.
  await meet();
  await expectEqualPlay();
});
