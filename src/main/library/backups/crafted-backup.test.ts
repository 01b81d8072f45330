/*
 * Imports backups whose manifests are made by hand, with ids and paths that an export wouldn't be
 * expected to write, and checks where the files end up. A library with one game of its own exists
 * before each test. The shared helper builds the archive, previews and imports it, makes sure that
 * nothing already there was changed, and returns the new files for the tests to compare.
 */
import { createHash } from "node:crypto";
import path from "node:path";
import {
  createTestFolder,
  createZip,
  readFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it } from "vitest";
import { useUserDataFolder } from "../testing/test-library.ts";
import { type BackupFileRecord, desktopBackupFormatId } from "./backup-manifest.ts";
import { startTestBackups, type TestBackups } from "./testing/test-backups.ts";

/**
 * Forty hexadecimal digits, the same form that the test below expects of a newly given id.
 */
const ownId = "a".repeat(40);
/**
 * The default content, by which the helper recognizes imported files.
 */
const crafted = "crafted";

let folder: string;
let backups: TestBackups;

beforeEach(async () => {
  folder = await createTestFolder();
  useUserDataFolder(folder);
  await writeFiles(path.join(folder, "managed-library"), {
    [`roms/${ownId}/Own.gb`]: "own game",
    [`save-states/${ownId}/mgba/slot-1.ss`]: "own state",
  });
  backups = startTestBackups();
});

/**
 * Hash and size are left out because the helper works them out from the content.
 */
interface CraftedFile extends Omit<BackupFileRecord, "sha256" | "sizeBytes"> {
  content?: string;
}

/** Gives the new files. */
async function importCrafted(id: string, files: readonly CraftedFile[]): Promise<string[]> {
  // Apart from the odd `createdAt`, the manifest is well formed, and hashes and sizes fit the
  // content. So it is the ids and paths under test that decide the outcome. `content.length`
  // equals the size in bytes only while the content is ASCII.
  const manifest = {
    appVersion: "1",
    createdAt: "../../..",
    files: files.map(({ content = crafted, ...record }) => ({
      ...record,
      sha256: createHash("sha256").update(content).digest("hex"),
      sizeBytes: content.length,
    })),
    format: desktopBackupFormatId,
    formatVersion: 3,
    games: [{ contentHashSha1: null, fileName: "Own.gb", id, platformId: "gb", title: "Crafted" }],
    romScope: { kind: "allSystems" },
    selectedCategories: { roms: true, saveStates: true, screenshots: true, settings: false },
    systems: [],
  };
  const backupFilePath = await createZip(path.join(folder, "Crafted.rvbackup"), {
    ...Object.fromEntries(files.map((file) => [file.path, file.content ?? crafted])),
    "retrovane-backup.json": JSON.stringify(manifest),
  });
  // Taken after the archive is written, so that the archive itself doesn't count as new.
  const before = await readFiles(folder);
  await backups.importService.previewBackup({ backupFilePath });
  await backups.importService.importBackup({
    activeSaveSlotConflictMode: "overwrite",
    backupFilePath,
  });
  const after = await readFiles(folder);
  // Existing files must keep their content even though the import may overwrite save slots;
  // additional files are allowed here.
  expect(after).toMatchObject(before);
  // Compares the content too, which leaves out files that the import writes on its own account,
  // and metadata with other content.
  return Object.keys(after).filter((name) => !(name in before) && after[name] === crafted);
}

// The last id differs from the own game's only in case, so on a file system that ignores case both
// would share a folder.
it.each([".", "a/b", "", "__proto__", ownId.toUpperCase()])(
  "gives a game with the id %j folders of its own",
  async (gameId) => {
    const names = await importCrafted(gameId, [
      { gameId, path: `roms/${gameId}/Own.gb`, role: "rom" },
      { gameId, path: `screenshots/${gameId}/a.png`, role: "screenshot" },
      { gameId, path: `game-saves/${gameId}/mgba/battery.srm`, role: "gameSave" },
      {
        coreId: "mgba",
        gameId,
        path: `save-states/${gameId}/mgba/slot-1.ss`,
        role: "saveState",
        saveStateFileKind: "state",
        slotId: "slot-1",
      },
    ]);
    // The dot stands for either path separator. Without a match the id is empty, and the
    // comparison of the names below fails.
    const newId = /roms.([0-9a-f]{40})/.exec(names.join())?.[1] ?? "";
    expect(newId).not.toBe(ownId);
    const files = [
      `core-data/saves/mgba/${newId}/battery.srm`,
      `roms/${newId}/Own.gb`,
      `save-states/${newId}/mgba/slot-1.ss`,
      `screenshots/${newId}/a.png`,
    ];
    expect(names).toEqual(files.map((name) => path.join("managed-library", name)));
  },
);

// For states, the core and slot come from the record, not from the archive path: the file at
// "safe" lands in `mgba/slot-1.ss`. For the game save, the core's place in the path is taken by
// ".".
it("passes over states and saves whose core or slot leads elsewhere", async () => {
  const gameId = "b".repeat(40);
  const state = { gameId, role: "saveState", saveStateFileKind: "state" } as const;
  const unsafeIds = ["..", ".", "", `../../${ownId}/mgba`, "a/b", "a\\b"];
  // Six ids, each once as core and once as slot, give twelve records; the index keeps their
  // archive paths apart.
  const records = unsafeIds.flatMap((unsafeId, index): CraftedFile[] => [
    { ...state, coreId: unsafeId, path: `${index}/core`, slotId: "slot-1" },
    { ...state, coreId: "mgba", path: `${index}/slot`, slotId: unsafeId },
  ]);
  const names = await importCrafted(gameId, [
    ...records,
    { gameId, path: `game-saves/${gameId}/./battery.srm`, role: "gameSave" },
    { ...state, coreId: "mgba", path: "safe", slotId: "slot-1" },
  ]);
  // The game's id has the expected form and is free, so it is kept as the folder name.
  expect(names).toEqual([path.join(`managed-library/save-states/${gameId}/mgba/slot-1.ss`)]);
});

it("takes over what an older backup knows about a game, though it lacks members", async () => {
  const gameId = "b".repeat(40);
  await importCrafted(gameId, [
    {
      content: JSON.stringify({ coverAssetUrl: 7, genreTags: ["action"], title: "My Sea" }),
      gameId,
      path: `metadata/library-games/${gameId}.json`,
      role: "metadata",
    },
  ]);
  // The metadata isn't "crafted" text, so the helper's result says nothing about it and the
  // library's own record is read instead.
  const { libraryGameMetadataById } = await backups.library.metadataFile.read();
  // The cover 7 isn't a string and becomes null, missing members get empty values, and the valid
  // title and tags stay.
  expect(libraryGameMetadataById[gameId]).toEqual({
    coverAssetUrl: null,
    description: "",
    genreTags: ["action"],
    libraryGameId: gameId,
    remoteMetadata: null,
    remoteMetadataCache: null,
    title: "My Sea",
  });
});
