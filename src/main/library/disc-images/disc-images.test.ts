/*
 * Checks how file names are read from descriptor texts and written back, how they are matched with
 * files on disk, and how disc numbers and titles come out of file names. The text tests need
 * strings alone, while the companion tests build a temporary folder first, because states and
 * source paths depend on what lies there. Lists are compared in order, so a change in the order of
 * references fails here too.
 */
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { describe, expect, it } from "vitest";
import { parseDiscSetTitleFromPathLike } from "../disc-sets/disc-set-title.ts";
import {
  isLikelyDiscCompanionTrackFilePath,
  parseDescriptorReferencePaths,
  renameDescriptorReferences,
} from "./descriptor-references.ts";
import { collectDiscCompanionFileReferences, readDiscImage } from "./disc-image.ts";
import { FolderPlace } from "./file-place.ts";
import { createManagedMultiDiscM3uContent } from "./generated-playlist.ts";

describe("descriptor texts", () => {
  // The second .cue yields nothing: its lines lack a type, have an unknown one, start with REM,
  // hold a blank name, or have no blank after FILE. In the last .gdi line the four numbers end at
  // index 7, just where the closing number's blank begins, which leaves no room for a name.
  it.each<[string, string, string[]]>([
    [
      "a.cue",
      '\uFEFFfile "Game (Track 1).bin" binary\r\n  TRACK 01 AUDIO\r\n FILE  Game Track 2.wav  WAVE \r\n',
      ["Game (Track 1).bin", "Game Track 2.wav"],
    ],
    [
      "a.cue",
      'FILE "a.bin"\nFILE "b.bin" OTHER\nREM FILE "c.bin" BINARY\nFILE " " WAVE\nFILES d MP3',
      [],
    ],
    [
      "a.gdi",
      '3\n1 0 4 2352 track01.bin 0\r\n 2 756 0 2352 "track 02.raw" 0 \n3 1 1 1 2352\n',
      ["track01.bin", "track 02.raw"],
    ],
    [
      "a.m3u",
      "#EXTM3U\n\n  Game (Disc 1).cue \r\n#no\nGame (Disc 2).cue",
      ["Game (Disc 1).cue", "Game (Disc 2).cue"],
    ],
    ["x/GAME.CCD", "[CloneCD]", ["GAME.IMG", "GAME.SUB"]],
    [
      "a.toc",
      'CD_ROM\nTRACK MODE1\nDATAFILE "a b.bin" 4:0:0 // x\nFILE "c.wav" 0 1:2:3\nCATALOG "1"',
      ["a b.bin", "c.wav"],
    ],
    ["a.txt", "Game.cue", []],
  ])("of %s name %#", (fileName, text, references) => {
    expect(parseDescriptorReferencePaths(fileName, text)).toEqual(references);
  });

  // With time that grows faster than the line, this would run for many minutes.
  it("are read in time when a line is hostile", () => {
    // In the first two shapes the blanks lie between words, where trimming the line can't remove
    // them. No result is compared; the parser merely has to come back soon.
    const blanks = " ".repeat(1_000_000);
    for (const extension of ["cue", "gdi", "m3u"]) {
      for (const line of [
        `FILE${blanks}x${blanks}y`,
        `1 1 1 1${blanks}x${blanks}y`,
        `1${blanks}`,
      ]) {
        parseDescriptorReferencePaths(`a.${extension}`, line);
      }
    }
  });

  it("are written with one relative path a line", () => {
    expect(createManagedMultiDiscM3uContent(["CD1\\Game 1.cue", "./Game 2.cue"])).toBe(
      "CD1/Game 1.cue\nGame 2.cue\n",
    );
  });
});

// "Soundtrack 2" fails because a letter stands right before "track", and "Track 2.iso" because of
// its extension.
it.each([
  ["Game (Track 02).bin", true],
  ["track1.wav", true],
  ["Soundtrack 2.wav", false],
  ["Game.bin", false],
  ["Track 2.iso", false],
])("takes %s for a track: %s", (fileName, isTrack) => {
  expect(isLikelyDiscCompanionTrackFilePath(fileName)).toBe(isTrack);
});

