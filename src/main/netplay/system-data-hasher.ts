import path from "node:path";
import { listFilesWithin } from "../library/file-threads/file-threads.ts";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { DesktopNetplayFileHasher } from "./file-hasher.ts";

/** One digest for the start-up files of a core, such as a BIOS. */
export class DesktopNetplaySystemDataHasher {
  constructor(
    private readonly paths: DesktopManagedLibraryPathResolver,
    private readonly hasher: DesktopNetplayFileHasher,
  ) {}

  /** Null when the core has none. */
  async hashCoreSystemData(coreId: string): Promise<string | null> {
    const rootPath = this.paths.resolveCoreSystemDataDirectoryPath(coreId);
    const files = await listFilesWithin(rootPath);
    const records = await Promise.all(
      files.map(async ({ filePath, version }) => ({
        path: path.relative(rootPath, filePath).split(path.sep).join("/"),
        sha256: await this.hasher.hashFile(filePath),
        sizeBytes: version.size,
      })),
    );
    if (records.length === 0) return null;
    return this.hasher.hashStableJson(records.sort((a, b) => comparePaths(a.path, b.path)));
  }
}

/** The same order on every computer, whatever its language. */
const { compare: comparePaths } = new Intl.Collator("en");
