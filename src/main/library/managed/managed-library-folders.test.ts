/*
 * Runs the services that tidy up and delete managed files against real folders on disk. Before
 * each test the mocked user-data path moves to a fresh folder, which the shared resolver picks up
 * on its next call. The tests write empty files, run a service and compare the names that remain
 * with those expected, so that both a missed leftover and a file removed by mistake show.
 */
import { mkdir, mkdtemp, readdir, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import { createTestFolder, readFiles, writeFiles } from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it, vi } from "vitest";
import { DesktopLibraryGameAssetDeletionService } from "../cleanup/game-asset-deletion-service.ts";
import { DesktopManagedLibraryDirectoryService } from "./managed-library-directory-service.ts";
import { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";

/**
 * Hoisted because the mock's factory is moved above the imports; the path is read at each call, so
 * a later change counts.
 */
const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));

const pathResolver = new DesktopManagedLibraryPathResolver();
const id = "a".repeat(40);

beforeEach(async () => {
  userData.path = await createTestFolder();
});

const writeNames = (names: string[]) =>
  writeFiles(userData.path, Object.fromEntries(names.map((name) => [name, ""])));

it("makes the folders and removes what an interrupted run left behind", async () => {
  const uuid = "0b0f4c3a-1111-4222-8333-444455556666";
  // Some of these look temporary and still have to stay, such as the one this running process has
  // just made.
  const kept = [
    `managed-library/roms/${id}/Game.nes`,
    `managed-library/roms/${id}/Game.nes.tmp-abc`,
    createTemporaryPath(`managed-library/roms/${id}/Now.nes`),
    `managed-library/save-states/${id}/mgba/.slot-1.ss.1.${Date.now()}.${uuid}.tmp`,
    "managed-library/metadata/library-game-metadata.json",
    // The process that began it hasn't ended.
    `managed-library/core-data/saves/mgba/${id}/.Game.srm.${process.ppid}.1700000000000.${uuid}.tmp`,
  ];
  const stale = [
    `managed-library/roms/${id}/deep/Game.nes.tmp-999999999-1700000000000`,
    // A new process may have got the old one's id.
    `managed-library/roms/import.tmp-${process.pid}-1700000000000/Game.nes`,
    `managed-library/metadata/disc-sets/.a.m3u.999999999.1700000000000.${uuid}.tmp`,
    `managed-library/preferences/.a.json.999999999.1700000000000.${uuid}.tmp`,
    `managed-library/clips/.recording-cache/${id}/recording.mp4.tmp-999999999-1700000000000`,
    `managed-library/save-states/${id}/mgba/.autosave.ss.999999999.1700000000000.${uuid}.tmp`,
    `managed-library/screenshots/${id}/.a.png.999999999.1700000000000.${uuid}.tmp`,
    `.settings.json.999999999.1700000000000.${uuid}.tmp`,
    `managed-library/artwork/.a.png.999999999.1700000000000.${uuid}.tmp`,
    `managed-library/core-data/saves/mgba/${id}/.Game.srm.999999999.1700000000000.${uuid}.tmp`,
    `managed-library/save-state-library/${id}/a/.metadata.json.999999999.1700000000000.${uuid}.tmp`,
  ];
  await writeNames([...kept, ...stale]);
  // The stale folder here holds just an empty folder, so it is found only because the service also
  // lists empty folders.
  const stateFolder = path.join(userData.path, "managed-library", "save-state-library", id);
  await mkdir(path.join(stateFolder, "b.tmp-999999999-1700000000000", "c"), { recursive: true });
  // Lies in the system's temporary folder, outside the library, so listing the library's folders
  // can't find it.
  const abandonedCache = await mkdtemp(path.join(tmpdir(), "retrovane-7z-cache-"));
  await writeFiles(abandonedCache, { "unpacked.tmp-999999999-1/Game.nes": "" });

  await new DesktopManagedLibraryDirectoryService(pathResolver).ensureReady();

  expect(Object.keys(await readFiles(userData.path))).toEqual(kept.sort());
  // Empty folders don't show among the files read above, so this one is checked by itself.
  expect(await readdir(stateFolder)).toEqual(["a"]);
  expect(await readdir(tmpdir())).not.toContain(path.basename(abandonedCache));
  // Fifteen folders are made but thirteen names appear, as saves, netplay saves and system data
  // share core-data.
  expect((await readdir(path.join(userData.path, "managed-library"))).sort()).toEqual([
    ".netplay-relay",
    "artwork",
    "bios",
    "cheats",
    "clips",
    "configs",
    "core-data",
    "metadata",
    "preferences",
    "roms",
    "save-state-library",
    "save-states",
    "screenshots",
  ]);
});

it("removes leftovers also where a folder is a link to another disk", async () => {
  const diskPath = await createTestFolder();
  await writeFiles(diskPath, { [`${id}/clip.mp4`]: "", [`${id}/new.mp4.tmp-999999999-1`]: "" });
  await mkdir(path.join(userData.path, "managed-library"));
  // The link has to exist before the service runs, which then keeps it instead of making a folder.
  // The type matters only on Windows, where a junction needs no special rights.
  await symlink(diskPath, path.join(userData.path, "managed-library", "clips"), "junction");
  await new DesktopManagedLibraryDirectoryService(pathResolver).ensureReady();
  expect(Object.keys(await readFiles(diskPath))).toEqual([`${id}/clip.mp4`]);
});

it("deletes the files of one game, and no others", async () => {
  const folders = ["roms", "cheats", "configs", "preferences", "save-states", "screenshots"];
  const own = [
    ...folders.map((folder) => `${folder}/${id}/a`),
    `artwork/${id}-1.png`,
    `artwork/${id}-2.jpg`,
  ];
  // The first name begins with the same id but goes on with another letter, so matching the bare
  // id as a prefix would delete too much.
  const others = [`artwork/${id}b-1.png`, `clips/${id}/a`, `roms/${"b".repeat(40)}/a`, "roms/a"];
  const inLibrary = (name: string) => `managed-library/${name}`;
  await writeNames([...own, ...others].map(inLibrary));
  const service = new DesktopLibraryGameAssetDeletionService(pathResolver);
  // Joined to a folder's path, the first three would mean that folder itself or its parent; they
  // must delete nothing.
  for (const libraryGameId of [".", "..", "", "missing", id]) {
    await service.deleteGameAssets({ libraryGameId });
  }
  expect(Object.keys(await readFiles(userData.path))).toEqual(others.map(inLibrary).sort());
});
