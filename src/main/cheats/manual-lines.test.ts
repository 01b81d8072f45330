/*
 * Runs normalizeManualCheatLines over a table of platform, cheat type and typed text, and compares
 * the lines that come back.
 */
import type { CheatType } from "@retrovane/shared/cheats";
import type { PlatformId } from "@retrovane/shared/platform";
import { expect, it } from "vitest";
import { normalizeManualCheatLines } from "./manual-lines.ts";

// "0123abcd:1234" as AUTODETECT shows the second attempt: the colon keeps it from being an 8 + 4
// code, so the colon pattern supplies the line. The n64 row keeps its mixed case because no codes
// are sought there and the trimmed lines come back.
it.each<[PlatformId, CheatType, string, string[]]>([
  ["gba", "AUTODETECT", "0123abcd 4567;89ABCDEF+0123", ["0123ABCD 4567", "89ABCDEF 0123"]],
  ["gba", "AUTODETECT", "0123ABCD 4567; 89ABCDEF 0123", ["0123ABCD 4567", "89ABCDEF 0123"]],
  [
    "gba",
    "GBA_GAMESHARK",
    "Lives:\r\n0123ABCD4567EF01\r\n0123ABCD 4567EF02 (all)",
    ["0123ABCD 4567EF01", "0123ABCD 4567EF02"],
  ],
  ["gba", "GBA_VBA", "0123abcd:12", ["0123ABCD:12"]],
  ["gba", "AUTODETECT", "0123abcd:1234", ["0123ABCD:1234"]],
  ["gba", "GBA_VBA", "hello world", ["hello world"]],
  ["gb", "AUTODETECT", "0a1-b2c 01ff45c2", ["0A1-B2C", "01FF45C2"]],
  ["gbc", "GB_GAMEGENIE", "Infinite lives: 0A1-B2C-D3E", ["0A1-B2C-D3E"]],
  ["gb", "AUTODETECT", "Add 1 life: 01FF45C2", ["01FF45C2"]],
  ["n64", "LIBRETRO", "8011a0c0 0063\n\n 8011A0C1 00ff ", ["8011a0c0 0063", "8011A0C1 00ff"]],
  ["gba", "AUTODETECT", " ; ", []],
])("on %s, as %s, %j is %j", (platformId, type, input, lines) => {
  expect(normalizeManualCheatLines(platformId, type, input)).toEqual(lines);
});
