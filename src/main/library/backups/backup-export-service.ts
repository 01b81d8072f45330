/*
 * Exports a backup from the user's request to a finished file, and passes on the summary for the
 * whole library. A request is normalized and turned into a plan, whose sources are written to a
 * temporary file in the destination folder. That file is read back and verified in full before it
 * is renamed to its final name. If sources had to be left out, the result says which, and the new
 * backup takes a free name instead of replacing an earlier one. Clean-up runs after success and
 * failure alike.
 */
import { rmSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import { isProcessRunning } from "@retrovane/node-kit/archive/seven-zip-cache-folder";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import { sliceForOthers } from "@retrovane/node-kit/slices";
import { explainFailure } from "@retrovane/node-kit/system-reason";
import { createTemporaryPath, isLeftoverTemporaryName } from "@retrovane/node-kit/temporary-names";
import type {
  BackupCategories,
  BackupExportRequest,
  BackupExportResult,
  BackupExportSummary,
} from "@retrovane/shared/backup";
import { dialog } from "electron";
import { findFile } from "../find-file.ts";
import { tellSome } from "../tell-some.ts";
import { type BackupFileSource, DesktopBackupArchiveCodec } from "./backup-archive-codec.ts";
import type { BackupManifest } from "./backup-manifest.ts";
import type { DesktopBackupCollaborators } from "./create-backups.ts";
import {
  DesktopBackupExportPlanBuilder,
  type NormalizedExportRequest,
} from "./export-plan-builder.ts";
import { createExportSummary } from "./export-summary.ts";
import { DesktopBackupExportSummaryReader } from "./export-summary-reader.ts";
import { StillCopies } from "./still-copies.ts";

export const backupFileFilter = { name: "Retrovane backup", extensions: ["rvbackup"] };

/**
 * Ignores case, so "Mine.RVBACKUP" counts as well.
 */
export function isBackupFileName(name: string): boolean {
  return name.toLowerCase().endsWith(".rvbackup");
}
/**
 * New temporary files are named with it, and leftovers are found by it, so both uses must share
 * this prefix.
 */
const unfinishedName = "retrovane-unfinished-backup";

/**
 * Makes backups, only when the user asks for one, and says how much one of the whole library would
 * take.
 */
export class DesktopBackupExportService {
  private readonly codec = new DesktopBackupArchiveCodec();
  private readonly planBuilder: DesktopBackupExportPlanBuilder;
  private readonly summaryReader: DesktopBackupExportSummaryReader;

  constructor(private readonly collaborators: DesktopBackupCollaborators) {
    const { library, pathResolver } = collaborators;
    this.planBuilder = new DesktopBackupExportPlanBuilder(collaborators);
    this.summaryReader = new DesktopBackupExportSummaryReader(
      library.snapshotService,
      pathResolver,
    );
  }

  getExportSummary(): Promise<BackupExportSummary> {
    return this.summaryReader.readSummary();
  }

  /** Asks where to save the archive. */
  async exportBackup(request: BackupExportRequest): Promise<BackupExportResult> {
    const { canceled, filePath } = await dialog.showSaveDialog({
      title: "Export Retrovane Backup",
      defaultPath: createBackupFileName(),
      filters: [backupFileFilter],
    });
    // Cancelling is not an error: the result then has null in all its fields.
    if (canceled || !filePath) {
      return { cloudBackup: null, filePath: null, leftOutNotice: null, summary: null };
    }
    return this.exportBackupToFile(request, await ensureBackupExtension(filePath));
  }

  /**
   * A backup that was there before stays until the new one is written and verified. It may be the only
   * one that has what the new one lacks: then it stays for good.
   */
  async exportBackupToFile(
    request: BackupExportRequest,
    archiveFilePath: string,
  ): Promise<BackupExportResult> {
    const { pathResolver, progressService } = this.collaborators;
    // Lives until the finally block, so it is disposed of only once the archive has been written
    // and verified.
    const copies = new StillCopies(pathResolver.getPaths().romsDirectoryPath);
    const directoryPath = path.dirname(archiveFilePath);
    // In the destination folder, so that the final rename stays on one disk; a rename can't move a
    // file to another.
    const unfinishedPath = createTemporaryPath(path.join(directoryPath, unfinishedName));
    // When the application is closed meanwhile, nothing should lie beside the user's own files.
    const removeAtEnd = () => rmSync(unfinishedPath, { force: true });
    // Exit handlers can't wait for promises, hence the synchronous removal.
    process.once("exit", removeAtEnd);
    try {
      // Inside the try, so a folder that can't be listed is reported like any other failure to
      // save.
      await removeUnfinishedBackups(directoryPath);
      const plan = await this.planBuilder.createExportPlan(normalizeExportRequest(request), copies);
      const { fileSources, totalSizeBytes: totalCount } = plan;
      const manifest = await this.codec.writeArchive({
        archiveFilePath: unfinishedPath,
        estimatedSourceSizeBytes: totalCount,
        fileSources,
        manifest: plan.manifest,
        progressService,
      });
      // Reads the finished file back from the disk, so that an earlier backup is not replaced on
      // the strength of the writing alone.
      await this.codec.readAndValidateArchive(unfinishedPath, {
        completedByteCap: totalCount,
        completedOffset: 0,
        operation: "export",
        progressService,
        totalCount,
      });
      const leftOutNotice = await describeLeftOut(fileSources, manifest);
      // With nothing left out, the chosen path is used even if a backup lies there. Otherwise a
      // free one is looked for, which is the chosen path itself if no file has it.
      const filePath = leftOutNotice ? await findFreePath(archiveFilePath) : archiveFilePath;
      await renamePatiently(unfinishedPath, filePath);
      progressService.update({
        completedCount: totalCount,
        detail: "Backup completed",
        operation: "export",
        phase: "complete",
        totalCount,
      });
      // The paths can differ only if something was left out, so the longer notice has a text to
      // begin with.
      return {
        cloudBackup: null,
        filePath,
        leftOutNotice:
          filePath === archiveFilePath
            ? leftOutNotice
            : `${leftOutNotice} So the earlier backup was kept, and the new one is "${path.basename(filePath)}".`,
        summary: await createExportSummary(manifest),
      };
    } catch (error) {
      const failure = explainFailure(error as Error, "The backup can't be saved");
      progressService.update({ detail: failure.message, operation: "export", phase: "error" });
      throw failure;
    } finally {
      // Without this, each export would leave another handler on the process.
      process.off("exit", removeAtEnd);
      // After the rename there is nothing left at this path, which force tolerates. Other failures
      // to remove it are ignored so that they don't hide the outcome of the export.
      await rm(unfinishedPath, { force: true }).catch(() => {});
      await copies.dispose();
    }
  }
}

/**
 * Categories that the request doesn't mention get their defaults, and platforms named twice count
 * once. Anything but a selection of systems means all of them.
 */
export function normalizeExportRequest({
  categories,
  romScope,
}: BackupExportRequest): NormalizedExportRequest {
  return {
    categories: { ...createDefaultCategories(), ...categories },
    romScope:
      romScope?.kind === "selectedSystems"
        ? { kind: "selectedSystems", platformIds: [...new Set(romScope.platformIds)] }
        : { kind: "allSystems" },
  };
}

export function createDefaultCategories(): BackupCategories {
  return { roms: true, saveStates: true, screenshots: true, settings: true };
}

/** Games by their titles, other files with their names. */
async function describeLeftOut(
  fileSources: readonly BackupFileSource[],
  { files, games }: BackupManifest,
): Promise<string | null> {
  // The codec adds one record for each source it wrote, so equal lengths mean that nothing is
  // missing.
  if (files.length === fileSources.length) return null;
  // The codec records normalized paths, so the sources must already have theirs in that form to be
  // found here.
  const writtenPaths = new Set<string>();
  for await (const someFiles of sliceForOthers(files)) {
    for (const file of someFiles) writtenPaths.add(file.path);
  }
  const titleById = new Map(games.map(({ id, title }) => [id, title]));
  // A set, because several ROM files of one game lead to the same title.
  const names = new Set<string>();
  for await (const someSources of sliceForOthers(fileSources)) {
    for (const { record } of someSources) {
      const { gameId = "", path: archivePath, role } = record;
      if (writtenPaths.has(archivePath)) continue;
      const title = titleById.get(gameId) ?? "";
      const name = path.posix.basename(archivePath);
      // An unreadable ROM of "My Game" gives "My Game"; an unreadable "slot1.state" gives "My Game
      // (slot1.state)".
      names.add(role === "rom" || name === gameId ? title : `${title} (${name})`);
    }
  }
  return tellSome([...names], (some) => `Left out, since they can't be read: ${some.join(", ")}.`);
}

/** The name that a new backup is given, without its folder. */
export function createBackupFileName(now = new Date()): string {
  // The date is the one in UTC, as in "Retrovane Backup 2026-12-01.rvbackup".
  const name = sanitizeBackupExportFileName(`Retrovane Backup ${now.toISOString().slice(0, 10)}`);
  return `${name}.rvbackup`;
}

export function sanitizeBackupExportFileName(text: string): string {
  // Control characters are replaced before white space is joined, so a tab inside the text becomes
  // an underscore, not a space: "A: B" with a tab after it and then "C" gives "A_ B_C".
  const name = text
    .trim()
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, "_")
    .replace(/\s+/g, " ");
  // Holds at most 96 characters, to which the extension is added later. A text that was empty or
  // only blanks gets the default name.
  return name.slice(0, 96) || "Retrovane Backup";
}

