/*
 * Runs one export or import of a backup in this process and sends its cost to the parent as a
 * single message. The content hashes are read before the clocks start, so that only the backup
 * itself is counted.
 */
import { monitorEventLoopDelay } from "node:perf_hooks";
import { createBackups } from "../library-process/library.ts";

/** What one export or import cost. */
export interface BackupCost {
  longestPauseMs: number;
  /** More than before it began. */
  memoryBytes: number;
  timeMs: number;
}

const [action, archivePath = ""] = process.argv.slice(2);
const { desktopBackupExportService, desktopBackupImportService, library } = createBackups();
await library.directoryService.ensureReady();
for (const { source } of await library.snapshotService.readSingleDiscs()) {
  // The library has known this since it copied the games.
  if (source.kind === "file") await library.contentHasher.readContentHash(source.filePath);
}

const memoryBefore = process.memoryUsage.rss();
/**
 * Starts at the first reading, so the difference is never negative. Peaks between two samples go
 * unseen.
 */
let mostMemory = memoryBefore;
const memoryTimer = setInterval(() => {
  mostMemory = Math.max(mostMemory, process.memoryUsage.rss());
}, 20);
const pauses = monitorEventLoopDelay({ resolution: 1 });
pauses.enable();
const start = performance.now();
// Any other word than "export" runs an import.
if (action === "export") {
  const request = { categories: {}, romScope: { kind: "allSystems" } } as const;
  await desktopBackupExportService.exportBackupToFile(request, archivePath);
} else {
  await desktopBackupImportService.importBackup({ backupFilePath: archivePath });
}
/**
 * The histogram counts in nanoseconds: 12,000,000 becomes 12 ms.
 */
const cost: BackupCost = {
  longestPauseMs: pauses.max / 1e6,
  memoryBytes: mostMemory - memoryBefore,
  timeMs: performance.now() - start,
};
clearInterval(memoryTimer);
// Exits only after the message has been handed over; an earlier exit could lose it.
process.send?.(cost, () => process.exit());
