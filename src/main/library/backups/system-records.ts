import type { BackupSystemRecord } from "@retrovane/shared/backup";
import type { LibraryGame } from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";

const platformTitleById: ReadonlyMap<string, string> = new Map(
  defaultPlatformDescriptors.map(({ displayName, id }) => [id, displayName]),
);

/** The games of each console, counted. */
export class SystemRecords {
  private readonly recordByPlatformId = new Map<string, BackupSystemRecord>();

  add({ systemId: platformId }: LibraryGame, romSizeBytes: number): void {
    const title = platformTitleById.get(platformId) ?? platformId;
    const record = this.recordByPlatformId.get(platformId) ?? {
      gameCount: 0,
      platformId,
      romSizeBytes: 0,
      title,
    };
    record.gameCount += 1;
    record.romSizeBytes += romSizeBytes;
    this.recordByPlatformId.set(platformId, record);
  }

  list(): BackupSystemRecord[] {
    return [...this.recordByPlatformId.values()].sort((a, b) => a.title.localeCompare(b.title));
  }
}
