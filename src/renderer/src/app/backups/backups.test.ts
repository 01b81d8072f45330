/*
 * Drives the Backups class through its public handlers, with desktop requests, questions and
 * dialogs replaced by mocks, and checks the store, the requests sent and the errors shown. Each
 * test gets a new instance that has been opened and has loaded its summary, so both systems start
 * out selected. The last test covers the pure helpers for presets, sizes and progress.
 */
import type { BackupPreview, CloudBackupSnapshot } from "@retrovane/shared/backup";
import { idleDesktopBackupProgressSnapshot } from "@retrovane/shared/backup";
import { beforeEach, expect, test, vi } from "vitest";
import { formatByteCount } from "../format-byte-count.ts";
import { backupPresetCategories, resolveBackupPresetMode } from "./backup-presets.ts";
import { createBackupProgressLabel, getBackupProgressPercent } from "./backup-texts.ts";
import { Backups } from "./backups.ts";

/**
 * 1.5 GB in bytes, which the export message below must show as "1.5 GB".
 */
const summary = {
  gameCount: 12,
  systems: [{ platformId: "nes" }, { platformId: "snes" }],
  totalSizeBytes: 1.5 * 1024 ** 3,
};
/**
 * Only the fields that the class and these tests read, hence the cast. Included settings make a
 * preview start in "merge" mode.
 */
const preview = {
  backupFilePath: "/backups/mine.rvbackup",
  gameCount: 12,
  settings: { included: true },
} as BackupPreview;

/**
 * A connected Dropbox with the named backups in the given order. The first one matters, since it
 * is what gets selected when no valid selection exists.
 */
const cloud = (...names: string[]) =>
  ({
    providers: [
      {
        connected: true,
        providerId: "dropbox",
        remoteBackups: names.map((name) => ({ name, remotePath: `/${name}` })),
      },
    ],
  }) as CloudBackupSnapshot;
const noCloud = {
  providers: [{ connected: false, providerId: "dropbox", remoteBackups: [] }],
} as unknown as CloudBackupSnapshot;

/**
 * Agrees unless a test says otherwise for one call, so only refusals need to be set up.
 */
const confirm = vi.fn(() => true);
const showError = vi.fn();
/**
 * Stands in for the desktop services and the page's callbacks. Mocks without an implementation
 * here get their answer in beforeEach or in the test that needs them.
 */
const requests = {
  connectDesktopCloudBackup: vi.fn(async () => cloud("new", "old")),
  deleteDesktopCloudBackup: vi.fn(),
  disconnectDesktopCloudBackup: vi.fn(async () => noCloud),
  exportDesktopBackup: vi.fn(),
  getDesktopBackupExportSummary: vi.fn(),
  getDesktopCloudBackupSnapshot: vi.fn(async () => noCloud),
  getDesktopBackupProgressSnapshot: vi.fn(async () => idleDesktopBackupProgressSnapshot),
  importDesktopBackup: vi.fn(),
  onDesktopBackupProgressChanged: vi.fn(() => () => {}),
  onLibraryChanged: vi.fn(async () => {}),
  previewDesktopBackup: vi.fn(),
  refreshSettings: vi.fn(async () => {}),
  revealDesktopBackup: vi.fn(),
};
let backups: Backups;

beforeEach(async () => {
  // Forgets the calls of the test before, since the mocks are shared by the whole file and several
  // tests count calls.
  vi.clearAllMocks();
  requests.getDesktopBackupExportSummary.mockResolvedValue(summary);
  requests.previewDesktopBackup.mockResolvedValue(preview);
  // Mimics the dialog: a failed action is described, recorded and turned into false, so the
  // promise doesn't reject and the code after it goes on.
  const attempt = (action: () => Promise<unknown>, describe: (error: unknown) => string) =>
    action().then(
      () => true,
      (error) => {
        showError(describe(error));
        return false;
      },
    );
  backups = new Backups({
    ...requests,
    confirm,
    dialog: {
      // The two methods differ only in how the failure text is given: load takes a fixed text,
      // save a function of the error.
      load: (action, failure) => attempt(action, () => failure),
      save: attempt,
      // Does nothing, so the recorded errors come only from failed actions and not from direct
      // calls to the dialog.
      showError: () => {},
    },
  });
  backups.open();
  // Opening doesn't return a promise, so this waits until the summary is in the store. The
  // selected systems are set in the same update and are therefore ready too.
  await vi.waitFor(() => expect(backups.store.getState().summary).toBe(summary));
});

