/*
 * Takes the player into a room as host or guest and out again, while the state store tells
 * listeners how far it has come. A request that goes ahead first leaves the earlier room, waits on
 * `settled` until that is cleaned up, and then runs its steps under an AbortController of its own.
 * Both ways in share their last part: the room is entered, the game loaded and paused, and only
 * then the connection opened. `leave` clears `attempt` and `room` before any waiting, so calls
 * made meanwhile see the newest request and not the old room.
 */
import { netplayProtocolVersion } from "@retrovane/netplay-sdk";
import { withPlainReason } from "@retrovane/node-kit/system-reason";
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import {
  type DesktopNetplayCreateRoomRequest,
  type DesktopNetplayJoinRoomRequest,
  type DesktopNetplayStateSnapshot,
  isActiveDesktopNetplayPhase,
  type NetplayRoom,
  requireDesktopNetplayControllerRuntimePolicy,
} from "@retrovane/shared/netplay";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import { readRoom } from "./connection/server-messages.ts";
import type { DesktopNetplaySessionLauncher } from "./launch/session-launcher.ts";
import type { DesktopNetplaySessionWarmupService } from "./launch/session-warmup.ts";
import type { DesktopNetplayStartingPointFileResolver } from "./launch/starting-point.ts";
import type { DesktopNetplayModeGuard } from "./mode-guard.ts";
import type { DesktopNetplayHttpClient } from "./relay-http-client.ts";
import { leaveRoomDecision } from "./room/end-session-policy.ts";
import { DesktopNetplayRoom, type DesktopNetplayRoomServices } from "./room/netplay-room.ts";
import type { DesktopNetplayRoomContext } from "./room/room-context.ts";
import type {
  DesktopNetplayLibraryGameResolver,
  DesktopNetplayRoomMatcher,
} from "./room-matching.ts";
import { assertSnapshotFileWithinLimit } from "./snapshots/snapshot-transfer.ts";
import { createSteps, type RunStep } from "./steps.ts";

/**
 * The same object is handed on to each room, which is why it extends what a room needs.
 */
export interface DesktopNetplayServices extends DesktopNetplayRoomServices {
  appSettingsService: DesktopAppSettingsService;
  launcher: DesktopNetplaySessionLauncher;
  libraryGameResolver: DesktopNetplayLibraryGameResolver;
  modeGuard: DesktopNetplayModeGuard;
  relay: DesktopNetplayHttpClient;
  roomMatcher: DesktopNetplayRoomMatcher;
  startingPoints: DesktopNetplayStartingPointFileResolver;
  warmupService: DesktopNetplaySessionWarmupService;
}

/** The one room that this installation can be in. */
export class DesktopNetplayCoordinator {
  /** The latest request for a room, unless it failed or was left. */
  private attempt: AbortController | null = null;
  /**
   * May still hold a room that has ended, so check `hasEnded` before taking it for the current
   * one.
   */
  private room: DesktopNetplayRoom | null = null;
  /** Resolves once nothing of earlier attempts is still under way. */
  private settled: Promise<unknown> = Promise.resolve();

  constructor(private readonly services: DesktopNetplayServices) {}

  getSnapshot(): DesktopNetplayStateSnapshot {
    return this.services.state.getSnapshot();
  }

  subscribe(listener: (snapshot: DesktopNetplayStateSnapshot) => void): () => void {
    return this.services.state.subscribe(listener);
  }

  getDiagnosticsSnapshot() {
    // A room that has ended is treated like none, which gives the nulls and zeros below.
    const room = this.room?.hasEnded ? null : this.room;
    return (
      room?.getDiagnosticsSnapshot() ?? {
        client: null,
        latestEventSeq: 0,
        latestLocalInputFrame: 0,
        reconnectTicketAvailable: false,
        socket: null,
      }
    );
  }

  /** From the game that is running. */
  async createRoom(request: DesktopNetplayCreateRoomRequest): Promise<DesktopNetplayStateSnapshot> {
    // Hosting while occupied changes nothing and returns the present state, whereas `joinRoom`
    // replaces whatever is there.
    return this.isOccupied() ? this.getSnapshot() : this.open((step) => this.host(request, step));
  }

  joinRoom(request: DesktopNetplayJoinRoomRequest): Promise<DesktopNetplayStateSnapshot> {
    return this.open((step) => this.join(request, step));
  }

  async leaveRoom({ reason }: { reason?: string } = {}): Promise<DesktopNetplayStateSnapshot> {
    // Kept before `leave` clears the field, since the last line still asks this room about its
    // unsaved game.
    const { room } = this;
    await this.leave(reason?.trim() || "userQuit");
    // While this waited, a new request may have set `attempt`, and a reset would wipe the state it
    // has written. A room with an unsaved game keeps its state as well.
    return this.attempt || room?.hasUnsavedGame ? this.getSnapshot() : this.services.state.reset();
  }

