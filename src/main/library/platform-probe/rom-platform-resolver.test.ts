/*
 * Checks which console the resolver finds for small made-up files. Each row of the table runs
 * twice, once in a plain folder and once in a zip archive, and both must give the same answer. Two
 * further tests cover a home folder named like a console and a resolver that knows fewer consoles.
 */
import path from "node:path";
import type { ArchiveReader } from "@retrovane/node-kit/archive/archive-reader";
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import {
  createTestFolder,
  createZip,
  type TestFiles,
} from "@retrovane/node-kit/testing/test-files";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { ArchivePlace } from "../disc-images/archive-place.ts";
import { DesktopRomPlatformResolver } from "./rom-platform-resolver.ts";

const resolver = new DesktopRomPlatformResolver(defaultPlatformDescriptors);

/**
 * Just long enough for the four bytes at offset 24. The GameCube buffer likewise ends right after
 * its four bytes at offset 28, so the row that cuts it to 31 bytes loses one of them and expects
 * no console.
 */
const wiiDisc = Buffer.alloc(28);
wiiDisc.writeUInt32BE(0x5d1c9ea3, 24);
const gameCubeDisc = Buffer.alloc(32);
gameCubeDisc.writeUInt32BE(0xc2339f3d, 28);
/**
 * The zero bytes matter: they keep isPlainText from taking the ".md" file for a readme.
 */
const cartridge = Buffer.from("\0\xff\xe0\0SEGA GENESIS", "latin1");

const cue = (track: string) => `FILE "${track}" BINARY`;

/**
 * The first file of a row is the one to resolve, the others are what it may refer to. Several rows
 * hold the marks of two consoles to pin down which wins: "boot2 PLAYSTATION" must give "ps2",
 * because that marker is tried before the one of "ps1".
 */
const cases: [TestFiles, string | undefined][] = [
  [{ "Game.sfc": "" }, "snes"],
  [{ "Game.txt": "" }, undefined],
  [{ "README.md": "# Read me" }, undefined],
  [{ "Notes.md": Buffer.from("\ufeffnotes", "utf16le") }, undefined],
  [{ "Game.md": cartridge }, "genesis"],
  [{ "Game.bin": cartridge }, undefined],
  [{ "Game.bin": "boot2 PLAYSTATION" }, "ps2"],
  [{ "Game.iso": "PSP_GAME PLAYSTATION" }, "psp"],
  [{ "Game.img": "Sega SegaSaturn PLAYSTATION" }, "saturn"],
  [{ "PS2/Game.img": "" }, "ps2"],
  [{ "Wii/Game.iso": gameCubeDisc }, "gamecube"],
  [{ "Game.iso": wiiDisc }, "wii"],
  [{ "Game.iso": gameCubeDisc.subarray(0, 31) }, undefined],
  [{ "PS2/Game.chd": "" }, "ps2"],
  [{ "Game.chd": "" }, "ps1"],
  [{ "dc-games/Game.chd": "" }, "dreamcast"],
  [{ "abcd/Game.chd": "" }, "ps1"],
  [{ "PS1 (DC)/Game.chd": "" }, "dreamcast"],
  [{ "playstation_2/Game.cso": "" }, "ps2"],
  [{ "Sony PlayStation Portable/Game.cso": "" }, "psp"],
  [{ "Game.cso": "" }, undefined],
  [{ "Game.rvz": "" }, "gamecube"],
  [{ "Wii/Game.rvz": "" }, "wii"],
  [{ "Game Cube/Game.dol": "" }, "gamecube"],
  [{ "Game.dol": "" }, undefined],
  [{ "Game.gdi": "" }, "dreamcast"],
  [{ "Game.ccd": "", "Game.img": "SEGASATURN", "Game.sub": "subchannels" }, "saturn"],
  [{ "Game.ccd": "", "Game.img": "SEGASATURN" }, undefined],
  [{ "Game.ccd": "", "Game.img": "PLAYSTATION" }, undefined],
  [{ "Game.ccd": "", "Game.img": "SEGASATURN", "GAME.CUE": cue("Game.img") }, undefined],
  [{ "Game.ccd": "", "Game.cue": cue("lost.bin") }, "saturn"],
  [{ "PS1/Game.cue": cue("a.bin"), "PS1/a.bin": "SEGA SEGASATURN" }, "saturn"],
  [{ "PS2/Game.cue": cue("missing.bin") }, "ps2"],
  [{ "Game.cue": "" }, "ps1"],
  [{ "Game.cue": `${cue("a.bin")}\n TRACK 01 MODE2/2352\n TRACK 02 AUDIO` }, "ps1"],
  [{ "Album.cue": 'FILE "a.wav" WAVE\r\n  TRACK 01 AUDIO\r\n  TRACK 02 AUDIO' }, undefined],
  [{ "Party.m3u": "#EXTM3U\nsongs/one.MP3\ntwo.flac" }, undefined],
  [
    { "Saturn/Game.m3u": "a.cue", "Saturn/a.cue": cue("a.bin"), "Saturn/a.bin": "PSX.EXE" },
    "saturn",
  ],
  [{ "Game.m3u": "a.gdi" }, "dreamcast"],
  [{ "Game.m3u": "a.cdi\nb.cdi" }, "dreamcast"],
  [{ "Game.m3u": "a.ccd", "a.ccd": "", "a.cue": cue("a.img"), "a.img": "SEGASATURN" }, "saturn"],
  [{ "Game.m3u": "a.ccd", "a.ccd": "", "a.img": "PLAYSTATION" }, "ps1"],
  [{ "Game.m3u": "PS2/a.chd" }, "ps2"],
  [{ "Game.m3u": "missing.iso" }, "ps1"],
  [
    {
      "Game.m3u": "Game.m3u\nb.m3u",
      "b.m3u": "Game.m3u\na.cue",
      "a.cue": cue("a.bin"),
      "a.bin": "BOOT2",
    },
    "ps2",
  ],
];

