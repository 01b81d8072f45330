import { crc32 } from "node:zlib";
import { uselessStateAdvice } from "@retrovane/shared/emulation";

const mark = Buffer.from("RVCS");
const length = mark.length + 4;

/**
 * Cores take a damaged state without a word, crash on it, or hand the game a damaged battery save, so
 * a checksum follows each state in its file.
 */
export function addChecksum(state: Buffer): Buffer {
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(state));
  return Buffer.concat([state, mark, checksum]);
}

/** Gives the state without its checksum, or null for an older file, which has none. */
export function takeChecksum(content: Buffer): Buffer | null {
  if (!content.subarray(-length, -4).equals(mark)) return null;
  const state = content.subarray(0, -length);
  if (content.readUInt32BE(content.length - 4) !== crc32(state)) {
    throw new Error(`The saved state is damaged. ${uselessStateAdvice}`);
  }
  return state;
}
