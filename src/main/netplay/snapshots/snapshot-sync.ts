import { rm } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import type {
  NetplaySnapshotChunk,
  NetplaySnapshotFileRelayGrant,
  NetplaySnapshotManifest,
} from "@retrovane/netplay-sdk";
import {
  type DesktopNetplayControllerRuntimePolicy,
  type NetplayRoom,
  requireDesktopNetplayControllerRuntimePolicy,
} from "@retrovane/shared/netplay";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { DesktopNetplayWebSocketConnection } from "../connection/room-connection.ts";
import type { DesktopNetplayRoom } from "../room/netplay-room.ts";
import { ReceivedSnapshotPieces } from "./received-pieces.ts";
import {
  type DesktopNetplaySnapshotTransferService,
  netplaySyncSlotId,
  resolveDesktopNetplaySnapshotTransferMode,
} from "./snapshot-transfer.ts";

const loadAttempts = 3;
const loadRetryDelayMs = 150;

/** Brings both players to the same state, before the game starts and after every fault. */
export class DesktopNetplaySnapshotSyncController {
  private readonly policy: DesktopNetplayControllerRuntimePolicy;
  private readonly receivedPieces: ReceivedSnapshotPieces;
  private pendingFileRelayUpload: {
    manifest: NetplaySnapshotManifest;
    stateFilePath: string;
  } | null = null;

  constructor(
    private readonly room: DesktopNetplayRoom,
    private readonly transfer: DesktopNetplaySnapshotTransferService,
    private readonly runner: RunnerProcessManager,
  ) {
    const { coreId, libraryGame } = room.context;
    this.policy = requireDesktopNetplayControllerRuntimePolicy({
      coreId,
      platformId: libraryGame.systemId,
    });
    this.receivedPieces = new ReceivedSnapshotPieces(this.policy.maxSnapshotBytes);
  }

  /** What was on its way counts no more. */
  reset(): void {
    this.receivedPieces.reset();
    this.pendingFileRelayUpload = null;
  }

  // The host

  /** Once for each time that the room asks for it. */
  async maybeSendHostSnapshot(
    room: NetplayRoom,
    connection: DesktopNetplayWebSocketConnection,
  ): Promise<void> {
    const { context, stateMachine } = this.room;
    const { resync } = stateMachine;
    if (room.status !== "syncingState") return;
    resync.markSnapshotNeeded();
    if (context.role !== "host" || context.snapshotSent) return;
    if (resync.current() && !resync.shouldSendHostSnapshot()) return;
    const session = this.room.game.findActiveSession();
    if (!session) throw new Error("Host game is no longer available for netplay sync.");
    context.snapshotSent = true;
    resync.markSnapshotSendStarted();
    try {
      await this.sendHostSnapshot(room, session.sessionId, connection);
    } catch (error) {
      if (!connection.signal.aborted) resync.markFailed((error as Error).message);
      throw error;
    }
  }

  private async sendHostSnapshot(
    room: NetplayRoom,
    sessionId: string,
    connection: DesktopNetplayWebSocketConnection,
  ): Promise<void> {
    const { step } = connection;
    const damagedFrame = this.room.stateMachine.resync.current()?.mismatch?.repairFrame;
    await step(() => this.runner.pause({ sessionId }));
    const stateFilePath = await step(() =>
      damagedFrame === undefined
        ? this.transfer.saveHostSnapshot(sessionId)
        : this.transfer.saveHostRepairSnapshot(sessionId, damagedFrame),
    );
    await this.loadSnapshot(sessionId, stateFilePath, connection);
    const manifest = await step(() =>
      this.transfer.describeSnapshot(
        stateFilePath,
        damagedFrame ?? room.frameClock.nextReleaseFrame,
        this.policy.maxSnapshotBytes,
      ),
    );
    if (resolveDesktopNetplaySnapshotTransferMode(room, manifest.totalBytes) === "fileRelay") {
      this.pendingFileRelayUpload = { manifest, stateFilePath };
      await this.room.send({ manifest, type: "snapshotFileRelayRequested" }, connection);
      return;
    }
    await this.transfer.sendPieces(stateFilePath, manifest, (message) =>
      this.room.send(message, connection),
    );
    await this.room.send({ manifest, type: "snapshotComplete" }, connection);
    await this.sendReady(connection);
  }

