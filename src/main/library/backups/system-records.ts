/*
 * Adds up game counts and ROM sizes per console in one pass over a backup's games, then returns
 * the consoles in order of title.
 */
import type { BackupSystemRecord } from "@retrovane/shared/backup";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import type { BackupGameRecord } from "./backup-manifest.ts";

const platformTitleById: ReadonlyMap<string, string> = new Map(
  defaultPlatformDescriptors.map(({ displayName, id }) => [id, displayName]),
);

/** The games of each console, without those that were deleted. */
export function countSystems(
  games: Iterable<Pick<BackupGameRecord, "isDeleted" | "platformId" | "romSizeBytes">>,
): BackupSystemRecord[] {
  const recordByPlatformId = new Map<string, BackupSystemRecord>();
  for (const { isDeleted, platformId, romSizeBytes } of games) {
    if (isDeleted) continue;
    // A console without a descriptor still gets a record, with its id as the title.
    const title = platformTitleById.get(platformId) ?? platformId;
    const record = recordByPlatformId.get(platformId) ?? {
      gameCount: 0,
      platformId,
      romSizeBytes: 0,
      title,
    };
    record.gameCount += 1;
    record.romSizeBytes += romSizeBytes;
    // Needed for a new record; for a known one it stores the same object again.
    recordByPlatformId.set(platformId, record);
  }
  return [...recordByPlatformId.values()].sort((a, b) => a.title.localeCompare(b.title));
}