/** Not every dialog adds it. Nobody was asked about a file that has the longer name. */
async function ensureBackupExtension(filePath: string): Promise<string> {
  return isBackupFileName(filePath) ? filePath : findFreePath(`${filePath}.rvbackup`);
}

/** The path itself, or else one like "My games 2.rvbackup". */
async function findFreePath(filePath: string): Promise<string> {
  const { dir, ext, name } = path.parse(filePath);
  let candidate = filePath;
  // Starts at 2, as the file without a number counts as the first. Each candidate is built from
  // the original name, so the numbers don't pile up as in "My games 2 3".
  for (let number = 2; await findFile(candidate); number++) {
    candidate = path.join(dir, `${name} ${number}${ext}`);
  }
  return candidate;
}

/** What exports left that were killed. */
async function removeUnfinishedBackups(directoryPath: string): Promise<void> {
  for (const name of await readdir(directoryPath)) {
    // The prefix alone isn't enough: whether the process is still running is asked too, so that an
    // export under way elsewhere keeps its file.
    const isLeftover =
      name.startsWith(unfinishedName) && isLeftoverTemporaryName(name, isProcessRunning);
    // A leftover that can't be removed doesn't keep the new backup from being made.
    if (isLeftover) await rm(path.join(directoryPath, name), { force: true }).catch(() => {});
  }
}
