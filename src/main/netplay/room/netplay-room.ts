/*
 * Runs one netplay room: it owns the connection to the relay, the heartbeat, the running game and
 * the helpers that handle messages, pauses and snapshots. Messages come in through the connection
 * and go to the message handler, while what the room sends gets the current epochs on its way out.
 * A lost connection pauses the game and is retried if the room was active, and otherwise ends the
 * room. All endings meet in one teardown that runs once, and its abort signal tells work still
 * under way to stop.
 */
import { setTimeout } from "node:timers/promises";
import {
  type NetplayClientMessage,
  type NetplayEpochs,
  type NetplayHeartbeatHealth,
  type NetplayInputFrame,
  type NetplayRoomMessage,
  type NetplayServerMessage,
  RoomStateMachine,
} from "@retrovane/netplay-sdk";
import { explainFailure, withPlainReason } from "@retrovane/node-kit/system-reason";
import {
  isActiveDesktopNetplayPhase,
  type NetplayTransferProgress,
} from "@retrovane/shared/netplay";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { DesktopRequestSigner } from "../../security/request-signer.ts";
import { DesktopNetplayHeartbeatService } from "../connection/heartbeat.ts";
import { Reconnector } from "../connection/reconnect.ts";
import {
  DesktopNetplayWebSocketConnection,
  type NetplayConnectionLoss,
  type NetplayConnectionOwner,
} from "../connection/room-connection.ts";
import type { DesktopNetplaySessionLauncher } from "../launch/session-launcher.ts";
import type { DesktopNetplayDescriptorBuilder } from "../session-descriptor-builder.ts";
import { DesktopNetplaySnapshotSyncController } from "../snapshots/snapshot-sync.ts";
import type { DesktopNetplaySnapshotTransferService } from "../snapshots/snapshot-transfer.ts";
import {
  type DesktopNetplayEndSessionDecision,
  type DesktopNetplaySocketCloseReason,
  localSessionExitedDecision,
  resolveDesktopNetplayReconnectExhaustedDecision,
  resolveDesktopNetplayTransportFailureDecision,
} from "./end-session-policy.ts";
import { DesktopNetplaySocketMessageHandler } from "./message-handler.ts";
import { DesktopNetplayPauseRequestController } from "./pause-requests.ts";
import {
  resolveDesktopNetplayHealthPhase,
  resolveDesktopNetplayHeartbeatRuntimeState,
  resolveDesktopNetplayReconnectedPhase,
  resolveDesktopNetplayRecoveryPhase,
} from "./phases.ts";
import type { DesktopNetplayRoomContext } from "./room-context.ts";
import { DesktopNetplayRunnerEventBridge } from "./runner-event-bridge.ts";
import { DesktopNetplayRunnerSessionController } from "./runner-session.ts";
import { DesktopNetplayRuntimeTelemetryService } from "./runtime-telemetry.ts";
import type { DesktopNetplayStateStore } from "./state-store.ts";

const longestAutosaveMs = 8_000;

export interface DesktopNetplayRoomServices {
  appVersion: string;
  descriptorBuilder: DesktopNetplayDescriptorBuilder;
  runner: RunnerProcessManager;
  /** As the user wants it of every game that ends. */
  shouldAutosaveOnExit(): Promise<boolean>;
  signer: DesktopRequestSigner;
  snapshotTransferService: DesktopNetplaySnapshotTransferService;
  state: DesktopNetplayStateStore;
}

/**
 * One attempt at a room, from its game's launch to its end. The next attempt is another object, so
 * nothing of this one can reach it.
 */
export class DesktopNetplayRoom implements NetplayConnectionOwner {
  readonly stateMachine = new RoomStateMachine();
  /**
   * Built from the state machine, so it has to be declared after it: fields are set in the order
   * in which they are written.
   */
  readonly telemetry = new DesktopNetplayRuntimeTelemetryService(this.stateMachine);
  readonly game: DesktopNetplayRunnerSessionController;
  readonly pauseRequests = new DesktopNetplayPauseRequestController(this);
  readonly state: DesktopNetplayStateStore;

