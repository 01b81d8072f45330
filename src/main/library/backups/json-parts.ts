/*
 * Writes and reads large JSON objects with pauses, so that other work gets its turn. Only lists
 * that are direct members of the object are split; everything else goes through `JSON` in one
 * piece. The reader scans the bytes for the bounds of those lists, parses their items part by part
 * and puts them back into the parsed frame.
 */
import { letOthersRun, sliceForOthers } from "@retrovane/node-kit/slices";

const itemsPerPart = 200;
const partByteLength = 64 * 1024;
const [quote, backslash, comma] = Buffer.from('"\\,');
const [listStart, listEnd, objectStart, objectEnd] = Buffer.from("[]{}");

/** As `JSON.stringify(value, null, 2)`, but lists of thousands don't hold up everything else. */
export async function stringifyInParts(value: object): Promise<Buffer[]> {
  const chunks: Buffer[] = [];
  const add = (text: string) => chunks.push(Buffer.from(text));
  for (const [name, member] of Object.entries(value)) {
    add(`${chunks.length === 0 ? "{" : ","}\n  ${JSON.stringify(name)}: `);
    if (!Array.isArray(member) || member.length === 0) {
      // Wrapped in a list to get the indentation of a member; the wrapping is then cut off, so
      // `null` stays `null`.
      add(JSON.stringify([member], null, 2).slice("[\n  ".length, -"\n]".length));
      continue;
    }
    let separator = "[";
    for await (const slice of sliceForOthers(member, itemsPerPart)) {
      // Two levels of brackets are cut off here, which leaves just the items, indented by four
      // spaces.
      const items = JSON.stringify([slice], null, 2).slice("[\n  [".length, -"\n  ]\n]".length);
      add(separator + items);
      separator = ",";
    }
    add("\n  ]");
  }
  add("\n}");
  return chunks;
}

/** As `JSON.parse` of an object, but its lists of thousands don't hold up everything else. */
export async function parseInParts(bytes: Buffer): Promise<unknown> {
  const parts: unknown[][] = [];
  // The object with the numbers of parts in place of its lists' items.
  let frame = "";
  let start = 0;
  let depth = 0;
  let isInList = false;
  // `{"files":[1,2]}` becomes the frame `{"files":[0]}` with `[1,2]` as part 0.
  const takePart = async (end: number) => {
    await letOthersRun();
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
      if (depth !== 2 || byte !== listStart) continue;
      isInList = true;
      frame += bytes.toString("utf8", start, position + 1);
      start = position + 1;
    } else if (byte === listEnd || byte === objectEnd) {
      depth -= 1;
      if (depth !== 1 || !isInList) continue;
      isInList = false;
      await takePart(position);
      // The closing bracket isn't part of the items and goes into the frame.
      start = position;
    } else if (byte === comma && isInList && depth === 2 && position - start > partByteLength) {
      // Cut at a comma between two items, which is dropped; `takePart` puts its own between the
      // numbers.
      await takePart(position);
      start = position + 1;
    }
  }
  const value = JSON.parse(frame + bytes.toString("utf8", start));
  for (const [name, member] of Object.entries(value ?? {})) {
    // `flatMap` opens one level only, so items that are lists themselves stay whole.
    if (Array.isArray(member)) value[name] = member.flatMap((part: number) => parts[part]);
  }
  return value;
}
