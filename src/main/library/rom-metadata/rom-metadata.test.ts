/*
 * Checks how titles are made from file names and headers, and what the probe reads from a file.
 * Header cases are built in memory by placing fields at byte offsets in a zeroed image; cases
 * about whole files use a temporary folder.
 */
import { truncate } from "node:fs/promises";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { describe, expect, it } from "vitest";
import { parseDiscSetTitleFromPathLike } from "../disc-sets/disc-set-title.ts";
import {
  formatLibraryGameTitle,
  isSerialLikeDiscImageFileName,
  resolveLibraryGameTitleFromRom,
} from "./game-title.ts";
import { readDesktopRomHeaderMetadata } from "./rom-header.ts";
import { readDesktopRomMetadataProbe } from "./rom-metadata-probe.ts";

/**
 * Offsets are object keys and so arrive as strings, which the plus sign turns back into numbers.
 * Keys that are whole numbers are visited in ascending order.
 */
function createImage(length: number, fields: Record<number, string | number[]>): Buffer {
  const image = Buffer.alloc(length);
  for (const [offset, content] of Object.entries(fields)) Buffer.from(content).copy(image, +offset);
  return image;
}

const gameCubeMagic = { 28: [0xc2, 0x33, 0x9f, 0x3d] };

// Just the last extension goes, unless a compound one such as ".nkit.iso" matches. Of sections
// parted by " - " two stay. A bracket is removed up to the first closing one, so "a (b (c) d)"
// leaves "a d)", while an unclosed one stays as it is.
it.each([
  ["Star Harbor (USA) [!].sfc", "Star Harbor"],
  ["Legend of Ember, The - Lost Crown (USA) (Rev 1).z64", "Legend of Ember, The Lost Crown"],
  ["Game - Part 1 - Extra - More.gba", "Game Part 1"],
  ["Sky-High_Racer.bin", "Sky High Racer"],
  ["Deep Space (USA).nkit.iso", "Deep Space"],
  ["Deep Space.NKIT.GCZ", "Deep Space"],
  ["Road.Rally.64.z64", "Road.Rally.64"],
  ["Game(Europe)(En,Fr).gba", "Game"],
  ["Game (USA.zip", "Game (USA"],
  ["a (b (c) d).nes", "a d)"],
  ["Ends_with.", "Ends with."],
  ["No-Dot", "No Dot"],
])("titles %s %s", (fileName, title) => {
  expect(formatLibraryGameTitle(fileName)).toBe(title);
});

// A serial needs at least two letters, then three digits and two more, with at most one separator
// between the groups. "Game 12.34" has too few digits in its first group, and "S_012.34" too few
// letters.
it.each([
  ["SLUS_012.34.bin", true],
  ["sces-01234.iso", true],
  ["Game 12.34.bin", false],
  ["S_012.34.bin", false],
])("takes %s for a serial: %s", (fileName, isSerial) => {
  expect(isSerialLikeDiscImageFileName(fileName)).toBe(isSerial);
});

// With time that grows faster than the name, each would take minutes.
it.each(["(", "[ ", " ", "_-", ". ", "disc "])("reads a long name made of %j", (part) => {
  const name = `${part.repeat(600_000)}end.cue`;
  expect(formatLibraryGameTitle(name).endsWith("end")).toBe(true);
  expect(parseDiscSetTitleFromPathLike(name)).toBeUndefined();
});

describe("ROM headers", () => {
  // Several images are cut close to a field's end. The GBA title ends at byte 172, so 171 bytes
  // give none, and 189 bytes just reach the version at 188. At 1023 bytes a GameCube disc loses
  // its title but keeps its codes.
  it.each<[string, Buffer, object]>([
    [
      "gba",
      createImage(189, { 160: "EMBER\0\0\0\0\0\0\0", 172: "AEME01", 188: [3] }),
      { gameCode: "AEME", headerTitle: "EMBER", makerCode: "01", version: 3 },
    ],
    ["gba", createImage(171, { 160: "EMBER" }), {}],
    // The last byte of the title carries the colour flag in its high bit.
    [
      "gbc",
      createImage(0x150, { 308: "HARBOR", 323: [0xc0] }),
      { headerTitle: "HARBOR@", version: 0 },
    ],
    [
      "gb",
      createImage(0x150, { 308: "HARBOR", 323: [0x80] }),
      { headerTitle: "HARBOR", version: 0 },
    ],
    [
      "ds",
      createImage(31, { 0: "RACER", 12: "ARCE01", 30: [1] }),
      { gameCode: "ARCE", headerTitle: "RACER", makerCode: "01", version: 1 },
    ],
    [
      "gamecube",
      createImage(1024, { 0: "GSPE01", ...gameCubeMagic, 32: [0xc1, 0x81, 0x80, 0x42, 0, 0x43] }),
      { gameCode: "GSPE01", headerTitle: "A B", makerCode: "01", version: 0 },
    ],
    [
      "gamecube",
      createImage(1023, { 0: "GSPE01", ...gameCubeMagic, 32: "SPACE" }),
      { gameCode: "GSPE01", makerCode: "01", version: 0 },
    ],
    ["wii", createImage(1024, { 0: "GSPE01", ...gameCubeMagic }), {}],
    ["nes", Buffer.alloc(1024, "A"), {}],
  ])("of %s images %#", (platformId, image, metadata) => {
    // toEqual ignores members that are undefined, so an empty object stands for a header without
    // any readable field.
    expect(readDesktopRomHeaderMetadata(image, platformId)).toEqual(metadata);
  });

  it("title GameCube games, and no others", async () => {
    const image = createImage(4096, { ...gameCubeMagic, 32: "Deep Space" });
    const folder = await createTestFolder({ "image.iso": image });
    const filePath = path.join(folder, "image.iso");
    expect(await resolveLibraryGameTitleFromRom(filePath, "x.iso", "gamecube")).toBe("Deep Space");
    // The image has the GameCube magic word but not the Wii one, so the file name is used.
    expect(await resolveLibraryGameTitleFromRom(filePath, "x.iso", "wii")).toBe("x");
    // Other platforms never open the file, so a path that doesn't exist does no harm.
    expect(await resolveLibraryGameTitleFromRom("/missing", "x.iso", "nes")).toBe("x");
    expect(await resolveLibraryGameTitleFromRom("/missing", "[Demo].nes", "nes")).toBe(
      "[Demo].nes",
    );
    // Here the header has to be read, and the error reaches the caller instead of giving the file
    // name.
    await expect(resolveLibraryGameTitleFromRom("/missing", "x.iso", "wii")).rejects.toThrow();
  });
});

it("reads the header of a file, and hashes it up to 256 MiB", async () => {
  const filePath = path.join(await createTestFolder({ "a.iso": "image" }), "a.iso");
  const hasher = { readContentHash: async () => "sha1" };
  expect(await readDesktopRomMetadataProbe(filePath, hasher)).toEqual({
    headerBytes: Buffer.from("image"),
    sha1: "sha1",
  });
  // Lengthens the file to one byte above the limit without writing its content; the added bytes
  // read as zeros.
  await truncate(filePath, 256 * 1024 * 1024 + 1);
  const probe = await readDesktopRomMetadataProbe(filePath, hasher);
  expect([probe.headerBytes.length, probe.sha1]).toEqual([2 * 1024 * 1024, undefined]);
});
