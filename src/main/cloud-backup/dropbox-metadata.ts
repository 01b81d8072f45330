/*
 * Describes the file metadata in Dropbox answers and turns it into the entry that the application
 * shows for a remote backup. Each member may be null, so the conversion decides what an entry
 * can't do without.
 */
import type { CloudBackupRemoteEntry } from "@retrovane/shared/backup";
import * as v from "valibot";
import { isBackupFileName } from "../library/backups/backup-export-service.ts";
import { answeredNumber, answeredText } from "./fetch-dropbox.ts";

/** What Dropbox says of a file. */
export const fileMetadata = v.object({
  client_modified: answeredText,
  name: answeredText,
  path_display: answeredText,
  path_lower: answeredText,
  server_modified: answeredText,
  size: answeredNumber,
});

/** Null for what is no backup. */
export function createRemoteEntryFromMetadata(
  metadata: v.InferOutput<typeof fileMetadata>,
): CloudBackupRemoteEntry | null {
  const { name } = metadata;
  // Either path will do, but the lower-case one is preferred.
  const remotePath = metadata.path_lower ?? metadata.path_display;
  if (!name || !remotePath || !isBackupFileName(name)) return null;
  // A missing time stays null, while a missing size becomes 0, which the upload replaces with the
  // size of the local file.
  return {
    clientModifiedAt: metadata.client_modified,
    name,
    providerId: "dropbox",
    remotePath,
    serverModifiedAt: metadata.server_modified,
    sizeBytes: metadata.size ?? 0,
  };
}
