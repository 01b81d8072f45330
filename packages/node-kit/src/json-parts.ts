/*
 * Writes and reads large JSON objects piecewise, so that other work can run in between.
 * `stringifyInParts` sends members with many entries through `addEntries`, slice by slice, and
 * cuts brackets off each slice's JSON so that the pieces join. `parseInParts` scans the bytes,
 * parses the lists directly below the top level in parts and puts the items back into a small
 * frame object.
 */
import { letOthersRun, sliceForOthers } from "./slices.ts";

const partByteLength = 64 * 1024;
const manyEntries = 200;
/**
 * Comparing single bytes is enough: in UTF-8 every byte of a longer character is 0x80 or above, so
 * none looks like these.
 */
const [quote, backslash, comma] = Buffer.from('"\\,');
const [listStart, listEnd, objectStart, objectEnd] = Buffer.from("[]{}");

/** As `JSON.stringify(value, null, 2)`, but members with thousands of entries let others run. */
export async function stringifyInParts(value: unknown): Promise<Buffer[]> {
  if (!isPlainRecord(value)) return [Buffer.from(JSON.stringify(value, null, 2))];
  const parts: Buffer[] = [];
  const add = (text: string) => parts.push(Buffer.from(text));
  let separator = "{";
  for (const [name, member] of Object.entries(value)) {
    if (hasManyEntries(member)) {
      add(`${separator}\n  ${JSON.stringify(name)}: `);
      await addEntries(member, add);
    } else {
      // For `a` with value 1, the JSON without its outer braces is a line break and `  "a": 1`. An
      // undefined member gives `{}`, and the cut leaves nothing.
      const entry = JSON.stringify({ [name]: member }, null, 2).slice("{".length, -"\n}".length);
      if (entry === "") continue; // JSON has no such value
      add(separator + entry);
    }
    separator = ",";
  }
  // The separator is still the brace when no member was written.
  add(separator === "{" ? "{}" : "\n}");
  return parts;
}

async function addEntries(container: object, add: (text: string) => void): Promise<void> {
  const isList = Array.isArray(container);
  const [start, end] = isList ? "[]" : "{}";
  let separator = start;
  for await (const slice of sliceForOthers(isList ? container : Object.entries(container))) {
    // The extra list around the slice makes `JSON.stringify` indent the entries as deep as they
    // stand in the whole object.
    const text = JSON.stringify([isList ? slice : Object.fromEntries(slice)], null, 2);
    const entries = text.slice("[\n  [".length, -"\n  ]\n]".length);
    // All values of this slice were left out, as with undefined ones in a record; a separator
    // would leave a stray comma.
    if (entries === "") continue;
    add(separator + entries);
    separator = ",";
  }
  add(separator === start ? `${start}${end}` : `\n  ${end}`);
}

function hasManyEntries(value: unknown): value is object {
  const isContainer = Array.isArray(value) || isPlainRecord(value);
  // Exactly 200 entries still go the short way; holes in a list don't count.
  return isContainer && Object.keys(value).length > manyEntries;
}

/** Others may say themselves how they are written. */
function isPlainRecord(value: unknown): value is object {
  return (
    typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype
  );
}

/** As `JSON.parse` of an object, but its lists of thousands don't hold up everything else. */
export async function parseInParts(bytes: Buffer): Promise<unknown> {
  const parts: unknown[][] = [];
  // The object with the numbers of parts in place of its lists' items.
  let frame = "";
  let start = 0;
  let depth = 0;
  let isInList = false;
  const takePart = async (end: number) => {
    await letOthersRun();
    // With two parts, `{"files": [` grows to `{"files": [0` and then `{"files": [0,1`.
    frame += `${frame.endsWith("[") ? "" : ","}${parts.length}`;
    parts.push(JSON.parse(`[${bytes.toString("utf8", start, end)}]`));
  };
  for (let position = 0; position < bytes.length; position += 1) {
    const byte = bytes[position];
    if (byte === quote) {
      position += 1;
      while (position < bytes.length && bytes[position] !== quote) {
        // An escaped character is skipped with its backslash, so `\"` doesn't end the string.
        position += bytes[position] === backslash ? 2 : 1;
      }
    } else if (byte === listStart || byte === objectStart) {
      depth += 1;
      // Only lists at depth 2 are taken apart; deeper ones stay within their part, and records
      // stay in the frame.
      if (depth !== 2 || byte !== listStart) continue;
      isInList = true;
      frame += bytes.toString("utf8", start, position + 1);
      start = position + 1;
    } else if (byte === listEnd || byte === objectEnd) {
      depth -= 1;
      if (depth !== 1 || !isInList) continue;
      isInList = false;
      await takePart(position);
      // The closing bracket itself belongs to the frame and is copied with the text that follows.
      start = position;
    } else if (byte === comma && isInList && depth === 2 && position - start > partByteLength) {
      await takePart(position);
      start = position + 1;
    }
  }
  const value = JSON.parse(frame + bytes.toString("utf8", start));
  for (const [name, member] of Object.entries(value ?? {})) {
    // Each array here holds part numbers. `[0,1]` becomes the items of both parts in order;
    // flattening goes one level deep, so items that are lists themselves stay intact.
    if (Array.isArray(member)) value[name] = member.flatMap((part: number) => parts[part]);
  }
  return value;
}
