import { createHash } from "node:crypto";
import {
  copyFile,
  readdir,
  readFile,
  rename,
  rm,
  statfs,
  symlink,
  truncate,
  utimes,
  writeFile,
} from "node:fs/promises";
import path from "node:path";
import {
  createRawZip,
  createSevenZip,
  createTestFolder,
  createZip,
  readFiles,
  type TestFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import { beforeEach, describe, expect, it, vi } from "vitest";
import * as fileThreads from "../file-threads/file-threads.ts";
import { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import {
  DesktopManagedRomRepository,
  type ManagedRom,
  type ManagedRomImportRequest,
} from "./managed-rom-repository.ts";

const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));
vi.mock("node:fs/promises", async (importOriginal) => {
  const files = await importOriginal<typeof import("node:fs/promises")>();
  return { ...files, copyFile: vi.fn(files.copyFile), statfs: vi.fn(files.statfs) };
});

let repository: DesktopManagedRomRepository;
let folder: string;
let roms: string;

beforeEach(async () => {
  folder = await createTestFolder();
  userData.path = path.join(folder, "user-data");
  roms = path.join(userData.path, "managed-library", "roms");
  repository = new DesktopManagedRomRepository(new DesktopManagedLibraryPathResolver());
});

const sha1 = (text: string) => createHash("sha1").update(text).digest("hex");

const createIds = (deletedGameIds: string[] = [], knownGameIds: string[] = []) => ({
  deletedLibraryGameIds: new Set(deletedGameIds),
  knownLibraryGameIds: new Set(knownGameIds),
});

async function keep(
  filePath: string,
  request: Partial<ManagedRomImportRequest> = {},
): Promise<ManagedRom> {
  const absolutePath = path.join(folder, filePath);
  const rom = await repository.ensureManagedRom({
    source: { kind: "file", filePath: absolutePath },
    fileName: path.basename(filePath),
    ids: createIds(),
    shownFileName: path.basename(filePath),
    systemId: "ps1",
    ...request,
  });
  if ("deletedGameId" in rom) throw new Error("The game counts as deleted.");
  return rom;
}

const keepArchived = (
  archivePath: string,
  entryPath: string,
  companions: string[] = [],
  request: Partial<ManagedRomImportRequest> = {},
) =>
  keep(entryPath, {
    source: {
      kind: "archiveEntry",
      archiveKind: archivePath.endsWith("7z") ? "sevenZip" : "zip",
      archivePath,
      entryPath,
    },
    discImage: {
      companions: companions.map((name) => ({
        relativePath: name,
        sourceFilePath: name,
        state: "as named",
      })),
    },
    ...request,
  });

const gdi = "1\n1 0 4 2352 track01.bin 0\n";
const cue = 'FILE "Game.bin" BINARY\n  TRACK 01 MODE2/2352\n';

it("fills no disk to the last byte, which would let saves fail", async () => {
  await writeFiles(folder, { "Game.nes": "rom" });
  const disk = { bavail: 16_000, blocks: 1_000_000, bsize: 4096 };
  const zip = await createZip(path.join(folder, "Game.zip"), { "Game.nes": "rom" });
  for (const keepGame of [() => keep("Game.nes"), () => keepArchived(zip, "Game.nes")]) {
    vi.mocked(statfs).mockResolvedValueOnce(disk as Awaited<ReturnType<typeof statfs>>);
    await expect(keepGame()).rejects.toThrow("no space left on device");
    expect(await readdir(roms)).toEqual([]);
  }
  await keep("Game.nes");
});

it("takes in no cartridge of a size that none has, and unpacks none", async () => {
  const zip = createRawZip([{ name: "Game.nes" }]);
  const entryStart = zip.indexOf("PK\x01\x02");
  zip.writeUInt16LE(8, entryStart + 10); // deflated
  zip.writeUInt32LE(2 ** 31, entryStart + 24);
  await writeFiles(folder, { "Game.nes": "rom", "Game.zip": zip });
  await truncate(path.join(folder, "Game.nes"), 2 ** 31);
  const request = { systemId: "nes" } as const;
  for (const keepGame of [
    () => keep("Game.nes", request),
    () => keepArchived(path.join(folder, "Game.zip"), "Game.nes", [], request),
  ]) {
    await expect(keepGame()).rejects.toThrow(
      '"Game.nes" is too large for a Nintendo Entertainment System game.',
    );
  }
});

