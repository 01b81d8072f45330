/*
 * Checks that counting a large manifest gives way to other work and still ends with the right
 * totals: 2,000 files of 1 byte and 2,000 of 2 make 6,000.
 */
import { setImmediate } from "node:timers/promises";
import { expect, it } from "vitest";
import type { BackupManifest } from "./backup-manifest.ts";
import { createExportSummary } from "./export-summary.ts";

it("lets others have their turn while thousands of files are counted", async () => {
  const files = Array.from({ length: 2_000 }, (_, index) => [
    { path: `save-states/${index}/slot-1.ss`, role: "saveState", sizeBytes: 1 },
    { path: `save-state-library/${index}/one/state.ss`, role: "saveStateLibrary", sizeBytes: 2 },
  ]).flat();
  const manifest = { files, games: [], settings: null, systems: [] } as unknown as BackupManifest;
  let isCounted = false;
  const counting = createExportSummary(manifest).finally(() => {
    isCounted = true;
  });
  // Each turn is one pass of the event loop; counting in one go would leave very few.
  let turns = 0;
  for (; !isCounted; turns += 1) await setImmediate();
  expect(turns).toBeGreaterThan(5);
  expect(await counting).toMatchObject({
    saveStateCount: 2_000,
    saveStateLibraryEntryCount: 2_000,
    totalSizeBytes: 6_000,
  });
});