  async uploadFileRelaySnapshot(
    grant: NetplaySnapshotFileRelayGrant,
    connection: DesktopNetplayWebSocketConnection,
  ): Promise<void> {
    if (grant.role !== "upload") {
      throw new Error("Netplay snapshot file relay grant is not an upload grant.");
    }
    const upload = this.pendingFileRelayUpload;
    if (!upload) throw new Error("No pending netplay snapshot relay upload.");
    const { manifest, transferId } = grant;
    const members = ["repairFrame", "sha256", "snapshotId", "totalBytes"] as const;
    if (members.some((member) => manifest[member] !== upload.manifest[member])) {
      throw new Error("Netplay snapshot file relay grant manifest did not match.");
    }
    await connection.step(() =>
      this.transfer.uploadSnapshotFile(upload.stateFilePath, this.follow(grant, connection)),
    );
    this.pendingFileRelayUpload = null;
    await this.room.send(
      { manifest, transferId, type: "snapshotFileRelayUploadComplete" },
      connection,
    );
    await this.sendReady(connection);
  }

  // The guest

  receiveChunk(chunk: NetplaySnapshotChunk): void {
    if (this.room.context.role !== "guest") return;
    this.room.stateMachine.resync.markSnapshotReceiveStarted();
    this.receivedPieces.add(chunk);
  }

  async loadGuestSnapshot(
    manifest: NetplaySnapshotManifest,
    connection: DesktopNetplayWebSocketConnection,
  ): Promise<void> {
    await this.loadGuestState(connection, async (sessionId) => {
      const bytes = this.receivedPieces.collect(manifest);
      this.receivedPieces.reset();
      return this.transfer.writeReceivedSnapshot(sessionId, bytes, manifest);
    });
  }

  async loadGuestRelayedSnapshot(
    grant: NetplaySnapshotFileRelayGrant,
    connection: DesktopNetplayWebSocketConnection,
  ): Promise<void> {
    if (grant.role !== "download") {
      throw new Error("Netplay snapshot file relay grant is not a download grant.");
    }
    await this.loadGuestState(connection, (sessionId) =>
      this.transfer.downloadSnapshotFile(
        sessionId,
        this.follow(grant, connection),
        this.policy.maxSnapshotBytes,
      ),
    );
  }

  private async loadGuestState(
    connection: DesktopNetplayWebSocketConnection,
    obtainStateFile: (sessionId: string) => Promise<string>,
  ): Promise<void> {
    if (this.room.context.role !== "guest") return;
    const { step } = connection;
    const { sessionId } = this.room.game.requireActiveSession();
    this.room.stateMachine.resync.markSnapshotLoadStarted();
    const stateFilePath = await step(() => obtainStateFile(sessionId));
    try {
      await this.loadSnapshot(sessionId, stateFilePath, connection);
    } finally {
      await rm(stateFilePath, { force: true });
    }
    if (this.policy.postLoadSnapshotValidation) {
      await step(() =>
        this.transfer.validateLoadedSnapshot(sessionId, this.policy.maxSnapshotBytes),
      );
    }
    await this.sendReady(connection);
  }

  // Both

  private async loadSnapshot(
    sessionId: string,
    stateFilePath: string,
    { signal, step }: DesktopNetplayWebSocketConnection,
  ): Promise<void> {
    if (this.room.stateMachine.resync.current()) {
      if (!this.room.game.findActiveSession()) {
        throw new Error("Cannot load netplay snapshot because the active game changed.");
      }
      await step(() => this.runner.stopNetplayMode({ sessionId }));
    }
    for (let attempt = 1; ; attempt++) {
      try {
        const state = { sessionId, slotId: netplaySyncSlotId, stateFilePath };
        return await step(() => this.runner.loadStateFromFile(state));
      } catch (error) {
        if (attempt === loadAttempts || signal.aborted) throw error;
        await delay(loadRetryDelayMs * attempt, undefined, { signal });
      }
    }
  }

  private async sendReady(connection: DesktopNetplayWebSocketConnection): Promise<void> {
    this.room.stateMachine.resync.markSnapshotLoadComplete();
    const network = this.room.telemetry.consumeNetworkReport();
    await this.room.send({ network, type: "ready" }, connection);
  }

  private follow(
    grant: NetplaySnapshotFileRelayGrant,
    { signal }: DesktopNetplayWebSocketConnection,
  ) {
    return {
      grant,
      onProgress: this.room.showTransferProgress,
      signal,
    };
  }
}
