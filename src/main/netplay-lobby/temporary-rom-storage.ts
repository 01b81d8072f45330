/*
 * Lays out, makes and removes the folders for lent ROMs, nested by lobby, proposal and transfer.
 * Resolving paths touches no disk; preparing makes the folder, and the cleanups remove one
 * transfer, a whole lobby, or transfers that have been idle too long. Parent folders go only when
 * they are empty, so that neighbouring transfers survive. A folder may vanish between two steps,
 * and the helpers therefore accept a missing one.
 */
import { mkdir, readdir, rm, rmdir, stat } from "node:fs/promises";
import path from "node:path";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { isDiscDescriptorFilePath } from "../library/disc-images/descriptor-references.ts";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";

const longestIdleMs = 24 * 60 * 60 * 1_000;

export interface DesktopNetplayTemporaryRomTransferKey {
  lobbyId: string;
  proposalId: string;
  transferId: string;
}

export interface DesktopNetplayTemporaryRomTransferPaths {
  manifestFilePath: string;
  partialPayloadFilePath: string;
  readyPayloadFilePath: string;
  transferDirectoryPath: string;
}

/** Keeps ROMs that were lent for a session: a folder for each lobby, proposed game and transfer. */
export class DesktopNetplayTemporaryRomStorageService {
  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  /**
   * The extension changes only the name of the ready payload. Cleanup can leave it out and still
   * reach the same folder.
   */
  resolveTransferPaths(
    { lobbyId, proposalId, transferId }: DesktopNetplayTemporaryRomTransferKey,
    fileExtension?: string,
  ): DesktopNetplayTemporaryRomTransferPaths {
    const transferDirectoryPath = this.paths.resolveNetplayTemporaryRomTransferDirectoryPath(
      lobbyId,
      proposalId,
      transferId,
    );
    return {
      manifestFilePath: path.join(transferDirectoryPath, "manifest.json"),
      partialPayloadFilePath: path.join(transferDirectoryPath, "payload.part"),
      readyPayloadFilePath: path.join(transferDirectoryPath, nameLentRom(fileExtension)),
      transferDirectoryPath,
    };
  }

  async prepareTransferDirectory(
    key: DesktopNetplayTemporaryRomTransferKey,
    fileExtension?: string,
  ): Promise<DesktopNetplayTemporaryRomTransferPaths> {
    const paths = this.resolveTransferPaths(key, fileExtension);
    // The recursive option also makes missing parents, and accepts a folder that is already there.
    await mkdir(paths.transferDirectoryPath, { recursive: true });
    return paths;
  }

  async cleanupTransfer(key: DesktopNetplayTemporaryRomTransferKey): Promise<void> {
    const { transferDirectoryPath } = this.resolveTransferPaths(key);
    const proposalDirectoryPath = path.dirname(transferDirectoryPath);
    await removeFolder(transferDirectoryPath);
    // This goes from the inside out: a proposal's folder can be empty only after its transfer is
    // gone, and the lobby's only after its last proposal.
    await removeEmptyFolder(proposalDirectoryPath);
    await removeEmptyFolder(path.dirname(proposalDirectoryPath));
  }

  async cleanupLobby(lobbyId: string): Promise<void> {
    await removeFolder(this.paths.resolveNetplayTemporaryRomLobbyDirectoryPath(lobbyId));
  }

  /** For lobbies that never ended properly. */
  async cleanupStaleTransfers(nowMs = Date.now()): Promise<void> {
    for (const lobbyPath of await listFolders(this.paths.getPaths().netplayRelayDirectoryPath)) {
      for (const proposalPath of await listFolders(lobbyPath)) {
        for (const transferPath of await listFolders(proposalPath)) {
          const lastActivityMs = await findLastActivityMs(transferPath);
          // The limit of 86,400,000 ms is inclusive: with now at 100,000,000, a last change at
          // 13,600,000 is removed and one at 13,600,001 stays.
          if (nowMs - lastActivityMs >= longestIdleMs) await removeFolder(transferPath);
        }
        await removeEmptyFolder(proposalPath);
      }
      await removeEmptyFolder(lobbyPath);
    }
  }
}

/** A sheet would lead the core to files of this computer. */
function nameLentRom(fileExtension = ""): string {
  const name = `payload.${fileExtension}`;
  const isKnown = defaultPlatformDescriptors.some((platform) =>
    platform.fileExtensions.includes(fileExtension),
  );
  // Only an extension that some platform lists gets into the name, so other text from the lobby
  // can't shape the path. "sfc" gives "payload.sfc". The match is exact: letter case and a leading
  // dot count.
  return isKnown && !isDiscDescriptorFilePath(name) ? name : "payload.rom";
}

async function findLastActivityMs(transferDirectoryPath: string): Promise<number> {
  const names = (await ignoreCodes(["ENOENT"], readdir(transferDirectoryPath))) ?? [];
  // The empty name stands for the folder itself, so an empty folder has an age too. The files are
  // asked as well, because a growing file doesn't change its folder's time.
  const times = ["", ...names].map(async (name) => {
    const status = await ignoreCodes(["ENOENT"], stat(path.join(transferDirectoryPath, name)));
    // A file that has just vanished counts as 0 and loses to the others. If the whole folder is
    // gone the result is 0, which looks stale, and removing it again does no harm.
    return status?.mtimeMs ?? 0;
  });
  return Math.max(...(await Promise.all(times)));
}

export async function listFolders(folderPath: string): Promise<string[]> {
  // A missing folder gives an empty list; other errors reach the caller. Links to folders are not
  // followed, since an entry for a link is no directory.
  const entries = await ignoreCodes(["ENOENT"], readdir(folderPath, { withFileTypes: true }));
  const folders = entries?.filter((entry) => entry.isDirectory()) ?? [];
  return folders.map(({ name }) => path.join(folderPath, name));
}

/** On Windows, another program may have a file open for a moment. */
export async function removeFolder(folderPath: string): Promise<void> {
  await rm(folderPath, { force: true, maxRetries: 5, recursive: true });
}

async function removeEmptyFolder(folderPath: string): Promise<void> {
  // The system itself refuses to remove a folder with entries, so no file can slip in between a
  // check and the removal. Depending on the platform the refusal is ENOTEMPTY or EEXIST.
  await ignoreCodes(["ENOENT", "ENOTEMPTY", "EEXIST"], rmdir(folderPath));
}

async function ignoreCodes<Result>(
  codes: readonly string[],
  work: Promise<Result>,
): Promise<Result | undefined> {
  // The work has already begun when it is passed in; awaiting it inside the try is what catches
  // its rejection. A listed code turns into undefined, anything else is thrown on.
  try {
    return await work;
  } catch (error) {
    if (!codes.includes(String((error as NodeJS.ErrnoException).code))) throw error;
  }
}
