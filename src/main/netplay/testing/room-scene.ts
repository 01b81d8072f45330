/*
 * Builds a coordinator around scripted parts and leads it through the stages of a room, so that a
 * test can begin at the stage it cares about. createRoomServices holds what is needed whatever the
 * relay is, and createRoomScene adds the scripted relay, the stubbed file transfer and the
 * settings. enterRoom goes as far as the joined room, and startPlaying calls it and continues to
 * the first frame. Between stages the helpers wait with waitUntil, which expects the test to have
 * switched on fake timers. The scene's shown list collects the snapshots passed to its subscriber.
 */
import { mkdir, writeFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { DesktopNetplayStateSnapshot } from "@retrovane/shared/netplay";
import { app } from "electron";
import { expect, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../../library/managed/managed-library-paths.ts";
import { DesktopNetplayCoordinator, type DesktopNetplayServices } from "../coordinator.ts";
import { DesktopNetplayFileHasher } from "../file-hasher.ts";
import type { DesktopNetplayFileRelayTransferWorker } from "../file-relay/transfer-worker.ts";
import { DesktopNetplayModeGuard } from "../mode-guard.ts";
import type { DesktopNetplayRoomContext } from "../room/room-context.ts";
import { DesktopNetplayStateStore } from "../room/state-store.ts";
import { DesktopNetplaySnapshotTransferService } from "../snapshots/snapshot-transfer.ts";
import { ScriptedRelay, testSession } from "./scripted-relay.ts";
import { ScriptedRunner } from "./scripted-runner.ts";
import { createTestGame } from "./test-games.ts";

/**
 * The id of a test game is its file path, so this path is also what joinRoom receives as
 * libraryGameId.
 */
export const testGame = createTestGame("/games/harbor-lights.sfc");

type FileRelay = Pick<DesktopNetplayFileRelayTransferWorker, "downloadFile" | "uploadFile">;

/** All that rooms work with, but for the relay. Warm-ups take no time. */
export function createRoomServices(runner: ScriptedRunner, fileRelay: FileRelay) {
  return {
    appVersion: "1.0.0",
    descriptorBuilder: {
      buildCompatibilityFingerprint: async () => ({ contentHash: "content" }),
      buildSessionDescriptor: async () => testSession,
    },
    launcher: {
      // loadRom begins a new session in the runner, so the id is copied to the context only
      // afterwards; before that it would be the previous session's id or null.
      loadGameForNetplay: async (context: DesktopNetplayRoomContext) => {
        await runner.loadRom({
          coreId: context.coreId,
          gameId: testGame.id,
          netplaySessionKey: context.inviteCode,
          platformId: testGame.systemId,
        } as never);
        context.netplaySessionId = runner.sessionId;
      },
    },
    libraryGameResolver: { requireLibraryGame: async () => testGame },
    modeGuard: new DesktopNetplayModeGuard({}),
    roomMatcher: { requireMatchingLibraryGame: async () => testGame },
    runner: runner.host,
    shouldAutosaveOnExit: async () => true,
    snapshotTransferService: new DesktopNetplaySnapshotTransferService(
      new DesktopManagedLibraryPathResolver(),
      new DesktopNetplayFileHasher(),
      fileRelay as DesktopNetplayFileRelayTransferWorker,
      runner.host,
    ),
    startingPoints: { resolveStateFilePath: async () => null },
    state: new DesktopNetplayStateStore(),
    warmupService: { pauseAfterStartupFrames: () => runner.pause() },
  };
}

export type RoomScene = Awaited<ReturnType<typeof createRoomScene>>;

/** An installation with a scripted relay and a scripted runner. */
export async function createRoomScene() {
  // A folder of its own for each scene, so files below userData don't carry over from one test to
  // the next.
  app.setPath("userData", await createTestFolder());
  const relay = new ScriptedRelay();
  const runner = new ScriptedRunner();
  const fileRelay = {
    downloadFile: vi.fn(async ({ destinationFilePath }: { destinationFilePath: string }) => {
      // The folder of the destination may not exist yet, and writeFile doesn't create it.
      await mkdir(path.dirname(destinationFilePath), { recursive: true });
      await writeFile(destinationFilePath, "relayed state");
      return destinationFilePath;
    }),
    uploadFile: vi.fn(async () => {}),
  };
  // The relay here has just the two HTTP calls, and both read relay.record when called, so they
  // report what relay.change has set by then. Sockets go through relay.open, which is not among
  // these services.
  const services = {
    ...createRoomServices(runner, fileRelay),
    appSettingsService: {
      getSettings: async () => ({ netplay: { enabled: true, relayBaseUrl: "https://relay.test" } }),
    },
    relay: {
      createRoom: async () => ({ room: relay.record }),
      getRoomStatus: async () => ({ room: relay.record }),
    },
    signer: { createHeaders: async () => ({}) },
  };
  const coordinator = new DesktopNetplayCoordinator(services as unknown as DesktopNetplayServices);
  const shown: DesktopNetplayStateSnapshot[] = [];
  coordinator.subscribe((snapshot) => shown.push(snapshot));
  return { coordinator, fileRelay, relay, runner, services, shown };
}

/** For what takes real time, such as files. The test's clock stands still meanwhile. */
export async function waitUntil(assert: () => void): Promise<void> {
  // Advancing by 0 ms runs the timers already due and lets pending promises continue, without
  // moving the fake clock.
  const attempt = async () => {
    await vi.advanceTimersByTimeAsync(0);
    assert();
  };
  // An attempt that throws is repeated after 5 ms; one that passes resolves to undefined, which
  // ends the wait.
  await expect.poll(attempt, { interval: 5 }).toBeUndefined();
}

export async function enterRoom(
  scene: RoomScene,
  role: "guest" | "host",
): Promise<DesktopNetplayStateSnapshot> {
  const { coordinator, relay, runner } = scene;
  // Counted before entering, so that a scene that has been in a room before waits for the new
  // socket and doesn't answer on an old one.
  const socketCount = relay.sockets.length;
  // A host needs a running game first, since createRoom is given the id of its session.
  if (role === "host") runner.play({ coreId: "snes9x", gameId: testGame.id, platformId: "snes" });
  // Not awaited here: the relay's roomJoined is sent further down, while this promise is still
  // pending.
  const entering =
    role === "host"
      ? coordinator.createRoom({ mode: null, sessionId: runner.sessionId })
      : coordinator.joinRoom({ inviteCode: relay.record.inviteCode, libraryGameId: testGame.id });
  await waitUntil(() => {
    if (relay.sockets.length === socketCount) throw new Error("No socket yet.");
  });
  relay.join(role === "host" ? 0 : 1);
  return entering;
}

/** Through the comparison and the common state to the first frame. */
export async function startPlaying(scene: RoomScene, role: "guest" | "host"): Promise<void> {
  const { relay, runner } = scene;
  await enterRoom(scene, role);
  // change only edits the record; the message after it is what carries the new status to the back
  // end. A guest is also sent the host's state before "ready" is awaited.
  relay.change("syncingState");
  relay.send({ type: "roomStateChanged" });
  if (role === "guest") sendState(scene);
  await waitUntil(() => {
    if (relay.listReceived("ready").length === 0) throw new Error("Not ready yet.");
  });
  relay.change("playing");
  // Frame 100 agrees with nextReleaseFrame in the room record and with repairFrame in sendState;
  // change them together.
  relay.send({ startFrame: 100, type: "startSession" });
  // Looks at the last command, so an earlier resume that was followed by something else doesn't
  // count as playing.
  await waitUntil(() => {
    if (runner.commands.at(-1)?.[0] !== "resume") throw new Error("Not playing yet.");
  });
}

/** The host's state as a guest gets it. */
export function sendState({ relay }: RoomScene, text = "state of the host"): void {
  // One chunk holds the whole state, as numbers because the message is JSON. Digest and length
  // come from the same buffer, so they match for any text; the default text gives totalBytes 17.
  const state = Buffer.from(text);
  const identity = { repairFrame: 100, snapshotId: "snapshot" };
  relay.send({ chunk: { ...identity, bytes: [...state], index: 0 }, type: "snapshotChunk" });
  const sha256 = new DesktopNetplayFileHasher().hashBuffer(state);
  relay.send({
    manifest: { ...identity, sha256, totalBytes: state.length },
    type: "snapshotComplete",
  });
}
