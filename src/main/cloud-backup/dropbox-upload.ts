import { type FileHandle, open, readFile } from "node:fs/promises";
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

const simpleUploadLimitBytes = 128 * 1024 * 1024;
const uploadSessionChunkBytes = 8 * 1024 * 1024;
const operation = "Dropbox backup upload";

const sessionAnswer = v.object({ session_id: answeredText });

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
  totalBytes: number,
  onProgress: ReportUploadProgress,
): Promise<CloudBackupRemoteEntry> {
  onProgress({ completedBytes: 0, totalBytes });
  const upload =
    totalBytes > simpleUploadLimitBytes ? uploadLargeBackupFile : uploadSmallBackupFile;
  const response = await upload(client, filePath, totalBytes, onProgress);
  const entry = createRemoteEntryFromMetadata(await readDropboxAnswer(response, fileMetadata));
  if (!entry) throw new Error("Dropbox upload did not return backup metadata.");
  onProgress({ completedBytes: totalBytes, totalBytes });
  return { ...entry, sizeBytes: entry.sizeBytes || totalBytes };
}

async function uploadSmallBackupFile(client: DropboxClient, filePath: string): Promise<Response> {
  const response = await client.transfer(
    "/2/files/upload",
    createDropboxCommitInfo(filePath),
    // Dropbox keeps a file that comes twice once.
    { operation, retries: dropboxRetryCount },
    await readFile(filePath),
  );
  if (!response.ok) throw await createDropboxResponseError(operation, response);
  return response;
}

/** In pieces, each of which may fail and is sent again. */
async function uploadLargeBackupFile(
  client: DropboxClient,
  filePath: string,
  totalBytes: number,
  onProgress: ReportUploadProgress,
): Promise<Response> {
  const file = await open(filePath, "r");
  try {
    const firstChunk = await readUploadChunk(file, 0, totalBytes);
    const sessionId = await startSession(client, firstChunk);
    let offset = firstChunk.length;
    let isCorrected = false;
    for (;;) {
      onProgress({ completedBytes: Math.min(offset, totalBytes), totalBytes });
      const chunk = await readUploadChunk(file, offset, totalBytes);
      const cursor = { offset, session_id: sessionId };
      const isFinal = offset + chunk.length >= totalBytes;
      const response = isFinal
        ? await client.transfer(
            "/2/files/upload_session/finish",
            { commit: createDropboxCommitInfo(filePath), cursor },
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
        offset += chunk.length;
        isCorrected = false;
        continue;
      }
      const correctOffset = await readCorrectOffset(response.clone());
      const isUseful = correctOffset !== undefined && correctOffset <= totalBytes && !isCorrected;
      if (!isUseful) throw await createDropboxResponseError(operation, response);
      offset = correctOffset;
      isCorrected = true;
    }
  } finally {
    await file.close();
  }
}

async function startSession(
  client: DropboxClient,
  chunk: Uint8Array<ArrayBuffer>,
): Promise<string> {
  const options = { operation: `${operation} start`, retries: dropboxRetryCount };
  const pathname = "/2/files/upload_session/start";
  const response = await client.transfer(pathname, { close: false }, options, chunk);
  if (!response.ok) throw await createDropboxResponseError(options.operation, response);
  const { session_id: sessionId } = await readDropboxAnswer(response, sessionAnswer);
  if (!sessionId) throw new Error("Dropbox upload session did not return a session id.");
  return sessionId;
}

async function readUploadChunk(
  file: FileHandle,
  offset: number,
  totalBytes: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const length = Math.min(uploadSessionChunkBytes, totalBytes - offset);
  const chunk = new Uint8Array(length);
  const { bytesRead } = await file.read(chunk, 0, length, offset);
  if (bytesRead === 0 && length > 0) {
    throw new Error("Backup file could not be read for Dropbox upload.");
  }
  return chunk.subarray(0, bytesRead);
}

async function readCorrectOffset(response: Response): Promise<number | undefined> {
  const answer = v.safeParse(offsetAnswer, await response.json().catch(() => null));
  if (response.status !== 409 || !answer.success) return undefined;
  const { error } = answer.output;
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
  return `/${path.basename(filePath).replace(/[/\\]/g, "-")}`;
}