test("a finished export stays one when the page can't be read anew", async () => {
  const filePath = "/backups/mine.rvbackup";
  const leftOutNotice = "Left out, since they can't be read: Sea.";
  requests.exportDesktopBackup.mockResolvedValueOnce({ filePath, leftOutNotice, summary });
  // Set after opening has used the normal answer, so it hits the refresh that follows the export.
  requests.getDesktopBackupExportSummary.mockRejectedValueOnce(new Error("busy"));
  backups.choose({ romScopeMode: "selectedSystems" });
  // Opening selected "nes" and "snes"; taking out the first leaves the single platform expected in
  // the request.
  backups.selectSystem("nes", false);
  // The second call starts while the first is busy and must return without a request, which is why
  // just one is expected.
  await Promise.all([backups.handleExport(), backups.handleExport()]);
  expect(requests.exportDesktopBackup.mock.calls).toEqual([
    [
      {
        categories: backupPresetCategories.fullSetup,
        destination: { kind: "local" },
        romScope: { kind: "selectedSystems", platformIds: ["snes"] },
      },
    ],
  ]);
  // The failed refresh is reported on its own and must neither clear the message nor the path of
  // the finished export.
  expect(backups.store.getState()).toMatchObject({
    busy: false,
    lastExportFilePath: filePath,
    message: `Backup completed. Exported 12 games (1.5 GB). ${leftOutNotice}`,
  });
  expect(showError.mock.calls).toEqual([["Backup details could not be loaded."]]);
});

test("a cancelled or failed export leaves no file to show", async () => {
  // No path and no cloud backup in the answer is how a cancelled export looks to the class.
  requests.exportDesktopBackup.mockResolvedValueOnce({ filePath: null, summary: null });
  await backups.handleExport();
  expect(backups.store.getState().message).toBe("Backup export canceled.");
  requests.exportDesktopBackup.mockRejectedValueOnce(new Error("ENOSPC"));
  // The raw error text doesn't reach the user; only the failure text given for this action does.
  await backups.handleExport();
  expect(backups.store.getState()).toMatchObject({ busy: false, lastExportFilePath: null });
  expect(showError.mock.calls).toEqual([["Backup export failed."]]);
});

test("imports what was chosen, then reads the settings and the library anew", async () => {
  await backups.handlePreview();
  // Adds "a" and "b", then takes "a" out again, so only "b" may be sent for overwriting.
  backups.handleOverwriteSlotKeyChanged("a", true);
  backups.handleOverwriteSlotKeyChanged("b", true);
  backups.handleOverwriteSlotKeyChanged("a", false);
  requests.importDesktopBackup.mockResolvedValueOnce({
    importedGameCount: 2,
    importedSettings: true,
    setAsideGameSaveCount: 3,
    skippedIdenticalRomCount: 10,
  });
  await backups.handleImport();
  expect(requests.importDesktopBackup.mock.calls).toEqual([
    [
      {
        activeSaveSlotConflictMode: "keepBoth",
        backupFilePath: preview.backupFilePath,
        overwriteActiveSaveSlotKeys: ["b"],
        settingsMode: "merge",
      },
    ],
  ]);
  // The preview outlives the import, so the same backup can be imported again with other choices,
  // as the message suggests.
  expect(backups.store.getState()).toMatchObject({
    message:
      'Imported 2 games; skipped 10 duplicates; restored settings and merged profiles. 3 in-game saves of the backup were set aside. Import it again with "Overwrite" to use them.',
    preview,
  });
  // Settings and library are each read once: the first because the import restored settings, the
  // second because it succeeded.
  expect(requests.refreshSettings).toHaveBeenCalledOnce();
  expect(requests.onLibraryChanged).toHaveBeenCalledOnce();
});

test("replaces settings only when asked to, and reads them anew also after a failure", async () => {
  await backups.handlePreview();
  backups.choose({ settingsMode: "replace" });
  // Refuses the first question only; the second attempt below gets the default consent.
  confirm.mockReturnValueOnce(false);
  await backups.handleImport();
  expect(requests.importDesktopBackup).not.toHaveBeenCalled();

  requests.importDesktopBackup.mockRejectedValueOnce(new Error("The disk is full."));
  await backups.handleImport();
  // The failed import still counts, since some settings may already have been written. The refused
  // attempt adds no call, which keeps this at one.
  expect(requests.refreshSettings).toHaveBeenCalledOnce();
  expect(showError.mock.calls).toEqual([["Backup import failed."]]);
});

test("a new preview, or none, forgets the choices for the one before", async () => {
  await backups.handlePreview();
  backups.handleOverwriteSlotKeyChanged("a", true);
  // A null preview stands for a selection that was cancelled.
  requests.previewDesktopBackup.mockResolvedValueOnce(null);
  await backups.handlePreview();
  expect(backups.store.getState()).toMatchObject({
    message: "Backup selection canceled.",
    overwriteSlotKeys: [],
    preview: null,
  });
});

