/*
 * Checks how the settings travel through a backup and back, against real files in a test folder.
 * Before each test the settings are filled with one set of values, exported, and then overwritten
 * with a second set, so an assertion can tell by the value whether it came from the backup or was
 * there before the import. The tests import the archive with different requests and read the
 * settings file again. All of them share the folder, the archive path and the services that the
 * setup assigns anew each time.
 */
import { readdir, readFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, readFiles } from "@retrovane/node-kit/testing/test-files";
import type { BackupImportRequest } from "@retrovane/shared/backup";
import {
  type DesktopControllerSettingsSnapshot,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import {
  type DesktopSettingsRecord,
  defaultDesktopAudioVideoSettingsSnapshot as defaults,
} from "@retrovane/shared/settings";
import { beforeEach, expect, it } from "vitest";
import { DesktopAudioVideoSettingsService } from "../../settings/audio-video-settings.ts";
import { useUserDataFolder } from "../testing/test-library.ts";
import { startTestBackups, type TestBackups } from "./testing/test-backups.ts";

/**
 * The settings aren't among these categories, yet the archive holds them: the imports below expect
 * `importedSettings` to be true.
 */
const settingsOnly = {
  categories: { roms: false, saveStates: false, screenshots: false },
  romScope: { kind: "allSystems" },
} as const;

/**
 * Both sets have a controller with the id "shared", told apart by its label alone, and one whose
 * id is unique to the set. That makes a clash of ids visible in a merge: two sets of two
 * controllers give three, not four.
 */
const createControllerSettings = (label: string): DesktopControllerSettingsSnapshot =>
  migrateDesktopControllerSettingsSnapshot({
    knownControllers: [
      { id: "shared", label, transport: "usb" },
      { id: `only ${label}`, label, transport: "usb" },
    ],
    macros: [],
    playerAssignments: [{ playerIndex: 0, primaryControllerId: `only ${label}` }],
    profiles: [],
    shortcuts: [],
    systemDefaults: [],
  });

let folder: string;
let archivePath: string;
let backups: TestBackups;

// The order matters: the user data folder is set before the services start, and the export runs
// between the two changes. If it ran after the second, backup and current settings would be equal
// and the tests would prove nothing.
beforeEach(async () => {
  folder = await createTestFolder();
  archivePath = path.join(folder, "settings.rvbackup");
  useUserDataFolder(path.join(folder, "profile"));
  backups = startTestBackups();
  await change({
    audioVideoSettings: {
      ...defaults,
      audio: { ...defaults.audio, emulatorVolume: 30, outputDeviceId: "old speakers" },
      video: { ...defaults.video, scaling: "integer" },
    },
    controllerSettings: createControllerSettings("backup"),
    watchFolderPaths: [path.join(folder, "old games")],
  });
  await backups.exportService.exportBackupToFile(settingsOnly, archivePath);
  await change({
    audioVideoSettings: defaults,
    controllerSettings: createControllerSettings("own"),
    watchFolderPaths: [path.join(folder, "games")],
  });
});

/**
 * Replaces whole top-level members of the record, so nested values such as `audio` must be spread
 * by the caller.
 */
const change = (changes: Partial<DesktopSettingsRecord>) =>
  backups.library.settingsFile.update((record) => ({ ...record, ...changes }));

async function importSettings(request: Partial<BackupImportRequest> = {}) {
  const result = await backups.importService.importBackup({
    backupFilePath: archivePath,
    ...request,
  });
  // A request without a `settingsMode` counts as an import too, since undefined isn't "skip".
  expect(result.importedSettings).toBe(request.settingsMode !== "skip");
  return backups.library.settingsFile.read();
}

it("lasts when a setting is changed afterwards, and keeps a copy of what was there", async () => {
  // Read as text before the import rewrites the file, to compare the copy character for character.
  const before = await readFile(backups.library.settingsFile.filePath, "utf8");
  await importSettings();
  const service = new DesktopAudioVideoSettingsService(backups.library.settingsFile);
  const { audio } = await service.getSettings();
  // The volume of 30 comes over from the backup, but the output device "old speakers" doesn't.
  expect(audio).toMatchObject({ emulatorVolume: 30, outputDeviceId: "systemDefault" });
  // Saving the audio must keep the imported video settings, so the scaling is still "integer"
  // afterwards.
  await service.saveAudioSettings({ ...audio, emulatorVolume: 55 });
  expect(await service.getSettings()).toMatchObject({
    audio: { emulatorVolume: 55 },
    video: { scaling: "integer" },
  });
  const copies = await readFiles(path.join(folder, "profile", "backups"));
  // Exactly one copy is expected, though the settings were saved once more after the import.
  expect(Object.values(copies)).toEqual([before]);
  expect(Object.keys(copies)[0]).toMatch(
    /^retrovane-desktop-settings-before-import-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.json$/,
  );
});

it("merges controllers, of which the own ones stay, or replaces them", async () => {
  const list = ({ controllerSettings }: DesktopSettingsRecord) => ({
    first: controllerSettings?.playerAssignments[0]?.primaryControllerId,
    labels: controllerSettings?.knownControllers.map(({ label }) => label),
  });
  // The own controllers come first and win the clash over "shared"; only the backup's unique one
  // is added. The first player keeps the own controller as well.
  expect(list(await importSettings())).toEqual({
    first: "only own",
    labels: ["own", "own", "backup"],
  });
  expect(list(await importSettings({ settingsMode: "replace" }))).toEqual({
    first: "only backup",
    labels: ["backup", "backup"],
  });
});

// "games" is the folder set after the export, "old games" the one in the backup. Neither replacing
// nor `restorePathMetadata` is enough alone; the backup's folder is taken only when both are
// given.
it.each([
  [{ settingsMode: "merge", restorePathMetadata: true }, "games"],
  [{ settingsMode: "replace" }, "games"],
  [{ settingsMode: "replace", restorePathMetadata: true }, "old games"],
] as const)("takes over the watch folders only when asked to: %j", async (request, name) => {
  const { watchFolderPaths } = await importSettings(request);
  expect(watchFolderPaths).toEqual([path.join(folder, name)]);
});

// No copy of the settings is made either, so the folder for copies doesn't come into being.
it("changes nothing when it is skipped", async () => {
  const before = await backups.library.settingsFile.read();
  expect(await importSettings({ settingsMode: "skip" })).toEqual(before);
  expect(await readdir(path.join(folder, "profile"))).not.toContain("backups");
});
