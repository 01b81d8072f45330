/**
 * Bounds for serving part of a file, with both ends included: the first 100 bytes are 0 to 99.
 * Several ranges in one header count as invalid.
 */
export interface ByteRange {
  start: number;
  end: number;
}

/** The one range that a "range" header asks for, both ends included; none without a header. */
export function parseRangeHeader(
  header: string | null | undefined,
  size: number,
): ByteRange | "invalid" | undefined {
  if (header === null || header === undefined) return undefined;
  const [, startDigits, endDigits] = header.trim().match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (startDigits === undefined || endDigits === undefined || size <= 0) return "invalid";

  // Without a start, the number is a length from the end: "bytes=-500" of 200 bytes gives 0 to
  // 199.
  if (startDigits === "") {
    const length = Number(endDigits);
    if (endDigits === "" || !Number.isSafeInteger(length) || length < 1) return "invalid";
    return { start: Math.max(0, size - length), end: size - 1 };
  }
  const start = Number(startDigits);
  const end = endDigits === "" ? size - 1 : Number(endDigits);
  const isSound = Number.isSafeInteger(start) && Number.isSafeInteger(end);
  if (!isSound || end < start || start >= size) return "invalid";
  return { start, end: Math.min(end, size - 1) };
}