  private connection: DesktopNetplayWebSocketConnection | null = null;
  /**
   * Aborted when the teardown begins. Reconnecting, recovery and transfer progress look at it so
   * that they don't change the state of a room that is over.
   */
  private readonly over = new AbortController();
  /**
   * Both the flag that the room is ending and the promise that later callers wait for.
   */
  private ending: Promise<void> | null = null;
  /**
   * Set only when the last state couldn't be saved and the game was therefore left open.
   */
  private unsavedGameMessage: string | null = null;
  /**
   * Already resolved at first, so the teardown can wait for it even if no game was ever loaded.
   */
  private launch = Promise.resolve();
  private readonly reconnector = new Reconnector();
  private readonly heartbeat: DesktopNetplayHeartbeatService;
  private readonly messages: DesktopNetplaySocketMessageHandler;
  private readonly snapshots: DesktopNetplaySnapshotSyncController;
  private readonly disconnectFromRunner: () => void;

  constructor(
    readonly context: DesktopNetplayRoomContext,
    private readonly services: DesktopNetplayRoomServices,
  ) {
    const { appVersion, descriptorBuilder, runner, snapshotTransferService } = services;
    this.state = services.state;
    this.game = new DesktopNetplayRunnerSessionController(context, runner);
    this.heartbeat = new DesktopNetplayHeartbeatService(
      this.stateMachine.heartbeat,
      this.telemetry.runtimeTelemetryTracker,
    );
    this.snapshots = new DesktopNetplaySnapshotSyncController(
      this,
      snapshotTransferService,
      runner,
    );
    this.messages = new DesktopNetplaySocketMessageHandler(
      this,
      this.snapshots,
      descriptorBuilder,
      runner,
      appVersion,
    );
    this.disconnectFromRunner = new DesktopNetplayRunnerEventBridge(this).connect(runner);
  }

  /** The room's end waits for it, to close the game. */
  loadGame(launcher: DesktopNetplaySessionLauncher): Promise<void> {
    const launch = launcher.loadGameForNetplay(this.context);
    // The caller gets the failure of the launch, but this copy swallows it, since a failed launch
    // must not stop the teardown.
    this.launch = launch.catch(() => {});
    return launch;
  }

  getDiagnosticsSnapshot() {
    return {
      client: this.stateMachine.diagnostics(performance.now()),
      latestEventSeq: this.stateMachine.state.latestEventSeq,
      latestLocalInputFrame: this.telemetry.getLatestLocalInputFrame(),
      reconnectTicketAvailable: this.stateMachine.reconnectTokens.current() !== null,
      socket: this.connection?.getDiagnosticsSnapshot() ?? null,
    };
  }

  // Sending

  /** Of the relay's first record until its first message. */
  resolveEpochs(): NetplayEpochs {
    const { roomEpoch, sessionEpoch } = this.stateMachine.state;
    // One number above zero is enough to trust the pair: room epoch 1 with session epoch 0 is sent
    // as it is. Only when both are zero does the stored room supply them.
    if (roomEpoch > 0 || sessionEpoch > 0) return { roomEpoch, sessionEpoch };
    const { room } = this.state.getSnapshot();
    if (!room) throw new Error("Netplay room epochs are not available yet.");
    return { roomEpoch: room.roomEpoch, sessionEpoch: room.sessionEpoch };
  }

  /** An answer to a message goes out on that message's connection, or not at all. */
  async send(message: NetplayRoomMessage, connection = this.connection): Promise<void> {
    if (!connection) throw new Error("Netplay socket is not connected.");
    // The epochs are spread last, so they win over fields of the same name in the message.
    await connection.send({ ...message, ...this.resolveEpochs() } as NetplayClientMessage);
  }

  /** For what nobody waits for. When it can't be sent, the connection is lost, and that is seen to. */
  post(message: NetplayRoomMessage): void {
    this.send(message).catch(() => {});
  }

  sendInputFrame(input: NetplayInputFrame): void {
    // Without a connection the input is dropped, and the epochs aren't resolved either, so this
    // can't throw for want of a room.
    this.connection?.sendInputFrame(input, this.resolveEpochs());
  }

  /**
   * An arrow function, because it is passed on as the heartbeat's tick and must keep its "this".
   * The telemetry is refreshed first, so the frame reported below is up to date.
   */
  sendHeartbeat = (): void => {
    this.telemetry.refreshFrameTelemetry();
    this.heartbeat.markHeartbeatSent();
    this.post(
      this.stateMachine.heartbeat.heartbeatMessage({
        ...this.resolveEpochs(),
        latestEventSeq: this.stateMachine.state.latestEventSeq,
        localFrame: this.telemetry.getLatestLocalInputFrame(),
        runtimeState: resolveDesktopNetplayHeartbeatRuntimeState(this.state.getSnapshot().phase),
        telemetry: this.telemetry.runtimeTelemetryTracker,
      }),
    );
  };

