/*
 * Uploads a file to the file relay piece by piece, or fetches one the same way, and holds the
 * result against the size and checksum in the grant. An upload checks the file before sending
 * anything. A download first waits until the relay has the payload, then collects it in a partial
 * file, checks that and renames it to its destination. Pieces go one after another in order, each
 * with its own retries, and progress is reported after each.
 */
import { type FileHandle, mkdir, open, rm, stat } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import {
  createFileRelayChunkPlan,
  type FileRelayChunkPlan,
  FileRelayHttpClient,
  type FileRelayTransferGrant,
  type FileRelayTransferStatus,
  resolveFileRelayChunkRange,
} from "@retrovane/file-relay-sdk";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import type { NetplayTransferProgress } from "@retrovane/shared/netplay";
import type { DesktopNetplayFileHasher } from "../file-hasher.ts";
import { createFileRelayFetch, NoAnswerError } from "./file-relay-fetch.ts";

/** A piece is held in memory as a whole. */
const largestChunkBytes = 64 * 1024 * 1024;
const largestStatusBytes = 64 * 1024;
/**
 * Counts the first attempt too.
 */
const chunkAttempts = 3;
const chunkRetryDelayMs = 150;
const readyPollIntervalMs = 250;
const readyTimeLimitMs = 30_000;

interface Transfer {
  grant: FileRelayTransferGrant;
  onProgress?: (progress: NetplayTransferProgress) => void;
  purpose: NetplayTransferProgress["purpose"];
  /** Ends the transfer. */
  signal?: AbortSignal;
}

/** Moves files between players, in pieces that lie at the file relay meanwhile. */
export class DesktopNetplayFileRelayTransferWorker {
  constructor(private readonly hasher: DesktopNetplayFileHasher) {}

  /**
   * Reads and sends one piece at a time, so no more than a piece of the file is in memory. An
   * error at any piece ends the upload, and the file is closed in either case.
   */
  async uploadFile(transfer: Transfer & { sourceFilePath: string }): Promise<void> {
    const { grant, signal, sourceFilePath } = transfer;
    assertGrantRole(grant, "upload");
    reportProgress(transfer, "validating", 0);
    await this.assertFileMatchesGrant(sourceFilePath, grant);
    const client = createClient(transfer);
    const plan = createPlan(grant);
    const file = await open(sourceFilePath, "r");
    try {
      for (let chunkIndex = 0; chunkIndex < plan.chunkCount; chunkIndex += 1) {
        const { byteEndExclusive, byteStart, sizeBytes } = resolveFileRelayChunkRange(
          plan,
          chunkIndex,
        );
        const bytes = new Uint8Array(sizeBytes);
        const { bytesRead } = await file.read(bytes, 0, sizeBytes, byteStart);
        // The file was measured before, but may have shrunk since; a buffer filled in part would
        // send zeros at its end.
        if (bytesRead !== sizeBytes) {
          throw new Error("File relay upload chunk could not be read completely.");
        }
        // A repeated attempt sends the same bytes under the same index.
        await withChunkRetries(signal, () => client.uploadChunk({ ...grant, bytes, chunkIndex }));
        // Pieces go in order, so the end of this one is also the number of bytes sent so far.
        reportProgress(transfer, "uploading", byteEndExclusive, chunkIndex);
      }
    } finally {
      await file.close();
    }
    reportProgress(transfer, "complete", grant.sizeBytes);
  }

  /** The destination appears once all of it has arrived and is what the grant says. */
  async downloadFile(
    transfer: Transfer & { destinationFilePath: string; partialFilePath?: string },
  ): Promise<string> {
    const { destinationFilePath, grant } = transfer;
    const { partialFilePath = `${destinationFilePath}.part` } = transfer;
    assertGrantRole(grant, "download");
    await mkdir(path.dirname(destinationFilePath), { recursive: true });
    reportProgress(transfer, "validating", 0);
    const client = createClient(transfer);
    // This and the plan come before the partial file is opened, so a payload that never gets ready
    // leaves nothing to clean up.
    await waitUntilReady(client, transfer);
    const plan = createPlan(grant);
    try {
      // Empties what an earlier, interrupted download may have left under this name.
      const file = await open(partialFilePath, "w");
      try {
        await fetchChunks(client, plan, file, transfer);
      } finally {
        // Closed before the check and the rename, as some systems refuse to rename a file that is
        // open.
        await file.close();
      }
      await this.assertFileMatchesGrant(partialFilePath, grant);
      // The check above doesn't listen to the signal. If the transfer was ended meanwhile, the
      // destination must not appear any more.
      transfer.signal?.throwIfAborted();
      await renamePatiently(partialFilePath, destinationFilePath);
    } catch (error) {
      // Covers failures of the pieces, the check and the rename alike. `force` keeps a partial
      // file that was never created from hiding the real error.
      await rm(partialFilePath, { force: true });
      throw error;
    }
    reportProgress(transfer, "complete", grant.sizeBytes);
    return destinationFilePath;
  }

  private async assertFileMatchesGrant(
    filePath: string,
    { sha256, sizeBytes }: FileRelayTransferGrant,
  ): Promise<void> {
    // The size costs little to look up and spares reading the whole file when it already differs.
    if ((await stat(filePath)).size !== sizeBytes) {
      throw new Error("File relay payload size did not match its grant.");
    }
    if ((await this.hasher.hashFile(filePath)) !== sha256) {
      throw new Error("File relay payload checksum did not match its grant.");
    }
  }
}

