import { once } from "node:events";
import { createLibrary } from "./library.ts";

// Starts the library as the back end does and imports the files that are named, again and again.
// Tells what the library holds after each step, and waits to be told to go on.

// Where a test can see what is left behind.
process.env.TMPDIR = process.env.LIBRARY_USER_DATA;

async function tell(message: unknown): Promise<void> {
  const answered = once(process, "message");
  process.send?.(message);
  await answered;
}

for (;;) {
  await tell("about to start");
  const { directoryService, snapshotService } = createLibrary();
  const ready = directoryService.ensureReady();
  await snapshotService.lookThroughWatchFolders();
  await tell((await snapshotService.getSnapshot()).libraryGames);
  const snapshot = await snapshotService.addImportedSourcePaths(process.argv.slice(2));
  await ready;
  await tell(snapshot.libraryGames);
}
