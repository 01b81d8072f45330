import { once } from "node:events";
import { createBackups } from "./library.ts";

// Starts as the back end does, and makes or brings back the backup that is named each time it is told to.

const [action, archivePath = ""] = process.argv.slice(2);
const { desktopBackupExportService, desktopBackupImportService, library } = createBackups();
await library.directoryService.ensureReady();
await library.snapshotService.lookThroughWatchFolders();
for (;;) {
  const told = once(process, "message");
  process.send?.("ready");
  await told;
  if (action === "export") {
    const request = { categories: {}, romScope: { kind: "allSystems" } } as const;
    await desktopBackupExportService.exportBackupToFile(request, archivePath);
  } else {
    await desktopBackupImportService.importBackup({ backupFilePath: archivePath });
  }
}