function createClient({ grant, signal }: Transfer): FileRelayHttpClient {
  // The same limit holds for pieces and status answers, so it never falls below what a status may
  // need: pieces of 4 bytes still give 65536. From above, `largestChunkBytes` caps what a grant
  // can ask to be held in memory.
  const byteLimit = Math.max(Math.min(grant.chunkSizeBytes, largestChunkBytes), largestStatusBytes);
  return new FileRelayHttpClient({
    baseUrl: grant.relayUrl,
    fetchImpl: createFileRelayFetch(byteLimit, signal),
  });
}

function createPlan(grant: FileRelayTransferGrant): FileRelayChunkPlan {
  // The plan derives its count from the sizes in the grant: 10 bytes in pieces of 4 make 3. A
  // grant that says otherwise contradicts itself and is refused.
  const plan = createFileRelayChunkPlan(grant);
  if (plan.chunkCount !== grant.chunkCount) {
    throw new Error("File relay chunk count did not match its grant.");
  }
  return plan;
}

async function fetchChunks(
  client: FileRelayHttpClient,
  plan: FileRelayChunkPlan,
  file: FileHandle,
  transfer: Transfer,
): Promise<void> {
  const { grant, signal } = transfer;
  for (let chunkIndex = 0; chunkIndex < plan.chunkCount; chunkIndex += 1) {
    const range = resolveFileRelayChunkRange(plan, chunkIndex);
    const bytes = await withChunkRetries(signal, () =>
      client.downloadChunk({ ...grant, chunkIndex }),
    );
    // Compared before writing, as a longer piece would run past its range and a shorter one leave
    // a gap.
    if (bytes.length !== range.sizeBytes) {
      throw new Error("File relay download chunk size did not match.");
    }
    await file.write(bytes, 0, bytes.length, range.byteStart);
    reportProgress(transfer, "downloading", range.byteEndExclusive, chunkIndex);
  }
}

async function waitUntilReady(
  client: FileRelayHttpClient,
  { grant, signal }: Transfer,
): Promise<void> {
  const startMs = performance.now();
  // The limit is looked at before each question, so one that is under way isn't cut short by it.
  while (performance.now() - startMs <= readyTimeLimitMs) {
    if (await isReady(client, grant)) return;
    // The wait doesn't keep the process alive, and rejects as soon as the signal ends the
    // transfer.
    await delay(readyPollIntervalMs, undefined, { ref: false, signal });
  }
  throw new Error("File relay payload was not ready before the timeout.");
}

async function isReady(
  client: FileRelayHttpClient,
  grant: FileRelayTransferGrant,
): Promise<boolean> {
  let status: FileRelayTransferStatus;
  try {
    status = await client.getTransferStatus(grant.transferId, grant.token);
  } catch (error) {
    // Silence from the relay may pass, so it counts as not ready. An ended transfer arrives here
    // as the same error; the wait that follows then rejects at once because of its signal.
    if (error instanceof NoAnswerError) return false;
    throw error;
  }
  // Comes before the status is judged, so an answer that describes another payload can't decide
  // anything.
  if (describedMembers.some((name) => status[name] !== grant[name])) {
    throw new Error("File relay status did not match its grant.");
  }
  if (["cancelled", "expired", "failed"].includes(status.status)) {
    throw new Error(status.failureReason ?? "File relay transfer failed.");
  }
  // The states after "ready" count as well, so a download that starts anew doesn't wait in vain.
  // Any other state means asking again.
  return ["ready", "downloading", "complete"].includes(status.status);
}

const describedMembers = [
  "transferId",
  "sizeBytes",
  "sha256",
  "chunkSizeBytes",
  "chunkCount",
] as const;

/**
 * Makes up to three attempts with a pause of 150 ms between them, whatever the error was, so
 * `move` must be fit to run again. The last error goes to the caller.
 */
async function withChunkRetries<Result>(
  signal: AbortSignal | undefined,
  move: () => Promise<Result>,
): Promise<Result> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      // The `await` matters: without it a rejection would leave the function before `catch` could
      // see it.
      return await move();
    } catch (error) {
      // Once the transfer has been ended, another attempt would be pointless.
      if (attempt === chunkAttempts || signal?.aborted) throw error;
      await delay(chunkRetryDelayMs, undefined, { ref: false, signal });
    }
  }
}

function assertGrantRole({ role }: FileRelayTransferGrant, expectedRole: string): void {
  if (role !== expectedRole) throw new Error(`File relay grant is not a ${expectedRole} grant.`);
}

function reportProgress(
  { grant, onProgress, purpose }: Transfer,
  phase: NetplayTransferProgress["phase"],
  bytesComplete: number,
  chunkIndex: number | null = null,
): void {
  const { role, sizeBytes: bytesTotal, transferId } = grant;
  // An empty file counts as done from the start, which also avoids dividing zero by zero. Despite
  // its name, `percentComplete` gets a share from 0 to 1: 4 of 10 bytes give 0.4.
  const share = bytesTotal === 0 ? 1 : bytesComplete / bytesTotal;
  onProgress?.({
    bytesComplete,
    bytesTotal,
    chunkIndex,
    percentComplete: Math.min(1, Math.max(0, share)),
    phase,
    purpose,
    role,
    transferId,
  });
}