describe("companions on disk", () => {
  const collect = async (files: Record<string, string>, descriptor: string) => {
    const folder = await createTestFolder(files);
    // Source paths are made relative to the temporary folder, so that the expected values don't
    // depend on where it lies.
    const references = await collectDiscCompanionFileReferences(path.join(folder, descriptor));
    return references.map(({ relativePath, sourceFilePath }) => [
      relativePath,
      path.relative(folder, sourceFilePath),
    ]);
  };

  // "Game.m3u" is named by itself and by "Other.m3u", yet it is listed once, at its first mention,
  // and isn't followed again. The track comes last because a sheet's own references precede nested
  // ones.
  it("of a playlist include those of its sheets, and end", async () => {
    const files = {
      "M/Game.m3u": "Disc 1/Game.cue\nOther.m3u\nGame.m3u",
      "M/Other.m3u": "Game.m3u",
      "M/Disc 1/Game.cue": 'FILE "Game (Track 1).bin" BINARY',
    };
    expect(await collect(files, "M/Game.m3u")).toEqual([
      ["Disc 1/Game.cue", "M/Disc 1/Game.cue"],
      ["Other.m3u", "M/Other.m3u"],
      ["Game.m3u", "M/Game.m3u"],
      ["Disc 1/Game (Track 1).bin", "M/Disc 1/Game (Track 1).bin"],
    ]);
  });

  // The first name matches only after Unicode normalization and lower-casing, the second only once
  // its backslash counts as a folder separator. The lost file stays in the list with the path
  // beside the sheet, where it would have to be.
  it("are found when the sheet was written on another system", async () => {
    const files = {
      "Game.cue": 'FILE "GAME É.BIN" BINARY\nFILE "audio\\track.wav" WAVE\nFILE "lost.bin" BINARY',
      "Game e\u0301.bin": "",
      "Audio/Track.wav": "",
    };
    // The copies get the names that the sheet tells the emulator.
    expect(await collect(files, "Game.cue")).toEqual([
      ["GAME É.BIN", "Game e\u0301.bin"],
      [path.normalize("audio\\track.wav"), path.join("Audio", "Track.wav")],
      ["lost.bin", "lost.bin"],
    ]);
  });

  it("lie beside or below the sheet, whatever place it names", async () => {
    // The first name leads to a real file above the sheet's folder, hence "elsewhere". The next
    // three leave the folder or are absolute, but end up beside the sheet; "c.bin" does so
    // although no such file exists. The last one collapses to "d.bin" when joined and thus never
    // leaves.
    const names = ["../up.bin", "../x/a.bin", "C:\\rips\\b.bin", "/rips/c.bin", "d/../d.bin"];
    const folder = await createTestFolder({
      "up.bin": "",
      "x/Game.cue": names.map((name) => `FILE "${name}" BINARY\n`).join(""),
      "x/a.bin": "",
      "x/b.bin": "",
    });
    const { companions, text } = await readDiscImage(
      path.join(folder, "x/Game.cue"),
      new FolderPlace(),
    );
    expect(companions.map(({ relativePath, state }) => [relativePath, state])).toEqual([
      ["up.bin", "elsewhere"],
      ["a.bin", "moved"],
      ["b.bin", "moved"],
      ["c.bin", "moved"],
      ["d.bin", "as named"],
    ]);
    // Only "moved" files get a new name in the text: "../up.bin" and "d/../d.bin" stay as they
    // were written.
    expect(parseDescriptorReferencePaths("Game.cue", text ?? "")).toEqual([
      "../up.bin",
      "a.bin",
      "b.bin",
      "c.bin",
      "d/../d.bin",
    ]);
  });

  it("keep their sheet's other words when it needs new names", () => {
    const rename = (fileName: string, text: string, name: string) =>
      renameDescriptorReferences(fileName, text, new Map([[name, "new name"]]));
    expect(rename("a.cue", 'REM B\nFILE B BINARY\nFILE "B" WAVE', "B")).toBe(
      'REM B\nFILE "new name" BINARY\nFILE "new name" WAVE',
    );
    // The track number is "1" as well, but only the range of the name is replaced, not every match
    // in the line.
    expect(rename("a.gdi", "1\n1 0 4 2352 1 0", "1")).toBe('1\n1 0 4 2352 "new name" 0');
    expect(rename("a.toc", 'CD_ROM\nDATAFILE "x.bin" 1:2:3 // x.bin', "x.bin")).toBe(
      'CD_ROM\nDATAFILE "new name" 1:2:3 // x.bin',
    );
    expect(rename("a.m3u", "# x\nx", "x")).toBe("# x\nnew name");
  });
});

describe("disc set titles", () => {
  it.each([
    ["Harbor Lights (USA) (Disc 2).cue", 2, "Harbor Lights (USA)", "harbor lights usa"],
    ["sets\\Game [Disc 1].cue", 1, "Game", "game"],
    ["Game - Disc II.gdi", 2, "Game", "game"],
    ["Game_CD3.cue", 3, "Game", "game"],
    ["Game (Disk 0).cue", 0, "Game", "game"],
    ["Game Disc 1 Disc 2.cue", 1, "Game", "game"],
    ["Game (Disc 1 of 2).cue", 1, "Game of 2)", "game of 2"],
    ["Game (Disc 1)(USA).cue", 1, "Game)(USA)", "game usa"],
    ["Game (Disc 1) (USA).cue", 1, "Game (USA)", "game usa"],
    ["Game CDI.cue", 1, "Game", "game"],
    ["Game Disc MIX.cue", 1009, "Game", "game"],
  ])("of %s", (name, discNumber, displayTitle, groupKey) => {
    expect(parseDiscSetTitleFromPathLike(name)).toEqual({ discNumber, displayTitle, groupKey });
  });

  // Among these are a disc word without a number, one joined to the title, and one with no title
  // before it.
  it.each([
    "Game CD.cue",
    "Game.Disc.2.cue",
    "GameDisc2.cue",
    "Game [Disc 1][USA].cue",
    "Disc 1.cue",
    "Tales Vol. 2 (Disc 1)",
  ])("aren't found in %s", (name) => {
    expect(parseDiscSetTitleFromPathLike(name)).toBeUndefined();
  });
});
