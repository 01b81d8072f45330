import { mkdir, readdir, rm } from "node:fs/promises";
import path from "node:path";
import {
  isProcessRunning,
  removeAbandonedSevenZipCaches,
} from "@retrovane/node-kit/archive/seven-zip-cache-folder";
import { sliceForOthers } from "@retrovane/node-kit/slices";
import { isLeftoverTemporaryName } from "@retrovane/node-kit/temporary-names";
import { listFilesWithin } from "../file-threads/file-threads.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";

/** Makes the managed library's folders and removes what an interrupted run left behind. */
export class DesktopManagedLibraryDirectoryService {
  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {}

  async ensureReady(): Promise<void> {
    const paths = this.pathResolver.getPaths();
    await Promise.all(
      [
        paths.artworkDirectoryPath,
        paths.biosDirectoryPath,
        paths.cheatsDirectoryPath,
        paths.clipsDirectoryPath,
        paths.configsDirectoryPath,
        paths.coreNetplaySaveDataDirectoryPath,
        paths.coreSaveDataDirectoryPath,
        paths.coreSystemDataDirectoryPath,
        paths.metadataDirectoryPath,
        paths.netplayRelayDirectoryPath,
        paths.preferencesDirectoryPath,
        paths.romsDirectoryPath,
        paths.saveStatesDirectoryPath,
        paths.screenshotsDirectoryPath,
      ].map((directoryPath) => mkdir(directoryPath, { recursive: true })),
    );
    const { rootDirectoryPath } = paths;
    const found = await listFilesWithin(rootDirectoryPath, { includesEmptyFolders: true });
    for await (const files of sliceForOthers(found)) {
      const leftovers = files.map(({ filePath }) => findLeftover(filePath, rootDirectoryPath));
      await removeAll(new Set(leftovers));
    }
    // Games that lie behind a link, and what lies beside the files of this folder's owner.
    for (const directoryPath of [paths.romsDirectoryPath, path.dirname(rootDirectoryPath)]) {
      const names = (await readdir(directoryPath)).filter(isLeftover);
      await removeAll(names.map((name) => path.join(directoryPath, name)));
    }
    await removeAbandonedSevenZipCaches();
  }
}

/** The runner may still be finishing what it saves of the last game. */
function isLeftover(name: string): boolean {
  return isLeftoverTemporaryName(name, isProcessRunning);
}

/** The path up to the name that tells it; a folder's name counts for all that is in it. */
function findLeftover(filePath: string, directoryPath: string): string | undefined {
  const names = filePath.slice(directoryPath.length + 1).split(path.sep);
  const index = names.findIndex(isLeftover);
  return index < 0 ? undefined : path.join(directoryPath, ...names.slice(0, index + 1));
}

async function removeAll(filePaths: Iterable<string | undefined>): Promise<void> {
  for (const filePath of filePaths) {
    if (filePath) await rm(filePath, { recursive: true, force: true }).catch(() => {});
  }
}
