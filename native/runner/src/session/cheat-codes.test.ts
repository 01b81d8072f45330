/*
 * Runs one list of cheat sets through the conversion and compares all the codes at once, as their
 * order and grouping matter too.
 */
import type { CheatSet } from "@retrovane/shared/cheats";
import { expect, test } from "vitest";
import { createCheatCodes } from "./cheat-codes.ts";

test("gives cores the codes of each set that is on, in a form that they read whole", () => {
  const createSet = (platformId: string, enabled: boolean, ...lines: string[]) =>
    ({ enabled, lines, platformId }) as CheatSet;
  // The set that is off leaves no entry, and 256 characters are one byte too many. The four bytes
  // 12345678 become two writes: 5678 at 3001FFE, then 1234 at 3002000.
  expect(
    createCheatCodes([
      createSet("gb", true, "01FF45C2", "C0A1:12"),
      createSet("gb", false, "010100A0"),
      createSet("gba", true, "0123ABCD 4567", "02001FFE:12"),
      createSet("gba", true, "03001FFE:12345678", "03000000:1234"),
      createSet("snes", true, "DD32-6DAD", "7E0DBE63", "+".repeat(256)),
    ]),
  ).toEqual([
    "01FF45C2+0112A1C0",
    "0123ABCD 4567+32001FFE 0012",
    "83001FFE 5678+83002000 1234+83000000 1234",
    "DD32-6DAD",
    "7E0DBE63",
  ]);
});
