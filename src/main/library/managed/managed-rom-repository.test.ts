import { createHash } from "node:crypto";
import {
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
import { beforeEach, describe, expect, it, vi } from "vitest";
import {
  createSevenZip,
  createTestFolder,
  createZip,
  readFiles,
  type TestFiles,
  writeFiles,
} from "../testing/test-files.ts";
import { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import {
  DesktopManagedRomRepository,
  type ManagedRomImportRequest,
  type ManagedRomImportResult,
} from "./managed-rom-repository.ts";

const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));
vi.mock("node:fs/promises", async (importOriginal) => {
  const files = await importOriginal<typeof import("node:fs/promises")>();
  return { ...files, statfs: vi.fn(files.statfs) };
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

async function keep(
  filePath: string,
  request: Partial<ManagedRomImportRequest> = {},
): Promise<ManagedRomImportResult> {
  const absolutePath = path.join(folder, filePath);
  const rom = await repository.ensureManagedRom({
    source: { kind: "file", filePath: absolutePath },
    fileName: path.basename(filePath),
    fallbackSourceKey: absolutePath,
    systemId: "ps1",
    deletedLibraryGameIds: new Set(),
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
    fallbackSourceKey: `${archivePath}#${entryPath}`,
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

describe("a game's id", () => {
  it("is the hash of its content, wherever the game lies", async () => {
    await writeFiles(folder, { "a/Game.nes": "rom", "b/Other name.nes": "rom" });
    const zip = await createZip(path.join(folder, "Game.zip"), { "Game.nes": "rom" });
    const ids = [
      (await keep("a/Game.nes")).gameId,
      (await keep("b/Other name.nes")).gameId,
      (await keepArchived(zip, "Game.nes")).gameId,
    ];
    expect(ids).toEqual(Array(3).fill(sha1("rom")));
    expect(await readFiles(roms)).toEqual({
      [`${sha1("rom")}/Game.nes`]: "rom",
      [`${sha1("rom")}/Other name.nes`]: "rom",
    });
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

  it("is made of the place for 7z entries, until another game lies there", async () => {
    const archivePath = path.join(folder, "Game.7z");
    await createSevenZip(archivePath, { "Game.nes": "first" });
    const first = await keepArchived(archivePath, "Game.nes");
    expect(first.gameId).toBe(sha1(`${archivePath}#Game.nes`));
    expect(await keepArchived(archivePath, "Game.nes")).toEqual(first);

    await rm(archivePath);
    await createSevenZip(archivePath, { "Game.nes": "other" });
    const second = await keepArchived(archivePath, "Game.nes");
    expect(second.gameId).not.toBe(first.gameId);
    expect(await keepArchived(archivePath, "Game.nes")).toEqual(second);
    expect(Object.values(await readFiles(roms)).sort()).toEqual(["first", "other"]);
  });

  it("is made of the place for large files, until another game lies there", async () => {
    const filePath = path.join(folder, "Game.iso");
    const largeFile = async (content: string) => {
      await writeFile(filePath, content);
      await truncate(filePath, 256 * 1024 * 1024 + 1);
    };
    await largeFile("first");
    const first = await keep("Game.iso");
    expect(first.gameId).toBe(sha1(filePath));
    await utimes(filePath, 1, 1);
    expect((await keep("Game.iso")).gameId).toBe(first.gameId);

    // The first one's id stays its own, also when the user has deleted that game.
    await rm(path.join(roms, first.gameId), { recursive: true });
    await largeFile("other");
    const deleted = { deletedLibraryGameIds: new Set([first.gameId]) };
    const second = await keep("Game.iso", deleted);
    expect(second.gameId).not.toBe(first.gameId);
    expect(await keep("Game.iso", deleted)).toEqual(second);
    await largeFile("first");
    await expect(keep("Game.iso", deleted)).rejects.toThrow("deleted");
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
      expect(a.gameId).toBe(sha1(gdi));
      expect(b.gameId).not.toBe(a.gameId);
      expect((await keepDisc("copy of b", "track of b")).gameId).toBe(b.gameId);
      expect((await keepDisc("copy of a", "track of a")).gameId).toBe(a.gameId);
      const keys = [a, b].map((rom) =>
        repository.resolveContentKeyForFilePath(rom.managedFilePath),
      );
      expect(new Set(await Promise.all(keys)).size).toBe(2);

      // b keeps its id when a is no longer there to compare with.
      await rm(path.join(roms, a.gameId), { recursive: true });
      expect((await keepDisc("b", "track of b")).gameId).toBe(b.gameId);
      expect(await readFiles(path.join(roms, b.gameId))).toEqual({
        "disc.gdi": gdi,
        "track01.bin": "track of b",
      });
    },
  );

  it("tells a disc from its patched versions, which differ in a few bytes", async () => {
    const versions = ["", "patch", "PATCH"].map((patch) => {
      const track = Buffer.alloc(1024 * 1024, "track");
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

  it("stays that of a copy that was made under the key of the place", async () => {
    await writeFiles(folder, { "Game.nes": "rom" });
    const placeId = sha1(path.join(folder, "Game.nes"));
    await writeFiles(roms, { [`${placeId}/Game.nes`]: "rom" });
    expect((await keep("Game.nes")).gameId).toBe(placeId);
    await writeFile(path.join(folder, "Game.nes"), "new");
    expect((await keep("Game.nes")).gameId).toBe(sha1("new"));
  });
});

describe("a copy", () => {
  it("comes with its tracks, and gets back what it lost or what an interrupted copy cut short", async () => {
    await writeFiles(folder, { "Game.cue": cue, "Game.bin": "the whole track" });
    const { gameId, filePaths } = await keep("Game.cue");
    expect(filePaths.sort()).toEqual(
      [folder, path.join(roms, gameId)].flatMap((place) => [
        path.join(place, "Game.bin"),
        path.join(place, "Game.cue"),
      ]),
    );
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
    expect((await repository.listManagedRoms()).map((rom) => rom.managedFilePath).sort()).toEqual(
      [...new Set(kept.map((rom) => rom.managedFilePath))].sort(),
    );
    expect(Object.keys(await readFiles(roms))).toHaveLength(4);
  });

  it("isn't made of a deleted game", async () => {
    await writeFiles(folder, { "Game.nes": "rom" });
    const deleted = { deletedLibraryGameIds: new Set([sha1("rom")]) };
    await expect(keep("Game.nes", deleted)).rejects.toThrow("deleted");
    expect(await readdir(roms)).toEqual([]);
    expect((await keep("Game.nes")).gameId).toBe(sha1("rom"));
  });

  it("keeps the console that only the source's folder told", async () => {
    await writeFiles(folder, { "PSP/Game.cso": "a", "PS2/Game.chd": "b", "x/Game.chd": "c" });
    await keep("PSP/Game.cso", { systemId: "psp" });
    await keep("PS2/Game.chd", { systemId: "ps2" });
    await keep("x/Game.chd", { systemId: "ps1" });
    const listed = await repository.listManagedRoms();
    expect(Object.fromEntries(listed.map((rom) => [rom.gameId, rom.keptSystemId]))).toEqual({
      [sha1("a")]: "psp",
      [sha1("b")]: "ps2",
      [sha1("c")]: undefined,
    });
    await rename(path.join(folder, "PS2/Game.chd"), path.join(folder, "Game.chd"));
    expect((await keep("Game.chd")).keptSystemId).toBe("ps2");
  });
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
    const listed = await repository.listManagedRoms();
    expect(listed.map((rom) => path.relative(path.join(roms, id), rom.managedFilePath))).toEqual(
      games,
    );
    for (const rom of listed) {
      expect(await repository.resolveExistingManagedRom(rom.managedFilePath)).toEqual(rom);
      expect(await repository.isManagedDiscCompanionFilePath(rom.managedFilePath)).toBe(false);
    }
    for (const name of names.filter((each) => each.endsWith(".bin") && !games.includes(each))) {
      const filePath = path.join(roms, id, name);
      expect(await repository.isManagedDiscCompanionFilePath(filePath), name).toBe(true);
    }
  });

  it("knows which paths lie in a game's folder", async () => {
    const short = "a".repeat(39);
    await writeFiles(roms, {
      "Game.nes": "",
      [`${short}/Game.nes`]: "",
      [`${id.toUpperCase()}/Game.nes`]: "",
    });
    const resolve = (name: string) => repository.resolveExistingManagedRom(path.join(roms, name));
    for (const name of [
      "",
      "Game.nes",
      `${short}/Game.nes`,
      `${id.toUpperCase()}/Lost.nes`,
      "../x/Game.nes",
    ]) {
      expect(await resolve(name), name).toBeUndefined();
    }
    expect((await resolve(`${id.toUpperCase()}/Game.nes`))?.gameId).toBe(id);

    const library = path.dirname(roms);
    await symlink(library, path.join(folder, "link"));
    expect(await repository.isInsideManagedLibrary(path.join(folder, "link/roms/Game.nes"))).toBe(
      true,
    );
    expect(await repository.isInsideManagedLibrary(`${library}-2/Game.nes`)).toBe(false);
  });
});
