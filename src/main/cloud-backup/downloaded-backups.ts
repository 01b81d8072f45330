/*
 * Stores downloaded backups in a folder under the user data and keeps that folder small. Adding
 * one clears out old files, checks for room, writes the stream and clears out again, so that the
 * new file counts towards the limit of five. Files that aren't backups are never removed.
 */
import { randomUUID } from "node:crypto";
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import type { ReadableStream } from "node:stream/web";
import { requireRoom } from "@retrovane/node-kit/free-space";
import { app } from "electron";
import { isBackupFileName } from "../library/backups/backup-export-service.ts";
import { fitFileName, sanitizeFileName } from "../library/managed/path-segments.ts";

const downloadedBackupMaxAgeMilliseconds = 24 * 3_600_000;
const downloadedBackupMaxCount = 5;
const longestName = 120;

/** Backups from the cloud, which lie here between a look into them and the import. */
export class DownloadedBackups {
  private get directoryPath(): string {
    return path.join(app.getPath("userData"), "cloud-backups", "dropbox-downloads");
  }

  /** Gives the path of the new file. */
  async add(
    remotePath: string,
    content: ReadableStream<Uint8Array>,
    byteLength: number,
  ): Promise<string> {
    const { directoryPath } = this;
    const filePath = path.join(directoryPath, createDownloadFileName(remotePath));
    await mkdir(directoryPath, { recursive: true });
    // Comes before the check for room, so that the space of outdated downloads is already free.
    await this.pruneDownloadedBackups();
    await requireRoom(directoryPath, byteLength);
    try {
      await writeFile(filePath, content);
    } catch (error) {
      // Removes what was written before the failure. An error in this cleanup is dropped, so that
      // the caller learns of the first one.
      await rm(filePath, { force: true }).catch(() => {});
      throw error;
    }
    await this.pruneDownloadedBackups();
    return filePath;
  }

  private async pruneDownloadedBackups(): Promise<void> {
    const entries = await readdir(this.directoryPath, { withFileTypes: true }).catch(() => []);
    const backups = entries.filter((entry) => entry.isFile() && isBackupFileName(entry.name));
    const files = await Promise.all(
      backups.map(async ({ name }) => {
        const filePath = path.join(this.directoryPath, name);
        // A file may vanish between the listing and this call; it is then left out below.
        const mtimeMs = await stat(filePath).then(
          (status) => status.mtimeMs,
          () => undefined,
        );
        return { filePath, mtimeMs };
      }),
    );
    const oldestMs = Date.now() - downloadedBackupMaxAgeMilliseconds;
    // Newest first, so the index says how many files are newer. With ages of 0 to 5 hours the last
    // has index 5 and goes; a file of 25 hours goes even if it is alone.
    const superfluous = files
      .flatMap(({ filePath, mtimeMs }) => (mtimeMs === undefined ? [] : { filePath, mtimeMs }))
      .sort((a, b) => b.mtimeMs - a.mtimeMs)
      .filter(({ mtimeMs }, index) => index >= downloadedBackupMaxCount || mtimeMs < oldestMs);
    await Promise.all(
      superfluous.map(({ filePath }) => rm(filePath, { force: true }).catch(() => {})),
    );
  }
}

function createDownloadFileName(remotePath: string): string {
  // A backslash is a separator on Windows, so "/a\b.rvbackup" becomes "a-b.rvbackup" before
  // path.parse sees it.
  const name = remotePath.split("/").at(-1)?.replaceAll("\\", "-") ?? "";
  const { ext, name: title } = path.parse(
    isBackupFileName(name) ? name : "retrovane-cloud-backup.rvbackup",
  );
  const safeName = fitFileName(sanitizeFileName(title, "backup"), longestName, ext);
  // Time and UUID keep two downloads of the same backup apart.
  return `${Date.now()}-${randomUUID()}-${safeName}`;
}
