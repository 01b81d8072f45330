import type { Dirent } from "node:fs";
import { mkdir, readdir, rm } from "node:fs/promises";
import path from "node:path";
import { removeAbandonedSevenZipCaches } from "../archive/seven-zip-cache-folder.ts";
import { isLeftoverTemporaryName } from "../temporary-names.ts";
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
    await Promise.all([
      removeLeftovers(paths.clipsDirectoryPath, { recursive: true }),
      removeLeftovers(paths.romsDirectoryPath, { recursive: true }),
      removeLeftovers(paths.saveStatesDirectoryPath, { recursive: true }),
      removeLeftovers(paths.screenshotsDirectoryPath, { recursive: true }),
      removeLeftovers(paths.metadataDirectoryPath, { recursive: true }),
      removeLeftovers(paths.preferencesDirectoryPath, { recursive: false }),
      removeLeftovers(path.dirname(paths.rootDirectoryPath), { recursive: false }),
      removeAbandonedSevenZipCaches(),
    ]);
  }
}

async function removeLeftovers(
  directoryPath: string,
  options: { recursive: boolean },
): Promise<void> {
  const entries: Dirent[] = await readdir(directoryPath, { withFileTypes: true }).catch(() => []);
  await Promise.all(
    entries.map(async (entry) => {
      const entryPath = path.join(directoryPath, entry.name);
      if (isLeftoverTemporaryName(entry.name)) {
        await rm(entryPath, { recursive: true, force: true });
      } else if (entry.isDirectory() && options.recursive) {
        await removeLeftovers(entryPath, options);
      }
    }),
  );
}
