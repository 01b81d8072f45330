/*
 * Checks that files named between backticks in three of the documents exist, so that renaming a
 * file shows where the text is out of date.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";

const root = path.dirname(import.meta.dirname);

test("each decision leads to a file that exists", () => {
  const rows = readDocument("decisions.md").matchAll(/^\|.*\|([^|]*)\|$/gm);
  const places = [...rows].flatMap(([, place = ""]) => listCode(place));
  // Without a single place found, the next check would pass on an empty list.
  expect(places.length).toBeGreaterThan(0);
  expect(places.filter((place) => !existsSync(path.join(root, place)))).toEqual([]);
});

test.each(["architecture.md", "how-to.md"])("%s names files that exist", (name) => {
  // Each path starts with a slash, so build.ts fits /scripts/build.ts but no file whose name
  // merely ends in those letters.
  const files = ["native", "packages", "scripts", "src", "tests"].flatMap((folder) =>
    readdirSync(path.join(root, folder), { encoding: "utf8", recursive: true }).map((file) =>
      path.posix.join("/", folder, ...file.split(path.sep)),
    ),
  );
  const named = listCode(readDocument(name)).filter((text) => /^[\w./-]+\.(c|tsx?)$/.test(text));
  expect(named.filter((end) => !files.some((file) => file.endsWith(`/${end}`)))).toEqual([]);
});

function readDocument(name: string): string {
  return readFileSync(path.join(root, "docs", name), "utf8");
}

function listCode(text: string): string[] {
  return [...text.matchAll(/`([^`\n]+)`/g)].map(([, code = ""]) => code);
}
