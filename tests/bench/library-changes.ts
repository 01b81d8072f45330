/*
 * Times single changes of a large library, in a process of its own that reports to its parent. The
 * library is first scanned and every game is given a description, all untimed, so that the changes
 * meet full records. Then each change runs alone through one measuring function, which adds its
 * cost to a shared list. The list is sent once, at the end.
 */
import { writeFile } from "node:fs/promises";
import path from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import type { LibraryGame, RemoteLibraryGameMetadata } from "@retrovane/shared/library";
import { createLibrary } from "../library-process/library.ts";

/** What one change of a large library cost, in milliseconds. */
export interface ChangeCost {
  name: string;
  longestPauseMs: number;
  timeMs: number;
}

const about = "A hero sets out to find the lost crown, and many a secret on the way. ".repeat(10);
const userDataPath = process.env.LIBRARY_USER_DATA ?? "";
const costs: ChangeCost[] = [];

async function measure<Result>(name: string, change: () => Promise<Result>): Promise<Result> {
  // Every change gets its own monitor, so one pause cannot count for two changes. The monitor
  // reports nanoseconds: 12,000,000 becomes 12 ms.
  const pauses = monitorEventLoopDelay({ resolution: 1 });
  pauses.enable();
  const start = performance.now();
  const result = await change();
  const timeMs = performance.now() - start;
  costs.push({ name, longestPauseMs: pauses.max / 1e6, timeMs });
  return result;
}

const describe = (game: LibraryGame) => ({
  ...game,
  libraryGameId: game.id,
  remoteMetadata: { about, canonicalTitle: game.title } as RemoteLibraryGameMetadata,
});

const { directoryService, metadataFile, snapshotService } = createLibrary();
await snapshotService.lookThroughWatchFolders();
const { libraryGames } = await snapshotService.getSnapshot();
await metadataFile.updateMany(libraryGames.map(describe));

await measure("clearing leftovers", () => directoryService.ensureReady());
// The time covers writing the file, the scan that finds it and the new snapshot.
await measure("a new game", async () => {
  await writeFile(path.join(userDataPath, "watch-folder", "New.nes"), "a new game");
  await snapshotService.lookThroughWatchFolders();
  return snapshotService.getSnapshot();
});
/**
 * The same five games are edited and then deleted, so the edits have to come first.
 */
const changed = libraryGames.slice(0, 5);
for (const game of changed) {
  await measure("an edited title", () =>
    snapshotService.updateLibraryGameMetadata({ ...describe(game), title: "Edited" }),
  );
}
for (const { id } of changed) {
  await measure("a deleted game", () => snapshotService.deleteLibraryGame({ libraryGameId: id }));
}
// Both functions exist only in a process forked with a channel. Closing the channel stops it from
// keeping this process alive.
process.send?.(costs);
process.disconnect?.();
