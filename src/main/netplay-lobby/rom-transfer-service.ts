/*
 * Carries a lobby's ROM loans between the disk and the relay worker. Sending looks the chosen game
 * up in the library and hands its path to the worker; taking makes a folder, writes a manifest and
 * lets the worker fill in the payload. The caller's grant, progress callback and abort signal pass
 * through unchanged. The service holds no state between calls, so a download's only trace here is
 * its folder.
 */
import { writeFile } from "node:fs/promises";
import type { NetplayLobbyRomTransferGrant } from "@retrovane/netplay-sdk";
import type { LobbyGameCandidate, NetplayTransferProgress } from "@retrovane/shared/netplay";
import type { DesktopNetplayFileRelayTransferWorker } from "../netplay/file-relay/transfer-worker.ts";
import type { DesktopNetplayLocalRomFinder } from "./local-rom-finder.ts";
import type { DesktopNetplayTemporaryRomStorageService } from "./temporary-rom-storage.ts";

export interface RomTransfer {
  grant: NetplayLobbyRomTransferGrant;
  onProgress: (progress: NetplayTransferProgress) => void;
  signal: AbortSignal;
}

/** Lends a ROM to another player of the lobby, or takes one. */
export class DesktopNetplayLobbyRomTransferService {
  constructor(
    private readonly roms: DesktopNetplayLocalRomFinder,
    private readonly storage: DesktopNetplayTemporaryRomStorageService,
    private readonly worker: DesktopNetplayFileRelayTransferWorker,
  ) {}

  async uploadRom({ game, ...transfer }: RomTransfer & { game: LobbyGameCandidate }) {
    const rom = await this.roms.findInLibrary(game);
    if (!rom) throw new Error("The selected ROM is not available for upload.");
    await this.worker.uploadFile({
      ...transfer,
      purpose: "temporary-rom",
      sourceFilePath: rom.filePath,
    });
  }

  /** Returns where the ROM is. A failure leaves nothing behind. */
  async downloadRom({
    fileExtension,
    lobbyId,
    ...transfer
  }: RomTransfer &
    Pick<LobbyGameCandidate, "fileExtension"> & { lobbyId: string }): Promise<string> {
    const { proposalId, sha256, sizeBytes, transferId } = transfer.grant;
    // Declared outside the try, because the catch needs the same key to find the folder again.
    const key = { lobbyId, proposalId, transferId };
    try {
      const paths = await this.storage.prepareTransferDirectory(key, fileExtension);
      const manifest = { proposalId, sha256, sizeBytes, transferId };
      await writeFile(paths.manifestFilePath, JSON.stringify(manifest));
      // The await matters: a bare return would let a rejected download slip past the catch, and
      // the folder would stay.
      return await this.worker.downloadFile({
        ...transfer,
        destinationFilePath: paths.readyPayloadFilePath,
        partialFilePath: paths.partialPayloadFilePath,
        purpose: "temporary-rom",
      });
    } catch (error) {
      // An error from the cleanup is dropped, so that the caller hears why the transfer failed.
      await this.storage.cleanupTransfer(key).catch(() => {});
      throw error;
    }
  }
}
