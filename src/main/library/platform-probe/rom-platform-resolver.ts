import type { PlatformDescriptor } from "@retrovane/shared/platform";
import type { ArchiveReader } from "../archive/archive-reader.ts";

/** Finds the console of a game file; absent means that the file is no game. */
export class DesktopRomPlatformResolver {
  constructor(private readonly platforms: readonly PlatformDescriptor[]) {}

  async resolveFilePath(_filePath: string): Promise<PlatformDescriptor | undefined> {
    throw new Error(`Not built yet (${this.platforms.length} platforms).`);
  }

  async resolveArchiveEntryPath(
    _entryPath: string,
    _archiveReader: ArchiveReader,
  ): Promise<PlatformDescriptor | undefined> {
    throw new Error("Not built yet.");
  }
}
