import { stat } from "node:fs";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import { createStamp, type FileVersion } from "../find-file.ts";
import { isJustNow } from "./settled-files.ts";

/** Files as they were when one scan first looked at them. */
export class FileStamps {
  private readonly freshFilePaths = new Set<string>();
  private readonly stampByFilePath = new Map<string, string>();
  private readonly versionByFilePath = new Map<string, FileVersion>();

  /** Equal stamps mean an unchanged file; one that can't be examined has the stamp "". */
  get(filePath: string): string {
    return this.stampByFilePath.get(filePath) ?? "";
  }

  /** Written so lately that there may be more to come. */
  isFresh(filePath: string): boolean {
    return this.freshFilePaths.has(filePath);
  }

  /** Spares a look at the file. */
  set(filePath: string, stamp: string): void {
    this.stampByFilePath.set(filePath, stamp);
  }

  getVersion(filePath: string): FileVersion | undefined {
    return this.versionByFilePath.get(filePath);
  }

  setVersion(filePath: string, version: FileVersion): void {
    this.versionByFilePath.set(filePath, version);
    this.set(filePath, createStamp(version));
    if (isJustNow(version.mtimeMs)) this.freshFilePaths.add(filePath);
  }

  /** With plain callbacks: a promise for each of thousands of files would take three times as long. */
  load(filePaths: readonly string[]): Promise<void> {
    return new Promise((resolve) => {
      const unknown = filePaths.filter((filePath) => !this.stampByFilePath.has(filePath));
      let pending = unknown.length;
      if (pending === 0) resolve();
      for (const filePath of unknown) {
        stat(toDiskPath(filePath), (_error, status) => {
          if (status) this.setVersion(filePath, status);
          pending -= 1;
          if (pending === 0) resolve();
        });
      }
    });
  }
}
