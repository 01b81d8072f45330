const largestBatch = 50;

/** How many games go into one request. */
export function resolveDesktopMetadataBatchSize(
  text = process.env.RETROVANE_METADATA_BATCH_SIZE,
): number {
  const size = Number.parseInt(text ?? "", 10);
  return Number.isNaN(size) ? largestBatch : Math.min(largestBatch, Math.max(1, size));
}