  async requestSessionPause({ reason }: { reason: string }): Promise<DesktopNetplayStateSnapshot> {
    if (!this.room) throw new Error("Netplay socket is not connected.");
    this.room.pauseRequests.requestPause(reason);
    return this.getSnapshot();
  }

  async requestSessionResume({ reason }: { reason: string }): Promise<DesktopNetplayStateSnapshot> {
    // Without a room there is nothing to resume, so this does nothing where a pause would throw.
    this.room?.pauseRequests.requestResume(reason);
    return this.getSnapshot();
  }

  /**
   * Until a room has been entered, the attempt alone decides. After that the room does, so one
   * that ended no longer blocks hosting, even if its attempt is still set.
   */
  private isOccupied(): boolean {
    if (!this.room) return this.attempt !== null;
    return !this.room.hasEnded && isActiveDesktopNetplayPhase(this.getSnapshot().phase);
  }

  /** One who leaves while the room is being opened gets what there is then, not a failure. */
  private open(enter: (step: RunStep) => Promise<void>): Promise<DesktopNetplayStateSnapshot> {
    // Must come before the new attempt is stored, because `leave` aborts and clears whichever it
    // finds. If a second request comes while the first is loading, the first is aborted here, and
    // `left` resolves only after its opening has finished.
    const left = this.leave("replace-session");
    const attempt = new AbortController();
    this.attempt = attempt;
    const opening = left.then(async () => {
      const { state } = this.services;
      try {
        // One who left during the wait may have had the state reset already, or a newer request
        // may be next in line, so an aborted attempt doesn't touch it.
        if (!attempt.signal.aborted) state.reset();
        await enter(createSteps(attempt.signal));
      } catch (error) {
        if (!attempt.signal.aborted)
          await this.failToOpen((withPlainReason(error) as Error).message);
      }
      return this.getSnapshot();
    });
    // The caller learns of a failure through `opening`. It is swallowed here, or the next request
    // would fail with it before it had begun.
    this.settled = opening.catch(() => {});
    return opening;
  }

  /** A room that ended by itself has said why. */
  private async failToOpen(message: string): Promise<never> {
    const { room } = this;
    // A failed request must not count as occupied, nor keep `leaveRoom` from resetting the state.
    // The room stays in its field, so a later `leave` still finds it.
    this.attempt = null;
    if (room) {
      await room.end({
        closeRunningSession: true,
        errorMessage: message,
        socketCloseReason: "startup-failed",
      });
    } else {
      this.services.state.setError(message);
    }
    throw new Error(this.getSnapshot().errorMessage ?? message);
  }

  private leave(reason: string): Promise<unknown> {
    const { attempt, room } = this;
    this.attempt = null;
    this.room = null;
    attempt?.abort();
    if (room && !room.hasEnded) room.sayGoodbye(reason);
    // Ending begins at once and not after the earlier work; `settled` only waits for both. Without
    // a room this is undefined and adds no wait.
    const end = room?.end(leaveRoomDecision);
    this.settled = this.settled.then(() => end);
    return this.settled;
  }

  /**
   * The settings, the running game, the mode, the starting point and the descriptor all come
   * before the relay is asked, so a request that fails on one of them creates no room there.
   */
  private async host(request: DesktopNetplayCreateRoomRequest, step: RunStep): Promise<void> {
    const { descriptorBuilder, runner, snapshotTransferService, state } = this.services;
    const relayBaseUrl = await step(() => this.requireRelay());
    const { coreId, gameId } = this.requireRunningGame(request.sessionId);
    state.update((snapshot) => ({ ...snapshot, phase: "creatingRoom", role: "host" }));

    const libraryGame = await step(() =>
      this.services.libraryGameResolver.requireLibraryGame(gameId),
    );
    const identity = { coreId, platformId: libraryGame.systemId };
    this.services.modeGuard.assertCreateSupported({ ...identity, mode: request.mode });
    const { startingPoint } = request;
    const startFilePath = await step(() =>
      this.services.startingPoints.resolveStateFilePath({ coreId, gameId, startingPoint }),
    );
    const { appVersion } = this.services;
    const session = await step(() =>
      descriptorBuilder.buildSessionDescriptor({
        appVersion,
        coreId,
        libraryGame,
        mode: request.mode,
      }),
    );
    const answer = await step(() =>
      this.services.relay.createRoom(relayBaseUrl, {
        desktopProtocolVersion: netplayProtocolVersion,
        session,
      }),
    );

    const record = readRoom(answer.room);
    const { inviteCode } = record;
    const room = this.enterRoom({
      coreId,
      inviteCode,
      isGameLent: false,
      launchSource: request.launchSource ?? "direct",
      libraryGame,
      relayBaseUrl,
      role: "host",
    });
    // From here on the session that is active after loading counts. The id in the request only
    // served to find the game.
    const { sessionId } = await this.startGame(room, step);
    // Null means that no state is loaded and the game stays where the warm-up left it. A state is
    // loaded after the warm-up, so the startup frames don't run on from it.
    if (startFilePath !== null) {
      const start = { sessionId, slotId: "netplay-start", stateFilePath: startFilePath };
      await step(() => runner.loadStateFromFile(start));
    }
    // Better to know now than when a guest waits for it.
    const stateFilePath = await step(() => snapshotTransferService.saveHostSnapshot(sessionId));
    // The limit depends on the core and platform, and a snapshot above it fails the request before
    // any connection is opened.
    const { maxSnapshotBytes } = requireDesktopNetplayControllerRuntimePolicy(identity);
    await step(() => assertSnapshotFileWithinLimit(stateFilePath, maxSnapshotBytes));
    // Set before connecting, so that it can't overwrite what the connection writes to the state.
    state.update((snapshot) => ({
      ...snapshot,
      inviteCode,
      phase: "waitingForGuest",
      room: record,
    }));
    await step(() => room.connect());
  }