describe("a game's id", () => {
  it("is made of its content, wherever and under whatever name the game lies", async () => {
    await writeFiles(folder, { "a/Game.nes": "rom", "b/Other name.nes": "rom" });
    const files = { "Game.nes": "rom" };
    const zip = await createZip(path.join(folder, "Game.zip"), files);
    const sevenZip = path.join(folder, "Game.7z");
    await createSevenZip(sevenZip, files);
    const ids = [
      (await keep("a/Game.nes")).gameId,
      (await keep("b/Other name.nes")).gameId,
      (await keepArchived(zip, "Game.nes")).gameId,
      (await keepArchived(sevenZip, "Game.nes")).gameId,
    ];
    expect(ids).toEqual(Array(4).fill(sha1("rom")));
    const { [`${sha1("rom")}/Game.nes`]: rom, ...others } = await readFiles(roms);
    expect(rom).toBe("rom");
    expect(Object.keys(others)).toEqual([`${sha1("rom")}/.file-name`]);
  });

  it("is another's when a ROM takes the place of one with the same size and time", async () => {
    const ids = [];
    for (const rom of ["one", "two"]) {
      await writeFiles(folder, { "Game.nes": rom });
      await utimes(path.join(folder, "Game.nes"), 1, 1);
      ids.push((await keep("Game.nes")).gameId);
    }
    expect(ids).toEqual([sha1("one"), sha1("two")]);
  });

  it("stays with a large file that is moved, which isn't copied again", async () => {
    await writeFiles(folder, { "Game.iso": "game", "Other.iso": "other" });
    for (const name of ["Game.iso", "Other.iso"]) await truncate(path.join(folder, name), 5e6);
    const { gameId } = await keep("Game.iso");
    expect((await keep("Other.iso")).gameId).not.toBe(gameId);

    await rename(path.join(folder, "Game.iso"), path.join(folder, "Moved.iso"));
    vi.mocked(copyFile).mockClear();
    expect((await keep("Moved.iso")).gameId).toBe(gameId);
    const deleted = [...(await repository.readContentKeys([gameId])), gameId];
    await repository.removeGames([gameId]);
    await rename(path.join(folder, "Moved.iso"), path.join(folder, "Again.iso"));
    await expect(keep("Again.iso", { ids: createIds(deleted) })).rejects.toThrow("deleted");
    expect(copyFile).not.toHaveBeenCalled();
    expect((await keep("Again.iso")).gameId).toBe(gameId);
  });

  it.each(["loose files", "ZIP archives"])(
    "tells games with the same sheet apart, from %s",
    async (kind) => {
      const keepDisc = async (name: string, track: string) => {
        const files: TestFiles = { "disc.gdi": gdi, "track01.bin": track };
        if (kind === "ZIP archives") {
          const zip = await createZip(path.join(folder, `${name}.zip`), files);
          return keepArchived(zip, "disc.gdi", ["track01.bin"]);
        }
        await writeFiles(path.join(folder, name), files);
        return keep(`${name}/disc.gdi`);
      };
      const a = await keepDisc("a", "track of a");
      const b = await keepDisc("b", "track of b");
      expect(b.gameId).not.toBe(a.gameId);
      expect((await keepDisc("copy of b", "track of b")).gameId).toBe(b.gameId);
      expect((await keepDisc("copy of a", "track of a")).gameId).toBe(a.gameId);
      expect(await readFiles(path.join(roms, b.gameId))).toEqual({
        "disc.gdi": gdi,
        "track01.bin": "track of b",
      });
    },
  );

  it("tells a disc from its patched versions, which differ in a few bytes", async () => {
    const versions = ["", "patch", "PATCH"].map((patch) => {
      const track = Buffer.alloc(5 * 1024 * 1024, "track");
      track.write(patch, 200_000);
      return track;
    });
    const keepAll = async () => {
      const ids = [];
      for (const [index, track] of versions.entries()) {
        await writeFiles(folder, { [`${index}/Game.cue`]: cue, [`${index}/Game.bin`]: track });
        ids.push((await keep(`${index}/Game.cue`)).gameId);
      }
      return ids;
    };
    const ids = await keepAll();
    expect(new Set(ids).size).toBe(versions.length);
    expect(await keepAll()).toEqual(ids);
    for (const [index, id] of ids.entries()) {
      const copy = await readFile(path.join(roms, id, "Game.bin"));
      expect(copy.equals(versions[index] as Buffer), `version ${index}`).toBe(true);
    }

    // The same with nothing remembered of what was copied.
    repository = new DesktopManagedRomRepository(new DesktopManagedLibraryPathResolver());
    versions.reverse();
    expect(await keepAll()).toEqual(ids.toReversed());
  });

  it("stays that of a copy that an earlier version made under another one", async () => {
    const formerId = "f".repeat(40);
    await writeFiles(roms, { [`${formerId}/Game.nes`]: "rom" });
    await writeFiles(folder, { "Game.nes": "rom" });
    expect((await keep("Game.nes")).gameId).toBe(formerId);
    await writeFile(path.join(folder, "Game.nes"), "new");
    expect((await keep("Game.nes")).gameId).toBe(sha1("new"));
  });
});

