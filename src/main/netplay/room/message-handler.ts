/*
 * Reacts to what the relay sends to a room. A message is first checked for being current, then
 * applied to the room's state machine, and only then passed to the reaction for its type, which
 * updates the stored room, steers the runner or hands snapshot work on. Compatibility check,
 * snapshot sync and session start follow one another through these reactions, and a resync clears
 * the flags so that they can run again. Inputs that arrive while the runtime isn't started are
 * kept and handed over at the next start.
 */
import type {
  NetplayInputFrame,
  NetplayServerMessage,
  ServerMessageOf,
} from "@retrovane/netplay-sdk";
import type { NetplayRoom, NetplayRoomPause } from "@retrovane/shared/netplay";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { DesktopNetplayWebSocketConnection } from "../connection/room-connection.ts";
import type { DesktopNetplayDescriptorBuilder } from "../session-descriptor-builder.ts";
import type { DesktopNetplaySnapshotSyncController } from "../snapshots/snapshot-sync.ts";
import { EarlyInputs } from "./early-inputs.ts";
import { resolveDesktopNetplayPeerExitedDecision } from "./end-session-policy.ts";
import type { DesktopNetplayRoom } from "./netplay-room.ts";
import {
  type DesktopNetplayRoomContext,
  resolveDesktopNetplayFallbackPlayerIndex,
} from "./room-context.ts";

type Connection = DesktopNetplayWebSocketConnection;

/**
 * Keyed by the message types of the SDK, so a type without a reaction doesn't compile. Messages
 * that need nothing done still have an empty entry for that reason.
 */
type Reactions = {
  [Type in NetplayServerMessage["type"]]: (
    message: ServerMessageOf<Type>,
    connection: Connection,
  ) => void | Promise<void>;
};

/** What a room does about each message of the relay. */
export class DesktopNetplaySocketMessageHandler {
  private readonly earlyInputs = new EarlyInputs();

  constructor(
    private readonly room: DesktopNetplayRoom,
    private readonly snapshots: DesktopNetplaySnapshotSyncController,
    private readonly descriptors: DesktopNetplayDescriptorBuilder,
    private readonly runner: RunnerProcessManager,
    private readonly appVersion: string,
  ) {}

  /** A message of a time that is over has no effect at all. */
  async handle(message: NetplayServerMessage, connection: Connection): Promise<void> {
    const { state, stateMachine } = this.room;
    if (!stateMachine.isRuntimeMessageCurrent(message)) return;
    if (message.type === "sessionResumeScheduled") {
      // Compares with the pause as it stood before this message is applied. A throw here leaves
      // both the state machine and the runner untouched by the message.
      assertResumeFrameIsAfterPause(message.resumeAtFrame, stateMachine.pause.current());
    }
    state.updateVoice(stateMachine.apply(message).voice);
    // The compiler can't tie the looked-up reaction to the type of this very message, hence the
    // cast. The mapped type above guarantees that the two belong together.
    await this.reactions[message.type](message as never, connection);
  }

  /** Sent again with every message that finds the room still comparing. */
  async sendCompatibilityFingerprintIfNeeded(connection: Connection): Promise<void> {
    const { context, game, state, stateMachine } = this.room;
    const { localPlayerIndex, room } = state.getSnapshot();
    // Needs a known room, an open input socket and a room that is comparing with our own place
    // taken and connected. Because both the socket's opening and several room messages call this
    // method, it doesn't matter which of them comes first.
    const isNeeded =
      room &&
      connection.isInputSocketReady &&
      shouldSendNetplayCompatibilityFingerprint({ localPlayerIndex, role: context.role, room });
    if (!isNeeded) return;
    const fingerprint = await connection.step(() =>
      this.descriptors.buildCompatibilityFingerprint({
        appVersion: this.appVersion,
        coreBuild: game.requireActiveSession().coreBuild,
        coreId: context.coreId,
        libraryGame: context.libraryGame,
      }),
    );
    await this.room.send({ fingerprint, type: "setCompatibilityFingerprint" }, connection);
    // Marked only after the send has succeeded; a failed build or send leaves the mark unset.
    stateMachine.resync.markCompatibilitySent();
  }

