/*
 * Uploads a backup file to Dropbox and gives back the entry made of it there. Files up to a limit
 * go in a single request; larger ones go through an upload session that is started, appended to
 * and finished piece by piece. Both ways end in an answer with the file's metadata, which is read
 * in one place. Progress is reported in bytes: zero at first, the offset before each later piece,
 * and the full size at the end.
 */
import { openAsBlob } from "node:fs";
import path from "node:path";
import type { CloudBackupRemoteEntry, CloudBackupUploadProgress } from "@retrovane/shared/backup";
import * as v from "valibot";
import type { DropboxClient } from "./dropbox-client.ts";
import { createRemoteEntryFromMetadata, fileMetadata } from "./dropbox-metadata.ts";
import {
  answeredText,
  createDropboxResponseError,
  dropboxRetryCount,
  readDropboxAnswer,
} from "./fetch-dropbox.ts";

/**
 * A file of exactly 128 MiB still goes in one request; one byte more starts a session.
 */
const simpleUploadLimitBytes = 128 * 1024 * 1024;
const uploadSessionChunkBytes = 8 * 1024 * 1024;
const operation = "Dropbox backup upload";

const sessionAnswer = v.object({ session_id: answeredText });

/**
 * Only whole offsets from 0 up are accepted, since the value is used to slice the file.
 */
const offsetError = v.object({ correct_offset: v.pipe(v.number(), v.integer(), v.minValue(0)) });
/** Where Dropbox wants to go on after pieces that it has twice, or not at all. */
const offsetAnswer = v.object({
  error: v.union([offsetError, v.object({ lookup_failed: offsetError })]),
});

export type ReportUploadProgress = (progress: CloudBackupUploadProgress) => void;

/** Never replaces a file there: a name that is taken gets a number. */
export async function uploadToDropbox(
  client: DropboxClient,
  filePath: string,
  onProgress: ReportUploadProgress,
): Promise<CloudBackupRemoteEntry> {
  // Read while it is sent, so that neither memory nor a running game feels it.
  const file = await openAsBlob(filePath);
  const { size: totalBytes } = file;
  onProgress({ completedBytes: 0, totalBytes });
  const commit = createDropboxCommitInfo(filePath);
  const response =
    totalBytes > simpleUploadLimitBytes
      ? await uploadLargeBackupFile(client, file, commit, onProgress)
      : await uploadSmallBackupFile(client, file, commit);
  const entry = createRemoteEntryFromMetadata(await readDropboxAnswer(response, fileMetadata));
  if (!entry) throw new Error("Dropbox upload did not return backup metadata.");
  onProgress({ completedBytes: totalBytes, totalBytes });
  // The || also replaces a size of 0, which stands for a size that the answer didn't give.
  return { ...entry, sizeBytes: entry.sizeBytes || totalBytes };
}

async function uploadSmallBackupFile(
  client: DropboxClient,
  file: Blob,
  commit: object,
): Promise<Response> {
  const response = await client.transfer(
    "/2/files/upload",
    commit,
    // Dropbox keeps a file that comes twice once.
    { operation, retries: dropboxRetryCount },
    file,
  );
  if (!response.ok) throw await createDropboxResponseError(operation, response);
  return response;
}

/** In pieces, each of which may fail and is sent again. */
async function uploadLargeBackupFile(
  client: DropboxClient,
  file: Blob,
  commit: object,
  onProgress: ReportUploadProgress,
): Promise<Response> {
  const { size: totalBytes } = file;
  // The first piece is always a full one, because only files above the limit for simple uploads
  // get here. That is why the offset can start at the piece size.
  const sessionId = await startSession(client, file.slice(0, uploadSessionChunkBytes));
  let offset = uploadSessionChunkBytes;
  // Set while the last answer was a correction, and cleared by the next piece that is accepted.
  let isCorrected = false;
  for (;;) {
    onProgress({ completedBytes: offset, totalBytes });
    const chunk = file.slice(offset, offset + uploadSessionChunkBytes);
    const cursor = { offset, session_id: sessionId };
    // With 130 MiB the session starts with 8, the pieces at offsets 8 to 120 are appended, and at
    // 128 the last 2 MiB finish it, since 128 + 2 reaches the total.
    const isFinal = offset + chunk.size >= totalBytes;
    const response = isFinal
      ? await client.transfer(
          "/2/files/upload_session/finish",
          { commit, cursor },
          { operation: `${operation} finish`, retries: dropboxRetryCount },
          chunk,
        )
      : await client.transfer(
          "/2/files/upload_session/append_v2",
          { close: false, cursor },
          { operation: `${operation} append`, retries: dropboxRetryCount },
          chunk,
        );
    if (response.ok) {
      if (isFinal) return response;
      offset += chunk.size;
      isCorrected = false;
      continue;
    }
    // A body can be read only once. The clone is searched for an offset, and the original is left
    // for the error message.
    const correctOffset = await readCorrectOffset(response.clone());
    // Two corrections in a row end the upload, or it could go round forever. An offset equal to
    // the total is fine: the next piece is then empty and only finishes the session.
    const isUseful = correctOffset !== undefined && correctOffset <= totalBytes && !isCorrected;
    if (!isUseful) throw await createDropboxResponseError(operation, response);
    // May lie before or after the offset just tried, so the reported progress can also go
    // backwards.
    offset = correctOffset;
    isCorrected = true;
  }
}

async function startSession(client: DropboxClient, chunk: Blob): Promise<string> {
  const options = { operation: `${operation} start`, retries: dropboxRetryCount };
  const pathname = "/2/files/upload_session/start";
  const response = await client.transfer(pathname, { close: false }, options, chunk);
  if (!response.ok) throw await createDropboxResponseError(options.operation, response);
  const { session_id: sessionId } = await readDropboxAnswer(response, sessionAnswer);
  if (!sessionId) throw new Error("Dropbox upload session did not return a session id.");
  return sessionId;
}

async function readCorrectOffset(response: Response): Promise<number | undefined> {
  const answer = v.safeParse(offsetAnswer, await response.json().catch(() => null));
  // Only a conflict (409) can carry an offset. Any other answer gives undefined, and the caller
  // fails with it.
  if (response.status !== 409 || !answer.success) return undefined;
  const { error } = answer.output;
  // The offset lies either directly in the error or one level deeper, under lookup_failed.
  return ("lookup_failed" in error ? error.lookup_failed : error).correct_offset;
}

function createDropboxCommitInfo(filePath: string): object {
  return {
    autorename: true,
    mode: "add",
    mute: false,
    path: createDropboxBackupPath(filePath),
    strict_conflict: false,
  };
}

function createDropboxBackupPath(filePath: string): string {
  // On Linux and macOS a backslash may be part of a file name: "a\b.rvbackup" becomes
  // "/a-b.rvbackup".
  return `/${path.basename(filePath).replace(/[/\\]/g, "-")}`;
}