  // The connection

  /** Takes the player's own place again once the relay has given it out. */
  async connect(): Promise<void> {
    const { inviteCode, relayBaseUrl, role } = this.context;
    // Read anew on each attempt, so a reconnect uses the latest ticket; null means that there is
    // none yet.
    const reconnectTicket = this.stateMachine.reconnectTokens.current();
    this.heartbeat.stop();
    const connection = new DesktopNetplayWebSocketConnection(
      { inviteCode, reconnectTicket, relayBaseUrl, role },
      this.services.signer,
      this,
    );
    // Set before the wait, so that the teardown or a failed attempt can close a connection that is
    // still opening.
    this.connection = connection;
    await connection.connect();
    // Starts only once the connection stands. The stop above ends the ticks of the previous one.
    this.heartbeat.start({
      onHealthChanged: (health) => this.handleHealth(health),
      onTick: this.sendHeartbeat,
    });
  }

  markHeartbeatAck: NetplayConnectionOwner["markHeartbeatAck"] = (message) =>
    this.heartbeat.markAck(message);

  async handleInputSocketReady(connection: DesktopNetplayWebSocketConnection): Promise<void> {
    await this.messages.sendCompatibilityFingerprintIfNeeded(connection);
  }

  async handleMessage(
    message: NetplayServerMessage,
    connection: DesktopNetplayWebSocketConnection,
  ): Promise<void> {
    try {
      await this.messages.handle(message, connection);
      // Comes after the handling, because this message may have stored the very pause that a
      // waiting resume needs. It is skipped when the handling fails.
      this.pauseRequests.flushPendingSessionResume();
    } catch (error) {
      // On a connection that is already gone, a failed step is only logged, as the loss itself is
      // dealt with elsewhere. On a live one the failure ends the room.
      if (connection.signal.aborted) {
        console.warn(`[retrovane-netplay] Gave up on "${message.type}".`, error);
      } else {
        await this.handleServerError((withPlainReason(error) as Error).message);
      }
    }
  }

  handleConnectionLost(loss: NetplayConnectionLoss): void {
    void this.recover(loss);
  }

  private handleHealth(health: NetplayHeartbeatHealth): void {
    if (health === "recoveryTimedOut") {
      // A timeout is treated as a lost connection, not as a phase to show.
      this.connection?.lose({ closeReason: "heartbeat-timeout" });
    } else {
      this.state.update((snapshot) => resolveDesktopNetplayHealthPhase(snapshot, health));
    }
  }

  private async recover(loss: NetplayConnectionLoss): Promise<void> {
    const { signal } = this.over;
    const reason = "error" in loss ? loss.error.message : loss.closeReason;
    this.heartbeat.stop();
    // A room that isn't in an active phase has nothing to recover, so the loss ends it at once. A
    // loss without an error shows its close reason, as in "Multiplayer connection closed:
    // heartbeat-timeout".
    if (!isActiveDesktopNetplayPhase(this.state.getSnapshot().phase)) {
      return "error" in loss
        ? this.fail(reason, "socket-error")
        : this.fail(`Multiplayer connection closed: ${reason}`, "socket-closed");
    }
    await this.pauseForRecovery();
    try {
      // The room may have ended during the pause. The throw then lands in the catch below, which
      // returns quietly.
      signal.throwIfAborted();
      this.showRecovery(reason);
      await this.reconnector.reconnect({
        connect: () => this.connect(),
        loss,
        // The failed connection is closed before the next attempt puts another in its place.
        onAttemptFailed: () => {
          this.connection?.close("reconnecting");
          this.showRecovery();
        },
        signal,
      });
      this.state.update(resolveDesktopNetplayReconnectedPhase);
    } catch (error) {
      // When the room is already ending, giving up is expected and must not be reported as a
      // failed reconnect.
      if (signal.aborted) return;
      const { message } = error as Error;
      await this.end(resolveDesktopNetplayReconnectExhaustedDecision(this.context, message));
    }
  }