  private readonly reactions: Reactions = {
    // The fingerprint follows once the input socket is open.
    roomJoined: ({ room, yourPlayerIndex }) => {
      // Stored before the heartbeat goes out, because the heartbeat may have to take its epochs
      // from the stored room.
      this.room.state.updateRoom(room, yourPlayerIndex);
      this.room.sendHeartbeat();
    },
    compatibilityRequested: ({ room }, connection) => {
      this.room.state.updateRoom(room);
      return this.sendCompatibilityFingerprintIfNeeded(connection);
    },
    inputDelayChanged: ({ room }) => this.storeRoom(room),
    playerReconnected: ({ room }) => this.storeRoom(room),
    roomStateChanged: ({ room }, connection) => this.followRoom(room, connection),

    recoveryStarted: async ({ room }) => {
      this.storeRoom(room);
      await this.room.pauseForRecovery();
    },
    recoveryResyncRequired: async ({ room }, connection) => {
      // The resync has to be prepared first: following the room may send the fingerprint and the
      // host's snapshot, and both belong to the new round, with the old flags cleared and the game
      // stopped.
      await this.prepareResync(connection, () => this.room.game.suspend());
      await this.followRoom(room, connection);
    },
    stateHashMismatch: async ({ room }, connection) => {
      const { context, game } = this.room;
      this.storeRoom(room);
      // The host's netplay mode still holds the state of the frame to go back to.
      await this.prepareResync(connection, () =>
        context.role === "host" ? game.pause() : game.suspend(),
      );
      await this.followRoom(room, connection);
    },

    snapshotChunk: ({ chunk }) => this.snapshots.receiveChunk(chunk),
    snapshotComplete: ({ manifest }, connection) =>
      this.snapshots.loadGuestSnapshot(manifest, connection),
    snapshotFileRelayDownloadReady: ({ grant }, connection) =>
      this.snapshots.loadGuestRelayedSnapshot(grant, connection),
    snapshotFileRelayUploadGranted: ({ grant }, connection) =>
      this.snapshots.uploadFileRelaySnapshot(grant, connection),

    startSession: (message, connection) => this.startRuntime(message, connection),
    inputFrame: (message) => {
      // The flag decides the way: a running game gets the input at once, otherwise it waits for
      // startRuntime to collect it.
      if (this.room.context.runtimeStarted) this.submitInput(message.input);
      else this.earlyInputs.keep(message);
    },
    serverFrame: ({ frame: { canonicalFrame, frame } }) => {
      // Server frames from before the start are dropped, not kept as the inputs are.
      const session = this.room.game.findActiveSession();
      if (!session || !this.room.context.runtimeStarted) return;
      const { sessionId } = session;
      this.runner.updateNetplayServerFrame({ canonicalFrame, frame, sessionId });
    },

    sessionPauseScheduled: async ({ pause, room }, { step }) => {
      // The runner is told only of a pause that is still to come. Any other state is merely
      // stored.
      if (pause.state === "pausing") {
        const { sessionId } = this.room.game.requireActiveSession();
        const { pauseAtFrame, sequence } = pause;
        await step(() => this.runner.scheduleNetplayPause({ pauseAtFrame, sequence, sessionId }));
      }
      this.storeRoom(room);
    },
    sessionPauseUpdated: ({ room }) => this.storeRoom(room),
    sessionResumeScheduled: async ({ room }, { step }) => {
      const { sessionId } = this.room.game.requireActiveSession();
      // The runner resumes before the room is stored, so a failed resume doesn't leave a room on
      // record that seems to play.
      await step(() => this.runner.resume({ sessionId }));
      this.storeRoom(room);
    },

    // A room that another player has left is over, and waits for nobody.
    playerExited: ({ playerIndex, room }) =>
      playerIndex === this.room.state.getSnapshot().localPlayerIndex
        ? this.storeRoom(room)
        : this.room.end(resolveDesktopNetplayPeerExitedDecision(playerIndex)),
    error: ({ message }) => this.room.handleServerError(message),

    heartbeatAck: () => {}, // counted when it arrived
    linkCablePacket: () => {},
    pong: () => {},
    voiceTokenRefreshed: () => {},
  };

  private storeRoom(room: NetplayRoom): void {
    this.room.state.updateRoom(room);
  }

