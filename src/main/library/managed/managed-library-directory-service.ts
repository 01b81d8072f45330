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
    const directoryPaths = [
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
      paths.saveStateLibraryDirectoryPath,
      paths.saveStatesDirectoryPath,
      paths.screenshotsDirectoryPath,
    ];
    await Promise.all(directoryPaths.map((each) => mkdir(each, { recursive: true })));
    // One by one, as each may be a link to another disk.
    for (const directoryPath of directoryPaths) {
      const found = await listFilesWithin(directoryPath, { includesEmptyFolders: true });
      for await (const files of sliceForOthers(found)) {
        const leftovers = files.map(({ filePath }) => findLeftover(filePath, directoryPath));
        await removeAll(new Set(leftovers));
      }
    }
    // What lies beside the files of this folder's owner.
    const ownerPath = path.dirname(paths.rootDirectoryPath);
    const names = (await readdir(ownerPath)).filter(isLeftover);
    await removeAll(names.map((name) => path.join(ownerPath, name)));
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
