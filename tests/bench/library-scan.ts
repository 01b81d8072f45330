/*
 * Scans the watch folders as often as the first argument says and sends the cost of each scan to
 * the parent process. All scans share one library, so those after the first meet what it has
 * already recorded.
 */
import { readFileSync } from "node:fs";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { createLibrary } from "../library-process/library.ts";

/** What one scan cost, in milliseconds and bytes. */
export interface ScanCost {
  bytesRead: number;
  gameCount: number;
  longestPauseMs: number;
  /**
   * The peak of the whole process so far, so it never falls from one scan to the next.
   */
  peakMemoryBytes: number;
  timeMs: number;
}

const { snapshotService } = createLibrary();

async function measureScan(): Promise<ScanCost> {
  const pauses = monitorEventLoopDelay({ resolution: 1 });
  pauses.enable();
  const bytesReadBefore = countBytesRead();
  const start = performance.now();
  await snapshotService.lookThroughWatchFolders();
  const { libraryGames } = await snapshotService.getSnapshot();
  const timeMs = performance.now() - start;
  return {
    bytesRead: countBytesRead() - bytesReadBefore,
    gameCount: libraryGames.length,
    longestPauseMs: pauses.max / 1e6,
    peakMemoryBytes: process.resourceUsage().maxRSS * 1024,
    timeMs,
  };
}

/**
 * Linux counts here all bytes that read calls returned, from the disk or from its cache alike.
 */
function countBytesRead(): number {
  return Number(/rchar: (\d+)/.exec(readFileSync("/proc/self/io", "utf8"))?.[1]);
}

const costs: ScanCost[] = [];
for (let scan = 0; scan < Number(process.argv[2]); scan += 1) {
  costs.push(await measureScan());
}
process.send?.(costs);
