import type { ArchiveEntryDescriptor } from "./archive-reader.ts";

/** Equal keys mean equal content, without unpacking; absent when the archive has no checksum. */
export function createEntryKey(entry: ArchiveEntryDescriptor): string | undefined {
  const { crc32, entryPath, size } = entry;
  return crc32 && size ? `${crc32.toString(16)} ${size} ${entryPath}` : undefined;
}