  /** Whoever was cut off: both games stand still until their states are equal again. */
  async pauseForRecovery(): Promise<void> {
    // Cleared so that the host can send its snapshot again after the recovery.
    this.context.snapshotSent = false;
    this.snapshots.reset();
    await this.game.suspend();
    // Suspending takes time in which the room may end, and a late recovery phase would cover the
    // final state.
    if (!this.over.signal.aborted) this.showRecovery();
  }

  private showRecovery(reason?: string): void {
    this.state.update((snapshot) => resolveDesktopNetplayRecoveryPhase(snapshot, reason));
  }

  showTransferProgress = (progress: NetplayTransferProgress): void => {
    if (!this.over.signal.aborted) this.state.updateStateTransferProgress(progress);
  };

  // The end

  get hasEnded(): boolean {
    return this.ending !== null;
  }

  get hasUnsavedGame(): boolean {
    return this.unsavedGameMessage !== null;
  }

  async handleServerError(message: string): Promise<void> {
    await this.fail(message, "server-error");
  }

  async handleLocalSessionExited(): Promise<void> {
    // Has to come before the end, which closes the connection that the goodbye travels on.
    this.sayGoodbye("gameClosed");
    await this.end(localSessionExitedDecision);
  }

  /** The other player needn't wait for us to come back. */
  sayGoodbye(reason: string): void {
    this.post({ reason, type: "playerExited" });
  }

  private async fail(
    message: string,
    socketCloseReason: DesktopNetplaySocketCloseReason,
  ): Promise<void> {
    await this.end(
      resolveDesktopNetplayTransportFailureDecision(this.context, message, socketCloseReason),
    );
  }

  /** Only the first end counts; whoever asks again waits for that one. */
  end(decision: DesktopNetplayEndSessionDecision): Promise<void> {
    // The first decision wins: if the peer leaves and the socket then closes, the user reads about
    // the peer, and the second caller gets the same promise.
    this.ending ??= this.tearDown(decision);
    return this.ending;
  }

  /** No later room finds what this one's game has saved by itself. */
  private async keepLastState(): Promise<void> {
    // A game that never got to play has nothing new to save, and a lent one leaves no state
    // behind.
    if (!this.context.hasPlayed || this.context.isGameLent) return;
    if (!(await this.services.shouldAutosaveOnExit())) return;
    // Waits for the save or for eight seconds, whichever is first: a save of two seconds ends the
    // wait after two, one of twelve is no longer waited for after eight. Running out of time
    // counts as done, while a save that fails in time throws to closeGame. The abort clears the
    // timer, whose rejection is swallowed.
    const patience = new AbortController();
    const { signal } = patience;
    const timer = setTimeout(longestAutosaveMs, undefined, { signal }).catch(() => {});
    await Promise.race([this.game.autosave(), timer]).finally(() => patience.abort());
  }

  /** A game whose last state can't be saved stays: there may be room for it again. */
  private async closeGame(): Promise<void> {
    // Netplay mode is left before the save, so the state is saved from a game that is no longer in
    // a session.
    await this.game.leaveNetplayMode();
    try {
      await this.keepLastState();
    } catch (error) {
      // If the game has vanished meanwhile, there is nothing to keep open, and the message of the
      // decision stands.
      if (!this.game.findActiveSession()) return;
      await this.game.pause();
      const problem = "The game stays open, because its last state couldn't be saved";
      this.unsavedGameMessage = explainFailure(error as Error, problem).message;
      return;
    }
    await this.game.close();
  }

  private async tearDown(decision: DesktopNetplayEndSessionDecision): Promise<void> {
    // The order matters. The abort stops reconnecting first, and the runner's events are cut off
    // before the game is touched, so that closing it isn't taken for another exit.
    this.over.abort();
    this.heartbeat.stop();
    this.disconnectFromRunner();
    this.connection?.close(decision.socketCloseReason);
    // A game that is still loading can be closed or suspended only once its launch has settled.
    await this.launch;
    if (decision.closeRunningSession) await this.closeGame();
    else await this.game.suspend();
    const { netplaySessionId } = this.context;
    if (netplaySessionId !== null) {
      // A failed cleanup is ignored, so the error below is still shown.
      await this.services.snapshotTransferService.cleanup(netplaySessionId).catch(() => {});
    }
    // The unsaved game takes precedence, and it is shown even when the user left by choice and the
    // decision has no message.
    const errorMessage = this.unsavedGameMessage ?? decision.errorMessage;
    if (errorMessage !== null) this.state.setError(errorMessage);
  }
}