describe("what the user played or edited", () => {
  const known = (...gameIds: string[]) => ({ ids: createIds([], gameIds) });

  it("goes on with the sheet that a disc gets later, and under a new name", async () => {
    await writeFiles(folder, { "Game.bin": "disc" });
    const { gameId } = await keep("Game.bin");
    await rename(path.join(folder, "Game.bin"), path.join(folder, "New.bin"));
    await writeFiles(folder, { "New.cue": cue.replace("Game", "New") });
    const rom = await keep("New.cue");
    expect(rom).toMatchObject({ gameId, managedFilePath: path.join(roms, gameId, "Game.cue") });
    expect(await readFiles(path.join(roms, gameId))).toEqual({
      ".file-name": "New.cue",
      "Game.bin": "disc",
      "Game.cue": expect.stringContaining('FILE "Game.bin" BINARY'),
    });
  });

  it("goes on with a sheet that was mended", async () => {
    await writeFiles(folder, { "Game.cue": cue, "Game.bin": "disc" });
    const { gameId } = await keep("Game.cue");
    const mended = `${cue}    INDEX 01 00:00:00\n`;
    await writeFiles(folder, { "Game.cue": mended });
    expect((await keep("Game.cue")).gameId).toBe(gameId);
    expect(await readFiles(path.join(roms, gameId))).toEqual({
      "Game.bin": "disc",
      "Game.cue": mended,
    });
  });

  it("goes on with the whole of what was there in part", async () => {
    await writeFiles(folder, { "Game.nes": "half", "1.bin": "disc 1", "2.bin": "disc 2" });
    const half = await keep("Game.nes");
    await writeFiles(folder, { "Game.nes": "half and half", "Set.m3u": "1.bin\n2.bin\n" });
    const formerGameIds = [half.gameId];
    const whole = await keep("Game.nes", { formerGameIds, ...known(half.gameId) });
    expect(whole.gameId).toBe(half.gameId);
    expect(await readFiles(path.join(roms, whole.gameId))).toEqual({ "Game.nes": "half and half" });

    const [one, two] = [await keep("1.bin"), await keep("2.bin")];
    const set = await keep("Set.m3u", known(two.gameId));
    expect(set).toMatchObject({ gameId: two.gameId, outgrownGameIds: [one.gameId] });
    expect(Object.keys(await readFiles(path.join(roms, set.gameId)))).toEqual([
      "1.bin",
      "2.bin",
      "Set.m3u",
    ]);
  });
});

describe("a copy", () => {
  it("comes with its tracks, and gets back what it lost or what an interrupted copy cut short", async () => {
    await writeFiles(folder, { "Game.cue": cue, "Game.bin": "the whole track" });
    const { gameId } = await keep("Game.cue");
    const managedTrack = path.join(roms, gameId, "Game.bin");
    for (const damage of [() => rm(managedTrack), () => truncate(managedTrack, 5)]) {
      await damage();
      expect((await keep("Game.cue")).gameId).toBe(gameId);
      expect(await readFiles(path.join(roms, gameId))).toEqual({
        "Game.cue": cue,
        "Game.bin": "the whole track",
      });
    }
  });

  it("doesn't appear at all without one of its tracks", async () => {
    await writeFiles(folder, { "Game.cue": cue, "List.m3u": "Game.cue\nList.m3u\nb.cue\nc.cue" });
    await expect(keep("Game.cue")).rejects.toThrow(
      "Disc image import is incomplete. Missing referenced file: Game.bin",
    );
    await expect(keep("List.m3u")).rejects.toThrow(
      "Disc image import is incomplete. Missing referenced files: b.cue, c.cue, Game.bin",
    );
    const zip = await createZip(path.join(folder, "a.zip"), { "Game.cue": cue });
    await expect(keepArchived(zip, "Game.cue", ["Game.bin"])).rejects.toThrow(
      "Missing referenced file: Game.bin",
    );
    await expect(keepArchived(zip, "Other.cue")).rejects.toThrow(
      '"Other.cue" in a.zip can\'t be unpacked.',
    );
    expect(await readdir(roms).catch(() => [])).toEqual([]);
  });

  it("isn't made of an empty file", async () => {
    await writeFiles(folder, { "Game.nes": "" });
    const zip = await createZip(path.join(folder, "a.zip"), { "Game.nes": "" });
    await expect(keep("Game.nes")).rejects.toThrow('"Game.nes" is empty.');
    await expect(keepArchived(zip, "Game.nes")).rejects.toThrow('"Game.nes" is empty.');
  });

  it("is made once when several sources want it at the same time", async () => {
    const names = Array.from({ length: 20 }, (_, index) => `${index}/Game.cue`);
    for (const name of names) {
      const track = `track ${name.length}`;
      await writeFiles(folder, { [name]: cue, [`${path.dirname(name)}/Game.bin`]: track });
    }
    const kept = await Promise.all(names.map((name) => keep(name)));
    expect(new Set(kept.map((rom) => rom.gameId)).size).toBe(2);
    expect([...(await repository.listGames()).keys()].sort()).toEqual(
      [...new Set(kept.map((rom) => rom.gameId))].sort(),
    );
    expect(Object.keys(await readFiles(roms))).toHaveLength(4);
  });

  it("isn't made of a deleted game", async () => {
    await writeFiles(folder, { "Game.nes": "rom" });
    await expect(keep("Game.nes", { ids: createIds([sha1("rom")]) })).rejects.toThrow("deleted");
    expect(await readdir(roms)).toEqual([]);
    expect((await keep("Game.nes")).gameId).toBe(sha1("rom"));
  });

  it("keeps the console that only the source's folder told", async () => {
    await writeFiles(folder, { "PSP/Game.cso": "a", "PS2/Game.chd": "b", "x/Game.chd": "c" });
    await keep("PSP/Game.cso", { systemId: "psp" });
    await keep("PS2/Game.chd", { systemId: "ps2" });
    await keep("x/Game.chd", { systemId: "ps1" });
    const listed = [...(await repository.listGames()).values()];
    expect(Object.fromEntries(listed.map((game) => [game.gameId, game.keptSystemId]))).toEqual({
      [sha1("a")]: "psp",
      [sha1("b")]: "ps2",
      [sha1("c")]: undefined,
    });
    await rename(path.join(folder, "PS2/Game.chd"), path.join(folder, "Game.chd"));
    expect((await keep("Game.chd")).keptSystemId).toBe("ps2");
  });
});

