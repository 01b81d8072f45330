/*
 * Tests that a save file keeps its full length when the core shows only part of the battery
 * memory. A fake core cuts reads and writes to a length that changes with each step, and the file
 * is read back after each one.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { MemoryKind } from "../core/core-interface.ts";
import type { LoadedCore } from "../core/loaded-core.ts";
import { BatterySaves } from "./battery-saves.ts";

let folder: string;
let filePath: string;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-saves-"));
  filePath = path.join(folder, "battery.srm");
});
afterEach(() => rm(folder, { force: true, recursive: true }));

test.each([
  { lengths: [8, 4, 4, 8], name: "learns late" },
  { lengths: [4, 4, 4, 4], name: "never learns" },
])("cuts nothing off a save when the core $name how long it is", async ({ lengths }) => {
  await writeFile(filePath, "halfhalf");
  const memory = Buffer.alloc(8);
  let length = 0;
  const core = {
    readMemory: (kind: number) =>
      Buffer.from(memory.subarray(0, kind === MemoryKind.battery ? length : 0)),
    // Bytes past the current length are dropped, so with length 4 only "half" of "halfhalf"
    // arrives.
    writeMemory: (_kind: number, content: Buffer) => memory.set(content.subarray(0, length)),
  };
  const saves = new BatterySaves(core as unknown as LoadedCore, folder, () => {});
  const stored: string[] = [];
  // Restore, play without a save, save over the first four bytes, play on.
  const steps = [() => saves.restore(), () => {}, () => memory.write("HALF"), () => {}];
  for (const [index, step] of steps.entries()) {
    length = lengths[index] ?? 0;
    await step();
    await saves.finish();
    stored.push(await readFile(filePath, "utf8"));
  }
  // The last four bytes must survive even where the core never shows more than four.
  expect(stored).toEqual(["halfhalf", "halfhalf", "HALFhalf", "HALFhalf"]);
});
