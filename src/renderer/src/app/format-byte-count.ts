/**
 * Formats sizes in steps of 1024, using the largest unit reached: 1536 gives "1.5 KB", or "2 KB"
 * with no digits.
 */
const kibibyte = 1024;
const mebibyte = 1024 * kibibyte;
const gibibyte = 1024 * mebibyte;

/** "1.5 MB", as players read sizes. */
export function formatByteCount(byteCount: number, kilobyteDigits = 1): string {
  if (byteCount >= gibibyte) return `${(byteCount / gibibyte).toFixed(1)} GB`;
  if (byteCount >= mebibyte) return `${(byteCount / mebibyte).toFixed(1)} MB`;
  if (byteCount >= kibibyte) return `${(byteCount / kibibyte).toFixed(kilobyteDigits)} KB`;
  // A negative count shows as "0 B".
  return `${Math.max(0, byteCount)} B`;
}