test("backs up to Dropbox, and follows its list of backups", async () => {
  await backups.handleConnectDropbox();
  // Nothing was selected before, so the first backup in the list is taken.
  expect(backups.store.getState()).toMatchObject({ selectedCloudBackupPath: "/new" });
  backups.choose({ exportDestination: "dropbox" });
  requests.exportDesktopBackup.mockResolvedValueOnce({ cloudBackup: { name: "newest" }, summary });
  // Answers the request for the list that follows an upload, now with the new backup in front.
  requests.getDesktopCloudBackupSnapshot.mockResolvedValueOnce(cloud("newest", "new", "old"));
  await backups.handleExport();
  expect(requests.exportDesktopBackup.mock.calls[0]?.[0]).toMatchObject({
    destination: { kind: "cloud", providerId: "dropbox" },
  });
  // "/new" is still in the list, so the selection stays there and doesn't jump to the backup just
  // uploaded.
  expect(backups.store.getState()).toMatchObject({
    message: "Backup completed. Uploaded newest to Dropbox.",
    selectedCloudBackupPath: "/new",
  });

  backups.handleImportSourceChanged("dropbox");
  await backups.handlePreview();
  expect(requests.previewDesktopBackup.mock.calls).toEqual([
    [{ source: { kind: "cloud", providerId: "dropbox", remotePath: "/new" } }],
  ]);
  // A refused deletion must leave the preview untouched.
  confirm.mockReturnValueOnce(false);
  await backups.handleDeleteCloudBackup("/new");
  expect(backups.store.getState().preview).toBe(preview);
  // The answer lacks "/new", so the selection falls back to the first one left, "/newest".
  requests.deleteDesktopCloudBackup.mockResolvedValueOnce(cloud("newest", "old"));
  await backups.handleDeleteCloudBackup("/new");
  expect(backups.store.getState()).toMatchObject({
    message: "Dropbox backup deleted.",
    preview: null,
    selectedCloudBackupPath: "/newest",
  });

  // Looks into a backup again so that there is a preview for the disconnection to clear.
  await backups.handlePreview();
  await backups.handleDisconnectDropbox();
  expect(backups.store.getState()).toMatchObject({
    exportDestination: "local",
    importSource: "local",
    preview: null,
    selectedCloudBackupPath: null,
  });
});

test("drops the preview of a backup that isn't asked for any more", async () => {
  await backups.handleConnectDropbox();
  // Not awaited: the source has to change while the preview of the local file is still on its way.
  const looked = backups.handlePreview();
  backups.handleImportSourceChanged("dropbox");
  await looked;
  // The late answer is dropped without a message, yet the run still ends and clears the busy flag.
  expect(backups.store.getState()).toMatchObject({ busy: false, message: null, preview: null });
});

test("says why Dropbox can't be connected where the system keeps no secrets", async () => {
  // This text contains the phrase that createSettingsErrorMessage looks for, so the specific
  // explanation replaces the general failure.
  requests.connectDesktopCloudBackup.mockRejectedValueOnce(
    new Error("Secure Dropbox token storage is not available."),
  );
  await backups.handleConnectDropbox();
  // The waiting for consent must end with the failure too, or the page would go on asking for it.
  expect(backups.store.getState()).toMatchObject({ awaited: null, busy: false });
  expect(showError.mock.calls).toEqual([
    [
      "Secure token storage is not available on this system, so Dropbox cannot be connected safely.",
    ],
  ]);
});

test("names presets, sizes and steps", () => {
  const { fullSetup } = backupPresetCategories;
  expect(resolveBackupPresetMode(fullSetup)).toBe("fullSetup");
  // Adding roms to the full setup gives exactly the library archive; leaving out settings fits no
  // preset.
  expect(resolveBackupPresetMode({ ...fullSetup, roms: true })).toBe("libraryArchive");
  expect(resolveBackupPresetMode({ ...fullSetup, settings: false })).toBe("custom");
  // Pairs on both sides of the step from bytes to kilobytes: 1023 stays in whole bytes, 1024
  // becomes "1.0 KB".
  expect([0, 1023, 1024, 1536, 1024 ** 2, 1024 ** 3].map((size) => formatByteCount(size))).toEqual([
    "0 B",
    "1023 B",
    "1.0 KB",
    "1.5 KB",
    "1.0 MB",
    "1.0 GB",
  ]);
  // In turn: an export counted in bytes, an import counted in items, rounding that must stop at
  // 99, a total of zero, and a finished task whose counts fall short.
  const steps = [
    { completedCount: 1024, operation: "export", phase: "writing", totalCount: 2048 },
    { completedCount: 3, operation: "import", phase: "validating", totalCount: 10 },
    { completedCount: 999, operation: "import", phase: "merging", totalCount: 1000 },
    { completedCount: 0, operation: "export", phase: "preparing", totalCount: 0 },
    { completedCount: 5, operation: "import", phase: "complete", totalCount: 9 },
  ] as const;
  const texts = steps.map((step) => {
    const progress = { detail: null, ...step };
    return `${createBackupProgressLabel(progress)} - ${getBackupProgressPercent(progress)}%`;
  });
  expect(texts).toEqual([
    "Creating backup 1.0 KB / 2.0 KB - 50%",
    "Checking backup 3/10 - 30%",
    "Restoring backup 999/1000 - 99%",
    "Reading backup files - 0%",
    "Backup restored - 100%",
  ]);
});
