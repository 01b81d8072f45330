/*
 * Holds the writer and reader in parts against `JSON` itself, for good input and for broken input.
 */
import { expect, it } from "vitest";
import { parseInParts, stringifyInParts } from "./json-parts.ts";

/**
 * The paths contain quotes, brackets, commas, a backslash and characters of several bytes, which a
 * scan of bytes could take for structure.
 */
const files = Array.from({ length: 5_000 }, (_, index) => ({
  path: `roms/${index}/Ninja é 忍者 "]},{[" \\`,
  places: [[index], { index }],
}));

it.each<[string, object]>([
  ["long lists", { title: "a", games: [], files, romScope: { platformIds: ["gb"] }, discs: files }],
  ["short ones", { files: [1, "]", null, [2, [3]]], security: null }],
  ["none", { format: 'a "[" b' }],
])("writes and reads an object with %s as JSON does", async (_, value) => {
  const bytes = Buffer.concat(await stringifyInParts(value));
  expect(bytes.toString() === JSON.stringify(value, null, 2)).toBe(true);
  // Once indented and once compact, since the reader must not depend on whitespace.
  for (const text of [bytes, Buffer.from(JSON.stringify(value))]) {
    expect(JSON.stringify(await parseInParts(text)) === JSON.stringify(value)).toBe(true);
  }
});

// Failing counts as a result too: both must fail, or both give the same value.
it.each(["", "[1, 2]", "null", '{"files": [1, 2}', '{"files": [1 2]}', '{"files": ["a]}'])(
  "makes of %j what JSON does",
  async (text) => {
    const parse = async () => JSON.parse(text);
    const expected = await parse().catch(() => "a failure");
    expect(await parseInParts(Buffer.from(text)).catch(() => "a failure")).toEqual(expected);
  },
);