  private async join(request: DesktopNetplayJoinRoomRequest, step: RunStep): Promise<void> {
    const relayBaseUrl = await step(() => this.requireRelay());
    const answer = await step(() =>
      this.services.relay.getRoomStatus(relayBaseUrl, request.inviteCode),
    );
    const record = readRoom(answer.room);
    const libraryGame = await step(() => this.findGame(request, record));
    // The core is the one in the room's record; the guest's request has no say in it.
    const { coreId } = record.session.core;
    const platformId = libraryGame.systemId;
    this.services.modeGuard.assertJoinSupported({ coreId, platformId, room: record });

    const { inviteCode } = record;
    const room = this.enterRoom({
      coreId,
      inviteCode,
      isGameLent: Boolean(request.temporaryRomFilePath?.trim()),
      launchSource: request.launchSource ?? "direct",
      libraryGame,
      relayBaseUrl,
      role: "guest",
    });
    // A guest sees the room while the game is still loading. A host gets the invite code only
    // after the snapshot has passed its check.
    this.services.state.update((snapshot) => ({
      ...snapshot,
      inviteCode,
      phase: "connecting",
      role: "guest",
      room: record,
    }));
    await this.startGame(room, step);
    await step(() => room.connect());
  }

  /**
   * Settings are read for each request, so a changed relay address counts from the next room on.
   * The present room keeps the one it was entered with.
   */
  private async requireRelay(): Promise<string> {
    const { netplay } = await this.services.appSettingsService.getSettings();
    if (!netplay.enabled) throw new Error("Netplay is disabled in settings.");
    return netplay.relayBaseUrl;
  }

  private requireRunningGame(expectedSessionId: string | null): RunnerActiveSession {
    const { activeSession } = this.services.runner.getStatusSnapshot();
    // Null accepts whichever game is running. An id must match, so a request made from a game that
    // has since been replaced is refused.
    if (
      !activeSession ||
      (expectedSessionId !== null && activeSession.sessionId !== expectedSessionId)
    ) {
      throw new Error("Start netplay from the game that is currently running.");
    }
    return activeSession;
  }

  private findGame(
    { libraryGameId, temporaryRomFilePath }: DesktopNetplayJoinRoomRequest,
    room: NetplayRoom,
  ): Promise<LibraryGame> {
    const { roomMatcher } = this.services;
    const filePath = temporaryRomFilePath?.trim();
    // A given file goes before the library, and a path of blanks counts as none. Otherwise the
    // game must match the room's ROM hash and system.
    if (filePath) return roomMatcher.createTemporaryLibraryGame({ filePath, room });
    const { romSha256, systemId } = room.session.game;
    return roomMatcher.requireMatchingLibraryGame(libraryGameId, romSha256, systemId);
  }

  private enterRoom(
    room: Omit<
      DesktopNetplayRoomContext,
      "hasPlayed" | "netplaySessionId" | "runtimeStarted" | "snapshotSent"
    >,
  ): DesktopNetplayRoom {
    // Stored before the game is loaded, so that leaving or failing during the load finds the room
    // and ends it. The four values added here are the same for host and guest.
    this.room = new DesktopNetplayRoom(
      {
        ...room,
        hasPlayed: false,
        netplaySessionId: null,
        runtimeStarted: false,
        snapshotSent: false,
      },
      this.services,
    );
    return this.room;
  }

  /** Every game comes into its room paused, past what its core does at first. */
  private async startGame(room: DesktopNetplayRoom, step: RunStep): Promise<RunnerActiveSession> {
    await step(() => room.loadGame(this.services.launcher));
    const session = room.game.requireActiveSession();
    await step(() => this.services.warmupService.pauseAfterStartupFrames(session));
    return session;
  }
}