describe.each(cases)("%o", (files, platformId) => {
  // Relies on object keys keeping the order in which they were written.
  const [name = ""] = Object.keys(files);

  it(`is a game of ${platformId}, in a folder`, async () => {
    const folder = await createTestFolder(files);
    expect((await resolver.resolveFilePath(path.join(folder, name)))?.id).toBe(platformId);
  });

  it(`is a game of ${platformId}, in an archive`, async () => {
    // The archive's own name holds a console word on purpose. "Game.chd" inside it must still give
    // "ps1", so only the path within the archive may count.
    const archivePath = await createZip(path.join(await createTestFolder(), "PS2.zip"), files);
    const reader = (await new DesktopArchiveReaderFactory().openArchive(
      archivePath,
    )) as ArchiveReader;
    expect((await resolver.resolveArchiveEntryPath(name, new ArchivePlace(reader)))?.id).toBe(
      platformId,
    );
  });
});

it("learns nothing from the user's name", async () => {
  const folder = await createTestFolder({ "dc/Game.chd": "", "dc/PS2/Game.chd": "" });
  // The home folder comes from HOME on POSIX systems and from USERPROFILE on Windows, so both are
  // set.
  vi.stubEnv("HOME", path.join(folder, "dc"));
  vi.stubEnv("USERPROFILE", path.join(folder, "dc"));
  // Restores the variables also when an expectation fails, so that later tests see the real home
  // folder.
  onTestFinished(() => void vi.unstubAllEnvs());
  for (const [filePath, platformId] of [
    [path.join(folder, "dc/Game.chd"), "ps1"],
    [path.join(folder, "dc/PS2/Game.chd"), "ps2"],
    [path.join(folder, "x/dc/Game.chd"), "dreamcast"],
    ["/run/media/dc/Disk/Game.chd", "ps1"],
  ] as const) {
    // Below the home folder "dc" is cut off, which leaves "ps1" as the default for a chd. In
    // "x/dc" the same word is an ordinary folder and counts. The last two paths don't exist, which
    // is fine, as a chd is judged by its path alone.
    expect((await resolver.resolveFilePath(filePath))?.id, filePath).toBe(platformId);
  }
});

it("takes no game for a console that this build lacks", async () => {
  const fewer = new DesktopRomPlatformResolver(
    defaultPlatformDescriptors.filter(({ id }) => id !== "saturn"),
  );
  // Neither a.bin, Saturn/a.cue nor Saturn/Game.chd exists. The word "Saturn" in the path has to
  // be enough to refuse them, instead of falling back to "ps1".
  const folder = await createTestFolder({
    "Saturn/Game.cue": cue("a.bin"),
    "Game.m3u": "Saturn/a.cue",
  });
  for (const name of ["Saturn/Game.cue", "Game.m3u", "Saturn/Game.chd"]) {
    expect(await fewer.resolveFilePath(path.join(folder, name)), name).toBeUndefined();
  }
});
