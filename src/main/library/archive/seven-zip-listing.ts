/*
 * Turns the text of a 7-Zip listing into entries, line by line. Fields gather in a map until a
 * block ends, and then become one entry.
 */
import { normalizeArchiveEntryPath } from "./archive-entry-paths.ts";
import type { StoredArchiveEntry } from "./stored-entries.ts";

/** Reads the technical listing: blocks of "Key = value" lines, the entries after a line of hyphens. */
export function parseSevenZipListOutput(output: string): StoredArchiveEntry[] {
  const entries: StoredArchiveEntry[] = [];
  let inEntries = false;
  let fields = new Map<string, string>();
  // Starts a fresh map each time, so calling it twice in a row adds nothing the second time.
  const finishBlock = () => {
    const storedPath = fields.get("Path");
    if (inEntries && storedPath !== undefined) entries.push(createEntry(storedPath, fields));
    fields = new Map();
  };
  for (const line of output.split(/\r?\n/)) {
    const separator = line.indexOf(" = ");
    if (line.startsWith("----------")) {
      // Runs before inEntries is set, so the block above the hyphens, which may have a Path too,
      // isn't taken for an entry.
      finishBlock();
      inEntries = true;
    } else if (line.trim() === "") {
      finishBlock();
    } else if (separator >= 0) {
      // Only the first " = " separates: "Path = a = b.bin" gives the value "a = b.bin".
      fields.set(line.slice(0, separator), line.slice(separator + 3));
    }
  }
  // The last block may end without an empty line.
  finishBlock();
  return entries.filter((entry) => entry.entryPath !== "");
}

function createEntry(storedPath: string, fields: Map<string, string>): StoredArchiveEntry {
  const attributes = fields.get("Attributes") ?? "";
  const size = Number(fields.get("Size") ?? Number.NaN);
  // Read as hexadecimal, so "0000001F" becomes 31; a missing or empty value gives NaN and is left
  // out below.
  const crc32 = Number.parseInt(fields.get("CRC") ?? "", 16);
  return {
    entryPath: normalizeArchiveEntryPath(storedPath),
    storedPath,
    isDirectory: fields.get("Folder") === "+" || attributes.startsWith("D"),
    isLink: /(?:^|\s)l[r-][w-]/.test(attributes),
    ...(Number.isNaN(size) ? {} : { size }),
    ...(Number.isNaN(crc32) ? {} : { crc32 }),
  };
}
