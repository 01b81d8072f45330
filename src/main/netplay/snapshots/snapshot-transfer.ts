import { randomUUID } from "node:crypto";
import { mkdir, open, rm, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import {
  maxNetplaySnapshotChunkBytes,
  type NetplayRoomMessage,
  type NetplaySnapshotFileRelayGrant,
  type NetplaySnapshotManifest,
} from "@retrovane/netplay-sdk";
import type { NetplayRoom, NetplayTransferProgress } from "@retrovane/shared/netplay";
import type { DesktopManagedLibraryPathResolver } from "../../library/managed/managed-library-paths.ts";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { DesktopNetplayFileHasher } from "../file-hasher.ts";
import type { DesktopNetplayFileRelayTransferWorker } from "../file-relay/transfer-worker.ts";

const mebibyte = 1024 * 1024;
const inlineSnapshotLimitBytes = 8 * mebibyte;

export const netplaySyncSlotId = "netplay-sync";

interface FileRelayTransfer {
  grant: NetplaySnapshotFileRelayGrant;
  onProgress(progress: NetplayTransferProgress): void;
  signal: AbortSignal;
}

/** Moves a game's state from the host to the guest, and keeps the files that this takes. */
export class DesktopNetplaySnapshotTransferService {
  constructor(
    private readonly paths: DesktopManagedLibraryPathResolver,
    private readonly hasher: DesktopNetplayFileHasher,
    private readonly worker: DesktopNetplayFileRelayTransferWorker,
    private readonly runner: RunnerProcessManager,
  ) {}

  // On the host

  /** The game as it stands. */
  async saveHostSnapshot(sessionId: string): Promise<string> {
    const stateFilePath = await this.prepareHostStateFile(sessionId);
    await this.runner.saveStateToFile({
      previewFilePath: this.paths.resolveNetplaySnapshotPreviewFilePath(sessionId),
      sessionId,
      slotId: netplaySyncSlotId,
      stateFilePath,
    });
    return stateFilePath;
  }

  /** The game as it stood at a frame that the players have compared. */
  async saveHostRepairSnapshot(sessionId: string, frame: number): Promise<string> {
    const stateFilePath = await this.prepareHostStateFile(sessionId);
    await this.runner.saveNetplayStateFrameToFile({ frame, sessionId, stateFilePath });
    return stateFilePath;
  }

  async describeSnapshot(
    stateFilePath: string,
    repairFrame: number,
    maxSnapshotBytes: number,
  ): Promise<NetplaySnapshotManifest> {
    const totalBytes = await assertSnapshotFileWithinLimit(stateFilePath, maxSnapshotBytes);
    const sha256 = await this.hasher.hashFile(stateFilePath);
    return { repairFrame, sha256, snapshotId: randomUUID().replaceAll("-", ""), totalBytes };
  }

  /** Each piece is made only when the one before has left: the line is needed for other things too. */
  async sendPieces(
    stateFilePath: string,
    manifest: NetplaySnapshotManifest,
    send: (message: NetplayRoomMessage) => Promise<void>,
  ): Promise<void> {
    const { repairFrame, snapshotId, totalBytes } = manifest;
    const file = await open(stateFilePath);
    try {
      const buffer = Buffer.alloc(maxNetplaySnapshotChunkBytes);
      for (let index = 0; index * buffer.length < totalBytes; index++) {
        const { bytesRead } = await file.read(buffer, 0, buffer.length, index * buffer.length);
        const bytes = [...buffer.subarray(0, bytesRead)];
        await send({ chunk: { bytes, index, repairFrame, snapshotId }, type: "snapshotChunk" });
      }
    } finally {
      await file.close();
    }
  }

  uploadSnapshotFile(stateFilePath: string, transfer: FileRelayTransfer): Promise<void> {
    return this.worker.uploadFile({
      ...adaptTransfer(transfer),
      sourceFilePath: stateFilePath,
    });
  }

  // On the guest: each state has a file of its own, so that a late one can't take another's place

  async writeReceivedSnapshot(
    sessionId: string,
    bytes: Buffer,
    { sha256 }: NetplaySnapshotManifest,
  ): Promise<string> {
    if (this.hasher.hashBuffer(bytes) !== sha256) {
      throw new Error("Received netplay snapshot checksum did not match.");
    }
    const stateFilePath = this.createGuestStateFilePath(sessionId);
    await mkdir(path.dirname(stateFilePath), { recursive: true });
    await writeFile(stateFilePath, bytes);
    return stateFilePath;
  }

  async downloadSnapshotFile(
    sessionId: string,
    transfer: FileRelayTransfer,
    maxSnapshotBytes: number,
  ): Promise<string> {
    if (transfer.grant.manifest.totalBytes > maxSnapshotBytes) {
      throw new Error("Received netplay snapshot is larger than the limit.");
    }
    return this.worker.downloadFile({
      ...adaptTransfer(transfer),
      destinationFilePath: this.createGuestStateFilePath(sessionId),
    });
  }

  /** The loaded game must be able to write its state again, or it could never be repaired. */
  async validateLoadedSnapshot(sessionId: string, maxSnapshotBytes: number): Promise<void> {
    const directoryPath = this.paths.resolveNetplaySnapshotDirectoryPath(sessionId);
    const previewFilePath = path.join(directoryPath, "validation-preview.png");
    const stateFilePath = path.join(directoryPath, "validation-state.ss");
    try {
      await this.runner.saveStateToFile({
        previewFilePath,
        sessionId,
        slotId: "netplay-validation",
        stateFilePath,
      });
      await assertSnapshotFileWithinLimit(stateFilePath, maxSnapshotBytes);
    } finally {
      await Promise.all([previewFilePath, stateFilePath].map((file) => rm(file, { force: true })));
    }
  }

  // On both

  async cleanup(sessionId: string): Promise<void> {
    const directoryPath = this.paths.resolveNetplaySnapshotDirectoryPath(sessionId);
    await rm(directoryPath, { force: true, recursive: true });
  }

  private async prepareHostStateFile(sessionId: string): Promise<string> {
    const stateFilePath = this.paths.resolveNetplaySnapshotStateFilePath(sessionId);
    await mkdir(path.dirname(stateFilePath), { recursive: true });
    return stateFilePath;
  }

  private createGuestStateFilePath(sessionId: string): string {
    const directoryPath = this.paths.resolveNetplaySnapshotDirectoryPath(sessionId);
    return path.join(directoryPath, `received-${randomUUID()}.ss`);
  }
}

export function resolveDesktopNetplaySnapshotTransferMode(
  { players }: NetplayRoom,
  totalBytes: number,
): "inline" | "fileRelay" {
  const present = players.filter(({ occupied }) => occupied);
  const supportsFileRelay =
    present.length > 0 && present.every((player) => player.supportsStateFileRelay === true);
  return totalBytes > inlineSnapshotLimitBytes && supportsFileRelay ? "fileRelay" : "inline";
}

/** Gives the file's size. */
export async function assertSnapshotFileWithinLimit(
  stateFilePath: string,
  maxSnapshotBytes: number,
): Promise<number> {
  const { size } = await stat(stateFilePath);
  if (size > maxSnapshotBytes) {
    const limit = `${Math.round(maxSnapshotBytes / mebibyte)} MiB`;
    throw new Error(`Netplay sync snapshot is larger than the ${limit} limit for this core.`);
  }
  return size;
}

function adaptTransfer({ grant: { manifest, ...grant }, onProgress, signal }: FileRelayTransfer) {
  return {
    grant: { ...grant, sha256: manifest.sha256, sizeBytes: manifest.totalBytes },
    onProgress,
    purpose: "state-snapshot" as const,
    signal,
  };
}
