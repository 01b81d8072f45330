/*
 * Holds `stringifyInParts` and `parseInParts` to what `JSON` itself gives, for long and short
 * members, odd values and broken text. One more test counts event loop turns to show that writing
 * doesn't block.
 */
import { setImmediate } from "node:timers/promises";
import { expect, it } from "vitest";
import { parseInParts, stringifyInParts } from "./json-parts.ts";

/**
 * The paths hold quotes, brackets, a comma, a backslash and characters of several bytes, which
 * must not be taken for structure. The nested `places` add commas and lists that are no place to
 * cut.
 */
const files = Array.from({ length: 5_000 }, (_, index) => ({
  path: `roms/${index}/Ninja é 忍者 "]},{[" \\`,
  places: [[index], { index }],
}));

const filesById = Object.fromEntries(files.map((file, index) => [`id ${index}`, file]));

it.each<[string, object]>([
  ["long lists", { title: "a", games: [], files, romScope: { platformIds: ["gb"] }, discs: files }],
  ["a long record", { filesById, 'a "name"': 1, none: {} }],
  ["short ones", { files: [1, "]", null, [2, [3]]], security: null }],
  ["none", { format: 'a "[" b' }],
])("writes and reads an object with %s as JSON does", async (_, value) => {
  const bytes = Buffer.concat(await stringifyInParts(value));
  // Compared outside `expect`, so a mismatch reports false instead of a diff of thousands of
  // entries.
  expect(bytes.toString() === JSON.stringify(value, null, 2)).toBe(true);
  for (const text of [bytes, Buffer.from(JSON.stringify(value))]) {
    expect(JSON.stringify(await parseInParts(text)) === JSON.stringify(value)).toBe(true);
  }
});

/**
 * More than 200, so `nothings` and `unset` are written in slices: as a list they become nulls, as
 * a record they vanish and leave `{}`.
 */
const nothings = Array.from({ length: 300 }, () => undefined);

it.each([
  [],
  {},
  [files[0], []],
  "é",
  null,
  new Date(0),
  { date: new Date(0), left: undefined, out: () => 1 },
  { nothings, sparse: Object.assign(Array(300), { 7: 7 }), unset: { ...nothings }, last: 1 },
])("writes %o as JSON does", async (value) => {
  const bytes = Buffer.concat(await stringifyInParts(value));
  expect(bytes.toString()).toBe(JSON.stringify(value, null, 2));
});

it("lets others run while it writes thousands of entries", async () => {
  let isWritten = false;
  const writing = stringifyInParts({ filesById }).then(() => {
    isWritten = true;
  });
  let turns = 0;
  // Each round is one turn of the event loop; writing in one go would leave hardly any.
  for (; !isWritten; turns += 1) await setImmediate();
  await writing;
  expect(turns).toBeGreaterThan(20);
});

it.each(["", "[1, 2]", "null", '{"files": [1, 2}', '{"files": [1 2]}', '{"files": ["a]}'])(
  "makes of %j what JSON does",
  async (text) => {
    // An async function turns the thrown error into a rejection, so both parsers are compared
    // alike.
    const parse = async () => JSON.parse(text);
    const expected = await parse().catch(() => "a failure");
    expect(await parseInParts(Buffer.from(text)).catch(() => "a failure")).toEqual(expected);
  },
);