  private async followRoom(room: NetplayRoom, connection: Connection): Promise<void> {
    this.storeRoom(room);
    await this.sendCompatibilityFingerprintIfNeeded(connection);
    await this.snapshots.maybeSendHostSnapshot(room, connection);
  }

  /**
   * Brings the room back to the point before a session start. The flags are cleared before the
   * wait for the game to stop, so inputs that arrive meanwhile are kept for the next start and not
   * sent to a game that is halting.
   */
  private async prepareResync({ step }: Connection, stopGame: () => Promise<void>): Promise<void> {
    const { context, pauseRequests, stateMachine, telemetry } = this.room;
    stateMachine.resync.markPausing();
    pauseRequests.clearPendingResume();
    context.runtimeStarted = false;
    context.snapshotSent = false;
    telemetry.reset();
    this.snapshots.reset();
    await step(stopGame);
  }

  private async startRuntime(
    { room, startFrame }: ServerMessageOf<"startSession">,
    { step }: Connection,
  ): Promise<void> {
    const { context, game, state, stateMachine } = this.room;
    // Throws when no game is running, before anything has been changed.
    const { sessionId } = game.requireActiveSession();
    const { localPlayerIndex } = state.getSnapshot();
    await step(() =>
      this.runner.startNetplayMode({
        inputDelayFrames: resolveRoomInputDelayFrames(room),
        localPlayerIndex:
          localPlayerIndex ?? resolveDesktopNetplayFallbackPlayerIndex(context.role),
        playerCount: room.maxPlayers,
        sessionId,
        startFrame,
      }),
    );
    // Everything from here to the last step runs without a wait, so no new message can come
    // between the flag and the handing over of the kept inputs.
    stateMachine.acknowledgeRuntimeReset();
    context.runtimeStarted = true;
    context.hasPlayed = true;
    // Inputs of other epochs or of frames before the start are left out: with start frame 120,
    // frame 119 is dropped and 120 is submitted. They go in before the game resumes, so it has
    // them from its first frame on.
    for (const input of this.earlyInputs.take(room, startFrame)) this.submitInput(input);
    // The game's inputs are sent on only while the room is known to play.
    this.storeRoom(room);
    await step(() => this.runner.resume({ sessionId }));
  }

  private submitInput(input: NetplayInputFrame): void {
    const session = this.room.game.findActiveSession();
    // Without an active session the input is dropped silently, as the game may have closed in the
    // meantime.
    if (session) this.runner.submitNetplayInputFrame({ input, sessionId: session.sessionId });
  }
}

function shouldSendNetplayCompatibilityFingerprint({
  localPlayerIndex,
  role,
  room,
}: {
  localPlayerIndex: number | null;
  role: DesktopNetplayRoomContext["role"];
  room: NetplayRoom;
}): boolean {
  // Until the relay has told us our index, the role decides which place counts as ours.
  const ownIndex = localPlayerIndex ?? resolveDesktopNetplayFallbackPlayerIndex(role);
  const own = room.players.find(({ playerIndex }) => playerIndex === ownIndex);
  return (
    room.status === "checkingCompatibility" && own?.occupied === true && own.status === "connected"
  );
}

function resolveRoomInputDelayFrames({ session }: NetplayRoom): number {
  const frames = session.controller.inputDelayFrames;
  // Rounds to whole frames and keeps the result from 1 to 8: 2.6 gives 3, 0 gives 1 and 12 gives
  // 8. A value that isn't finite gives 3.
  return Number.isFinite(frames) ? Math.min(8, Math.max(1, Math.round(frames))) : 3;
}

function assertResumeFrameIsAfterPause(resumeAtFrame: number, pause: NetplayRoomPause | null) {
  const pausedAtFrame = pause?.pausedAtFrame ?? null;
  // With a pause at frame 300, a resume at 300 throws and one at 301 passes. Without a known
  // paused frame there is nothing to compare, and any frame passes.
  if (pausedAtFrame !== null && resumeAtFrame <= pausedAtFrame) {
    throw new Error(
      `Netplay resume frame ${resumeAtFrame} is not after paused frame ${pausedAtFrame}.`,
    );
  }
}
