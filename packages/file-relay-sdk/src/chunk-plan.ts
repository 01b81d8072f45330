/**
 * Cuts a file of known size into chunks of equal size, the last one possibly shorter, and finds
 * the bytes that belong to a chunk. The plan is plain data, made once and then passed in with each
 * index.
 */
export interface FileRelayChunkPlan {
  chunkCount: number;
  /** Of every chunk but the last. */
  chunkSizeBytes: number;
  sizeBytes: number;
}

export interface FileRelayChunkRange {
  byteEndExclusive: number;
  byteStart: number;
  chunkIndex: number;
  sizeBytes: number;
}

export function createFileRelayChunkPlan({
  chunkSizeBytes,
  sizeBytes,
}: Omit<FileRelayChunkPlan, "chunkCount">): FileRelayChunkPlan {
  if (!Number.isSafeInteger(sizeBytes) || sizeBytes < 0) {
    throw new Error("sizeBytes must be a safe non-negative integer.");
  }
  if (!Number.isSafeInteger(chunkSizeBytes) || chunkSizeBytes <= 0) {
    throw new Error("chunkSizeBytes must be a safe positive integer.");
  }
  // 10 bytes in chunks of 4 make 3. An empty file makes 0, so it has no valid index.
  return { chunkCount: Math.ceil(sizeBytes / chunkSizeBytes), chunkSizeBytes, sizeBytes };
}

export function resolveFileRelayChunkRange(
  { chunkCount, chunkSizeBytes, sizeBytes }: FileRelayChunkPlan,
  chunkIndex: number,
): FileRelayChunkRange {
  if (!Number.isSafeInteger(chunkIndex) || chunkIndex < 0 || chunkIndex >= chunkCount) {
    throw new Error("chunkIndex is outside the transfer chunk plan.");
  }
  const byteStart = chunkIndex * chunkSizeBytes;
  // Chunk 2 of that plan starts at 8 and ends at 10 instead of 12.
  const byteEndExclusive = Math.min(sizeBytes, byteStart + chunkSizeBytes);
  return { byteEndExclusive, byteStart, chunkIndex, sizeBytes: byteEndExclusive - byteStart };
}
