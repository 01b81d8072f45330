/*
 * Checks that mapSideBySide rejects only once the work already begun has ended, and that no
 * further item starts.
 */
import { setTimeout } from "node:timers/promises";
import { expect, it } from "vitest";
import { mapSideBySide } from "./map-side-by-side.ts";

it("leaves nothing going on behind a failure", async () => {
  const ended: number[] = [];
  const attempt = mapSideBySide([1, 2, 3, 4, 5], 2, async (item) => {
    if (item === 2) throw new Error("No.");
    await setTimeout(20);
    ended.push(item);
  });
  await expect(attempt).rejects.toThrow("No.");
  expect(ended).toEqual([1]);
  // Twice the length of one item, so a late one would show.
  await setTimeout(40);
  expect(ended).toEqual([1]);
});
