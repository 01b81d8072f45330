/*
 * Runs the BIOS services together on real files in a test folder, from the import through the
 * choice to the launch. Electron's dialogs are replaced by fixed answers, while copying, recording
 * and placing really happen. Each test gets new services and a new user data folder. The results
 * are read from the snapshots and from the names found in the core's system folder.
 */
import { rename, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import {
  createTestFolder,
  createZip,
  readFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import type { BiosRequirementSnapshot } from "@retrovane/shared/bios";
import { app, dialog } from "electron";
import { beforeEach, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { createDesktopBios } from "./create-bios.ts";

const paths = new DesktopManagedLibraryPathResolver();
const saturn = "saturn-mednafen-bios";
const ps2 = "ps2-pcsx2-bios";
/**
 * 512 KiB is a usual size for both consoles, so these files get no size warning. The repeated text
 * makes their contents, and so their checksums, differ.
 */
const large = (text: string) => Buffer.alloc(512 * 1024, text);

let bios: ReturnType<typeof createDesktopBios>;
let folder: string;
let systemDirectoryPath: string;

beforeEach(async () => {
  folder = await createTestFolder();
  // Set before the services are made, so that no test finds what an earlier one imported.
  app.setPath("userData", path.join(folder, "user-data"));
  systemDirectoryPath = path.join(folder, "system");
  bios = createDesktopBios(paths);
});

async function importFile(
  requirementId: string,
  filePath: string,
): Promise<BiosRequirementSnapshot> {
  // Spying again on the same method replaces the earlier answer, so each call picks its own file.
  vi.spyOn(dialog, "showOpenDialog").mockResolvedValue({ canceled: false, filePaths: [filePath] });
  const { systems } = await bios.desktopBiosManagerService.importBiosFile(requirementId, null);
  const system = systems.find(({ requirement }) => requirement.id === requirementId);
  if (!system) throw new Error("The requirement is gone.");
  return system;
}

const launch = (platformId: "ps2" | "saturn", coreId: "pcsx2" | "mednafen-saturn") =>
  bios.desktopBiosLaunchPreflightService.prepareBiosForLaunch({
    coreId,
    platformId,
    systemDirectoryPath,
  });
/**
 * Names in subfolders come with their path, as in "pcsx2/bios/scph39001.bin". Sorting makes the
 * comparison independent of the order on disk.
 */
const readSystemFolder = async () => Object.keys(await readFiles(systemDirectoryPath)).sort();

it("says which file a console lacks, and has the chosen one in its place at the launch", async () => {
  // Nothing has been imported yet, and the requirement must be met, so the launch is refused.
  await expect(launch("saturn", "mednafen-saturn")).rejects.toThrow(
    "Sega Saturn needs a BIOS before games can launch. Open Settings > BIOS to import one.",
  );
  // The file in the system folder is not from the library and must outlast both launches, although
  // it has a BIOS extension.
  await writeFiles(folder, {
    "mpr-17933.bin": large("us"),
    "sega_101.bin": large("japan"),
    "system/other.bin": "the core's own",
  });
  const first = await importFile(saturn, path.join(folder, "mpr-17933.bin"));
  expect(first).toMatchObject({ activeRecord: { region: "US" }, status: "ready" });
  const { records } = await importFile(saturn, path.join(folder, "sega_101.bin"));
  // The second import became the active one by itself, so the Japanese file is the one that lands
  // in the system folder.
  await launch("saturn", "mednafen-saturn");
  expect(await readSystemFolder()).toEqual(["other.bin", "sega_101.bin"]);

  const american = records.find(({ region }) => region === "US");
  await bios.desktopBiosManagerService.setActiveBiosFile(american?.id ?? "");
  await launch("saturn", "mednafen-saturn");
  // The Japanese file went because it belongs to another record of the requirement; the core's own
  // file belongs to none.
  expect(await readSystemFolder()).toEqual(["mpr-17933.bin", "other.bin"]);
});

it("uses no other file when the chosen one is gone, until it is back", async () => {
  await writeFiles(folder, { "scph10000.bin": large("old"), "scph39001.bin": large("new") });
  await importFile(ps2, path.join(folder, "scph10000.bin"));
  const { activeRecord } = await importFile(ps2, path.join(folder, "scph39001.bin"));
  const storagePath = activeRecord?.storagePath ?? "";
  // Now the stored copy can't be reached, and its record is listed as invalid. The older file is
  // still there and usable, yet the launch must fail, since it was not chosen.
  await rename(storagePath, `${storagePath}.away`);
  await expect(launch("ps2", "pcsx2")).rejects.toThrow("PlayStation 2 needs a BIOS");
  await rename(`${storagePath}.away`, storagePath);
  await launch("ps2", "pcsx2");
  // The older file's name would show up here if the refused launch had put it in place.
  expect(await readSystemFolder()).toEqual(["pcsx2/bios/scph39001.bin"]);
});

it("finds the best file in an archive, and leaves out what is larger than it says", async () => {
  const archive = path.join(folder, "bios.zip");
  // The text file has the wrong extension and a.bin is far too small to be more than a warning,
  // which leaves the two large entries to compete.
  await createZip(archive, {
    "a.bin": "small",
    "dump/SCPH-39001.bin": large("best"),
    "readme.txt": "text",
    "scph10000.bin": large("second"),
  });
  expect(await importFile(ps2, archive)).toMatchObject({
    activeRecord: { fileName: "SCPH-39001.bin", region: "US", validationStatus: "plausible" },
  });
  // The large entry has an accepted extension, so its 65 MiB are what rules it out; the text file
  // beside it can't serve either.
  await createZip(archive, { "huge.bin": Buffer.alloc(65 * 1024 * 1024), "readme.txt": "text" });
  await expect(importFile(ps2, archive)).rejects.toThrow(
    "The selected archive does not contain a supported PlayStation 2 BIOS file. Expected one of: bin, rom.",
  );
});

it("asks for the region that a name doesn't tell", async () => {
  await writeFiles(folder, { "firmware.bin": large("any") });
  // Electron reports the pressed button by its index from zero, so 2 is the third button, which
  // stands for Japan here.
  const ask = vi
    .spyOn(dialog, "showMessageBox")
    .mockResolvedValue({ checkboxChecked: false, response: 2 });
  const { activeRecord } = await importFile(saturn, path.join(folder, "firmware.bin"));
  expect(ask).toHaveBeenCalledOnce();
  // The answer settles the region but not the doubt about the name: "firmware.bin" still doesn't
  // match the usual pattern.
  expect(activeRecord).toMatchObject({ region: "Japan", validationStatus: "warning" });
});

it("keeps every record when the library file is cut, and drops a removed one with its copy", async () => {
  await writeFiles(folder, { "scph10000.bin": large("ps2"), "sega_101.bin": large("saturn") });
  const { activeRecord } = await importFile(ps2, path.join(folder, "scph10000.bin"));
  await importFile(saturn, path.join(folder, "sega_101.bin"));
  // A further change after both imports, so the state saved just before this one already holds
  // both records.
  await bios.desktopBiosManagerService.setActiveBiosFile(activeRecord?.id ?? "");
  // This is not valid JSON, so reading it can't yield any records.
  await writeFile(paths.getPaths().biosLibraryFilePath, '{"records": [{');
  // New services have nothing in memory from before, so the records must come from the disk.
  bios = createDesktopBios(paths);
  // Importing the same file again adds a second record, which is why two are expected for this
  // console.
  const { records } = await importFile(ps2, path.join(folder, "scph10000.bin"));
  expect(records).toHaveLength(2);
  const { systems } = await bios.desktopBiosManagerService.getSnapshot();
  expect(systems.map((system) => system.records.length)).toEqual([2, 1]);

  for (const { id } of records) await bios.desktopBiosManagerService.removeBiosFile(id);
  await rm(paths.getPaths().biosLibraryFilePath);
  const left = Object.keys(await readFiles(paths.getPaths().biosDirectoryPath));
  // Both copies for the PlayStation 2 are deleted along with their records, and the other
  // console's copy is untouched.
  expect(left.filter((name) => name.endsWith(".bin"))).toEqual([
    expect.stringMatching(/^saturn.*sega_101\.bin$/),
  ]);
});
