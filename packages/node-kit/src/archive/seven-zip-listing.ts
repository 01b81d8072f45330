/*
 * Turns the text of a 7-Zip listing into entries, by cutting it into one block for each entry and
 * reading the fields of each block.
 */
import { sliceForOthers } from "../slices.ts";
import { normalizeArchiveEntryPath } from "./archive-entry-paths.ts";
import type { StoredArchiveEntry } from "./stored-entries.ts";

/** Reads the technical listing: blocks of "Key = value" lines, the entries after a line of hyphens. */
export async function parseSevenZipListOutput(output: string): Promise<StoredArchiveEntry[]> {
  // What precedes the first line of hyphens is dropped; empty text leaves no sections and so gives
  // no entries.
  const [, ...sections] = output.replaceAll("\r\n", "\n").split(/^-{10}.*\n/m);
  // A blank line separates entries only if a path follows, so the name "two\n\nlines.bin" stays in
  // one block.
  const blocks = sections.flatMap((section) => section.split(/\n\n(?=Path = )/));
  const entries: StoredArchiveEntry[] = [];
  for await (const slice of sliceForOthers(blocks)) entries.push(...slice.flatMap(readEntry));
  return entries.filter((entry) => entry.entryPath !== "");
}

function readEntry(block: string): StoredArchiveEntry[] {
  // A name may have line breaks: it ends where the next key begins.
  const storedPath = /^Path = ([\s\S]*?)(?=\n[A-Z][\w ]* = |$)/.exec(block.trimEnd())?.[1];
  if (storedPath === undefined) return [];
  const fields = new Map(
    [...block.matchAll(/^(.+?) = (.*)$/gm)].map(([, key, value]) => [key, value]),
  );
  const attributes = fields.get("Attributes") ?? "";
  // A missing size becomes NaN and is left out below, whereas an empty value becomes 0.
  const size = Number(fields.get("Size") ?? Number.NaN);
  // The checksum is hexadecimal: "0000000A" gives 10, and an empty value gives NaN, which is left
  // out.
  const crc32 = Number.parseInt(fields.get("CRC") ?? "", 16);
  return [
    {
      entryPath: normalizeArchiveEntryPath(storedPath),
      storedPath,
      isDirectory: fields.get("Folder") === "+" || attributes.startsWith("D"),
      isLink: /(?:^|\s)l[r-][w-]/.test(attributes),
      ...(Number.isNaN(size) ? {} : { size }),
      ...(Number.isNaN(crc32) ? {} : { crc32 }),
    },
  ];
}
