/**
 * Takes exactly 64 hex digits, in upper or lower case.
 */
export function isSha256(text: string): boolean {
  return /^[0-9a-f]{64}$/i.test(text);
}
