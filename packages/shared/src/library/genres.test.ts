/*
 * Guards the genre catalog against ambiguous words.
 */
import { expect, test } from "vitest";
import { defaultGameGenreDescriptors } from "./genres.ts";

test("no word means two genres", () => {
  // Repeats within one genre are dropped first, so a duplicate left over belongs to two genres.
  const words = defaultGameGenreDescriptors.flatMap(({ id, label, metadataAliases }) => [
    ...new Set([id, label, ...metadataAliases].map((word) => word.toLowerCase())),
  ]);
  expect(new Set(words).size).toBe(words.length);
  expect(words).toHaveLength(48);
});
