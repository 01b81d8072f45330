/*
 * Checks which file names resolve to one console, and which to none because their extension is
 * missing, unknown or shared.
 */
import { expect, test } from "vitest";
import { defaultPlatformDescriptors, resolvePlatformForFileName } from "./platform-catalog.ts";

test.each([
  ["Zelda.Z64", "n64"],
  ["roms/old.set/game.sfc", "snes"],
  ["C:\\games\\Tetris.gb", "gb"],
  ["disc.bin", undefined],
  ["disc.chd", undefined],
  ["album.m3u", undefined],
  ["games.zip", undefined],
  ["gba", undefined],
  ["trailing.", undefined],
])("%s is a file of %s", (fileName, platformId) => {
  // A null result also reads as undefined here.
  expect(resolvePlatformForFileName(fileName, defaultPlatformDescriptors)?.id).toBe(platformId);
});
