/*
 * Checks with 300 real folders that readEntryDirectories returns every entry while few reads
 * overlap.
 */
import { mkdir } from "node:fs/promises";
import path from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { expect, it } from "vitest";
import { readEntryDirectories } from "./media-files.ts";

it("reads many entries without holding them all open at once", async () => {
  const folder = await createTestFolder();
  const names = Array.from({ length: 300 }, (_, index) => `entry ${index}`);
  await Promise.all(names.map((name) => mkdir(path.join(folder, name))));
  let open = 0;
  let mostOpen = 0;
  const read = await readEntryDirectories(folder, async (name) => {
    mostOpen = Math.max(mostOpen, ++open);
    // Without this wait each read would end before the next began, and mostOpen would stay 1
    // whatever the limit.
    await nextTurn();
    open--;
    return name;
  });
  expect(read.sort()).toEqual(names.sort());
  // Unlimited reading could reach 300.
  expect(mostOpen).toBeLessThan(50);
});