it("reads games of unknown content once for all deletions, also after a restart", async () => {
  const names = ["one", "two", "six", "ten"];
  await writeFiles(roms, Object.fromEntries(names.map((name) => [`${name}/Game.nes`, name])));
  const hashFile = vi.spyOn(fileThreads, "hashFile");
  const remove = async (gameId: string) => {
    await repository.readContentKeys([gameId]);
    await repository.removeGames([gameId]);
  };
  await Promise.all([remove("one"), remove("two")]);
  repository = new DesktopManagedRomRepository(new DesktopManagedLibraryPathResolver());
  await remove("six");
  expect(hashFile).toHaveBeenCalledTimes(names.length);
});

describe("the managed ROM folder", () => {
  const id = "a".repeat(40);

  it.each<[string, string[], string[]]>([
    ["a sheet with its track", ["Game.cue", "Game.bin"], ["Game.cue"]],
    ["a playlist with its sheets", ["Game.m3u", "1/a.cue", "1/a.bin", "b.gdi"], ["Game.m3u"]],
    ["a track alone", ["Game (Track 01).bin"], []],
    ["an image alone", ["Soundtrack 2.bin"], ["Soundtrack 2.bin"]],
    [
      "a kept console and an interrupted write",
      ["Game.cso", ".console-psp", "x.tmp-1-2"],
      ["Game.cso"],
    ],
  ])("lists games, not their parts: %s", async (_, names, games) => {
    await writeFiles(roms, Object.fromEntries(names.map((name) => [`${id}/${name}`, name])));
    await writeFiles(roms, { "loose.nes": "", "import.tmp-1-2/Game.nes": "" });
    const game = (await repository.listGames()).get(id);
    expect(game?.primaryFilePaths.map((each) => path.relative(path.join(roms, id), each))).toEqual(
      games,
    );
  });

  it("knows which paths lie in a game's folder", async () => {
    const short = "a".repeat(39);
    await writeFiles(roms, {
      "Game.nes": "",
      [`${short}/Game.nes`]: "",
      [`${id.toUpperCase()}/Game.nes`]: "",
    });
    const find = (name: string) => repository.findGameOfFile(path.join(roms, name));
    for (const name of ["", "Game.nes", `${id.toUpperCase()}/Lost.nes`, "../x/Game.nes"]) {
      expect(await find(name), name).toBeUndefined();
    }
    expect((await find(`${id.toUpperCase()}/Game.nes`))?.gameId).toBe(id);

    const library = path.dirname(roms);
    await symlink(library, path.join(folder, "link"));
    expect(await repository.isInsideManagedLibrary(path.join(folder, "link/roms/Game.nes"))).toBe(
      true,
    );
    expect(await repository.isInsideManagedLibrary(`${library}-2/Game.nes`)).toBe(false);
  });
});
