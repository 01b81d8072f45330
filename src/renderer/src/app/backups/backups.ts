/*
 * Holds the state of the backup page and carries out its actions against the desktop services.
 * Components read the store and call the handlers; longer actions pass through one runner that
 * lets a single one run at a time, clears the old message and reports failures through the dialog.
 * Data is read anew after an action by a separate route, so a failed refresh doesn't turn a
 * finished action into a failed one. Opening the page loads the details and listens for progress,
 * and the function it returns must be called on leaving.
 */
import type {
  BackupCategories,
  BackupExportSummary,
  BackupPreview,
  BackupProgressSnapshot,
  BackupSettingsMode,
  CloudBackupProviderSnapshot,
  CloudBackupSnapshot,
} from "@retrovane/shared/backup";
import { idleDesktopBackupProgressSnapshot } from "@retrovane/shared/backup";
import type { PlatformId } from "@retrovane/shared/platform";
import { createStore, type StoreApi } from "zustand/vanilla";
import { formatByteCount } from "../format-byte-count.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { SettingsDialog } from "../settings/settings-dialog.ts";
import { defaultBackupCategories } from "./backup-presets.ts";
import { createImportMessage, createSettingsErrorMessage } from "./backup-texts.ts";

export type BackupPlace = "dropbox" | "local";

export interface BackupsState {
  /** What the next export takes. */
  categories: BackupCategories;
  /**
   * Independent of the import source, so a backup can go to one place and come from the other.
   */
  exportDestination: BackupPlace;
  romScopeMode: "allSystems" | "selectedSystems";
  /**
   * Filled with all systems on opening, but used for an export only in "selectedSystems" mode.
   */
  selectedPlatformIds: readonly string[];
  /** Of the whole library. */
  summary: BackupExportSummary | null;

  importSource: BackupPlace;
  selectedCloudBackupPath: string | null;
  /**
   * Null until a backup has been looked into, and an import does nothing without it.
   */
  preview: BackupPreview | null;
  /** Of the preview's conflicts, those whose existing slots give way. */
  overwriteSlotKeys: readonly string[];
  /**
   * Becomes "skip" after a preview without settings, so an import of it leaves the settings alone.
   */
  settingsMode: BackupSettingsMode;

  /**
   * Null until Dropbox has answered; opening the page relies on this to tell whether a newer
   * answer came first.
   */
  cloudBackupSnapshot: CloudBackupSnapshot | null;

  /** Something that was started here still runs. */
  busy: boolean;
  /** What takes its time and shows no progress. */
  awaited: "consent" | "download" | null;
  /** How the last of it ended. */
  message: string | null;
  /**
   * Set only by an export that reports a file path, and cleared when the next export starts.
   */
  lastExportFilePath: string | null;
  progressSnapshot: BackupProgressSnapshot;
}

interface BackupsDependencies
  extends Pick<
    DesktopServices,
    | "connectDesktopCloudBackup"
    | "deleteDesktopCloudBackup"
    | "disconnectDesktopCloudBackup"
    | "exportDesktopBackup"
    | "getDesktopBackupExportSummary"
    | "getDesktopBackupProgressSnapshot"
    | "getDesktopCloudBackupSnapshot"
    | "importDesktopBackup"
    | "onDesktopBackupProgressChanged"
    | "previewDesktopBackup"
    | "revealDesktopBackup"
  > {
  /**
   * Answers at once rather than through a promise, so handlers can ask before they start a run.
   */
  confirm(question: string): boolean;
  dialog: Pick<SettingsDialog, "load" | "save" | "showError">;
  onLibraryChanged(): Promise<void>;
  /** The page holds settings that the next change would write over restored ones. */
  refreshSettings(): Promise<unknown>;
}

/**
 * Spread into the store whenever the preview no longer fits. The choices go with it, since slot
 * keys belong to the conflicts of one particular backup.
 */
const noPreview = {
  overwriteSlotKeys: [],
  preview: null,
  settingsMode: "merge",
} as const satisfies Partial<BackupsState>;

/**
 * Puts both places back to local, since neither may point to Dropbox without a connection.
 */
const noCloud = {
  exportDestination: "local",
  importSource: "local",
  selectedCloudBackupPath: null,
} as const satisfies Partial<BackupsState>;

/**
 * Leaves out busy, awaited and progressSnapshot on purpose: a task can outlive the page, and
 * resetting these would let a second one start beside it.
 */
const untouchedPage = {
  ...noCloud,
  ...noPreview,
  categories: defaultBackupCategories,
  cloudBackupSnapshot: null,
  lastExportFilePath: null,
  message: null,
  romScopeMode: "allSystems",
  selectedPlatformIds: [],
  summary: null,
} as const satisfies Partial<BackupsState>;

const loadFailure = "Backup details could not be loaded.";

/** Makes backups, looks into them and brings them back. */
export class Backups {
  readonly store: StoreApi<BackupsState> = createStore(() => ({
    ...untouchedPage,
    awaited: null,
    busy: false,
    progressSnapshot: idleDesktopBackupProgressSnapshot,
  }));
  readonly #dependencies: BackupsDependencies;

  constructor(dependencies: BackupsDependencies) {
    this.#dependencies = dependencies;
  }

  /** Gives what to call when the page is left. What runs goes on. */
  open = (): (() => void) => {
    // Nothing here is awaited, so the cleanup function is returned at once while both loads go on.
    const { dialog, getDesktopBackupExportSummary, getDesktopBackupProgressSnapshot } =
      this.#dependencies;
    // Belongs to this one opening, so answers that arrive after leaving are dropped even if the
    // page has been opened again since.
    let isOpen = true;
    const showProgress = (progressSnapshot: BackupProgressSnapshot) => {
      if (isOpen) this.store.setState({ progressSnapshot });
    };
    // Subscribes before asking for the present state, so a change between the two isn't missed.
    const unsubscribe = this.#dependencies.onDesktopBackupProgressChanged(showProgress);
    dialog.load(async () => {
      // Both requests start together, and progress is shown as soon as its own answer comes,
      // without waiting for the summary.
      const [summary] = await Promise.all([
        getDesktopBackupExportSummary(),
        getDesktopBackupProgressSnapshot().then(showProgress),
      ]);
      // Starts with all systems selected, so switching to "selectedSystems" begins with the full
      // list and the user takes systems out.
      const selectedPlatformIds = summary.systems.map(({ platformId }) => platformId);
      if (isOpen) this.store.setState({ selectedPlatformIds, summary });
    }, loadFailure);
    // Dropbox may take its time.
    dialog.load(async () => {
      const snapshot = await this.#dependencies.getDesktopCloudBackupSnapshot();
      // Connecting or exporting may have brought a list in the meantime; this older answer must
      // not replace it.
      if (isOpen && !this.store.getState().cloudBackupSnapshot) this.#showCloudBackups(snapshot);
    }, loadFailure);
    return () => {
      isOpen = false;
      unsubscribe();
      // Comes after the flag and the subscription are dealt with, so progress and late answers
      // can't write into the page that was just reset.
      this.store.setState(untouchedPage);
    };
  };

  choose = (
    choice: Partial<
      Pick<BackupsState, "categories" | "exportDestination" | "romScopeMode" | "settingsMode">
    >,
  ): void => this.store.setState(choice);

  /**
   * Goes through the shared helper and not choose, since another source makes the present preview
   * wrong.
   */
  handleImportSourceChanged = (importSource: BackupPlace): void =>
    this.#chooseBackup({ importSource });

  handleSelectedCloudBackupPathChanged = (selectedCloudBackupPath: string): void =>
    this.#chooseBackup({ selectedCloudBackupPath });

  /**
   * Builds a new object instead of changing the old one, which may be a shared preset from
   * backup-presets.
   */
  setCategory = (category: keyof BackupCategories, isIncluded: boolean): void =>
    this.store.setState(({ categories }) => ({
      categories: { ...categories, [category]: isIncluded },
    }));

  selectSystem = (platformId: string, isSelected: boolean): void =>
    this.store.setState(({ selectedPlatformIds }) => ({
      selectedPlatformIds: withMember(selectedPlatformIds, platformId, isSelected),
    }));

  handleOverwriteSlotKeyChanged = (key: string, isOverwritten: boolean): void =>
    this.store.setState(({ overwriteSlotKeys }) => ({
      overwriteSlotKeys: withMember(overwriteSlotKeys, key, isOverwritten),
    }));

  /**
   * Makes the backup from the choices as they stand at the start; changes made while it runs count
   * for the next one.
   */
  handleExport = (): Promise<void> =>
    this.#run("Backup export failed.", async () => {
      // Cleared before the request, so a cancelled or failed export doesn't leave the older file
      // on offer as if it were the result.
      this.store.setState({ lastExportFilePath: null });
      const { categories, exportDestination, romScopeMode, selectedPlatformIds } =
        this.store.getState();
      const { cloudBackup, filePath, leftOutNotice, summary } =
        await this.#dependencies.exportDesktopBackup({
          categories,
          destination:
            exportDestination === "dropbox"
              ? { kind: "cloud", providerId: "dropbox" }
              : { kind: "local" },
          romScope:
            romScopeMode === "allSystems"
              ? { kind: "allSystems" }
              : { kind: "selectedSystems", platformIds: selectedPlatformIds as PlatformId[] },
        });
      const size = formatByteCount(summary?.totalSizeBytes ?? 0);
      // A file path means a local export and a cloud backup means an upload; an answer with
      // neither is a cancelled export, which is not an error.
      const message = filePath
        ? `Backup completed. Exported ${summary?.gameCount ?? 0} games (${size}).`
        : cloudBackup
          ? `Backup completed. Uploaded ${cloudBackup.name} to Dropbox.`
          : "Backup export canceled.";
      this.store.setState({
        lastExportFilePath: filePath,
        message: leftOutNotice ? `${message} ${leftOutNotice}` : message,
      });
      // The answer names only the new backup, so the whole list has to be read again to show it.
      if (cloudBackup) {
        const { getDesktopCloudBackupSnapshot } = this.#dependencies;
        await this.#reload(async () =>
          this.#showCloudBackups(await getDesktopCloudBackupSnapshot()),
        );
      }
      await this.#refreshSummary();
    });

  handlePreview = async (): Promise<void> => {
    // Taken before the run and used throughout, so the request and the later comparison refer to
    // the source that was asked for.
    const { importSource, selectedCloudBackupPath: remotePath } = this.store.getState();
    if (importSource === "dropbox" && !remotePath) {
      this.#dependencies.dialog.showError("Choose a Dropbox backup to preview.");
      return;
    }
    await this.#run("Backup preview failed.", async () => {
      // Only the cloud source waits for a download; the runner clears this at the end, also after
      // a failure.
      if (importSource === "dropbox") this.store.setState({ awaited: "download" });
      const preview = await this.#dependencies.previewDesktopBackup(
        importSource === "dropbox" && remotePath
          ? { source: { kind: "cloud", providerId: "dropbox", remotePath } }
          : { backupFilePath: null, source: { kind: "local" } },
      );
      // The source can change while the request is under way. The answer would then show a backup
      // from a place that is no longer chosen, so it is dropped.
      if (importSource !== this.store.getState().importSource) return;
      // Written in one update, so slot keys chosen for an earlier backup are never seen beside the
      // new preview. A null preview also ends in "skip".
      this.store.setState({
        message: preview ? `Previewed ${preview.gameCount} games.` : "Backup selection canceled.",
        overwriteSlotKeys: [],
        preview,
        settingsMode: preview?.settings.included ? "merge" : "skip",
      });
    });
  };

  handleImport = async (): Promise<void> => {
    // Preview and choices are read together, so the import uses the ones that belong to each other
    // even if the store changes meanwhile.
    const { overwriteSlotKeys, preview, settingsMode } = this.store.getState();
    if (!preview) return;
    const { confirm, importDesktopBackup, onLibraryChanged, refreshSettings } = this.#dependencies;
    // Decides both whether to ask about replacing and whether to read the settings again
    // afterwards.
    const restoresSettings = preview.settings.included && settingsMode !== "skip";
    // Asked before the run starts, so a refusal changes nothing: the last message stays and busy
    // is never set.
    if (restoresSettings && settingsMode === "replace" && !confirm(replaceQuestion)) return;
    await this.#run("Backup import failed.", async () => {
      try {
        // Conflicting slots are kept on both sides by default; the keys sent along name the
        // exceptions.
        const result = await importDesktopBackup({
          activeSaveSlotConflictMode: "keepBoth",
          backupFilePath: preview.backupFilePath,
          overwriteActiveSaveSlotKeys: [...overwriteSlotKeys],
          settingsMode,
        });
        this.store.setState({ message: createImportMessage(result, settingsMode) });
      } finally {
        // Also after a failure, since settings come first.
        if (restoresSettings) await this.#reload(refreshSettings);
      }
      // Not reached after a failed import, since the error passes through the finally block and on
      // to the runner.
      await this.#reload(onLibraryChanged);
      await this.#refreshSummary();
    });
  };

  handleConnectDropbox = (): Promise<void> =>
    this.#run("Dropbox could not be connected.", async () => {
      // Needed because connecting reports no progress: it makes the page point the user to the
      // browser.
      this.store.setState({ awaited: "consent" });
      this.#showCloudBackups(await this.#dependencies.connectDesktopCloudBackup());
      this.store.setState({ message: "Dropbox connected." });
    });

  handleDisconnectDropbox = (): Promise<void> =>
    this.#run("Dropbox could not be disconnected.", async () => {
      // The answer no longer has a connection, so this also puts both places back to local and
      // drops the preview.
      this.#showCloudBackups(await this.#dependencies.disconnectDesktopCloudBackup());
      this.store.setState({ message: "Dropbox disconnected." });
    });

  handleDeleteCloudBackup = async (remotePath: string): Promise<void> => {
    const { confirm, deleteDesktopCloudBackup } = this.#dependencies;
    // Asked outside the run, so a refusal leaves the page as it was.
    if (!confirm("Delete this Dropbox backup?")) return;
    await this.#run("Dropbox backup could not be deleted.", async () => {
      // Deleting returns the list that is left, so no further request is needed to show it.
      this.#showCloudBackups(await deleteDesktopCloudBackup(remotePath));
      this.store.setState({ message: "Dropbox backup deleted.", preview: null });
    });
  };

  handleRevealLastExport = async (): Promise<void> => {
    const { dialog, revealDesktopBackup } = this.#dependencies;
    const { lastExportFilePath } = this.store.getState();
    if (!lastExportFilePath) return;
    // Uses the dialog directly and not the runner: revealing a file changes nothing, so it needs
    // no busy flag and leaves the export's message in place.
    await dialog.save(
      () => revealDesktopBackup(lastExportFilePath),
      () => "Backup file could not be revealed.",
    );
  };

  #chooseBackup(choice: Partial<BackupsState>): void {
    // One update for the choice and the cleared preview, so an import can't take a preview from
    // the backup chosen before.
    this.store.setState({ ...choice, ...noPreview, message: null });
    this.#dependencies.dialog.showError(null);
  }

  /** What was chosen goes with the connection, and the newest backup takes the place of a lost one. */
  #showCloudBackups(cloudBackupSnapshot: CloudBackupSnapshot): void {
    // Read before the update below, which would overwrite the old snapshot and with it the answer
    // to whether Dropbox was connected.
    const before = this.store.getState();
    const provider = findDropbox({ cloudBackupSnapshot });
    if (!provider?.connected) {
      const wasConnected = findDropbox(before)?.connected;
      // The preview goes only if a connection was lost. On first loading there was none, so a
      // local backup that is already previewed stays. Spreading undefined or false adds nothing.
      this.store.setState({ cloudBackupSnapshot, ...noCloud, ...(wasConnected && noPreview) });
      return;
    }
    const { importSource, selectedCloudBackupPath } = before;
    const paths = provider.remoteBackups.map(({ remotePath }) => remotePath);
    // A selection that is still listed is kept, even when a newer backup has appeared in front of
    // it.
    const isThere = selectedCloudBackupPath && paths.includes(selectedCloudBackupPath);
    // With "/new" selected and only "/newest" and "/old" left, "/newest" is selected; an empty
    // list gives null. The preview is dropped only if it came from Dropbox, since a local one
    // doesn't depend on this list.
    this.store.setState({
      cloudBackupSnapshot,
      ...(!isThere && { selectedCloudBackupPath: paths[0] ?? null }),
      ...(!isThere && importSource === "dropbox" && noPreview),
    });
  }

  /**
   * Updates the summary alone and leaves the selected systems as the user set them, unlike the
   * load on opening.
   */
  #refreshSummary(): Promise<unknown> {
    return this.#reload(async () =>
      this.store.setState({ summary: await this.#dependencies.getDesktopBackupExportSummary() }),
    );
  }

  /** What was done stays done when the page can't show it yet. */
  #reload(load: () => Promise<unknown>): Promise<unknown> {
    // Relies on the dialog to take in the failure itself; an error passed on from here would make
    // the runner report the finished action as failed.
    return this.#dependencies.dialog.load(load, loadFailure);
  }

  async #run(failure: string, action: () => Promise<void>): Promise<void> {
    // No await stands between this check and setting the flag, so two quick clicks can't both get
    // through. The second is ignored, not queued.
    if (this.store.getState().busy) return;
    this.store.setState({ busy: true, message: null });
    await this.#dependencies.dialog.save(action, (error) =>
      createSettingsErrorMessage(failure, error),
    );
    // One place ends each run, after success and after a failure that the dialog has reported.
    // Actions may therefore set awaited without clearing it.
    this.store.setState({ awaited: null, busy: false });
  }
}

/**
 * Declared after the class that uses it, which works because it is read only when an import is
 * started, long after the module has loaded.
 */
const replaceQuestion =
  "Replace current app settings, audio/video defaults, controller profiles, shortcuts, and macros with the backup settings?";

/**
 * Takes the member out before adding it, so it can't appear twice; adding "nes" to "nes, snes"
 * gives "snes, nes". The given list isn't changed, which lets the store see a new value.
 */
function withMember(list: readonly string[], member: string, isIn: boolean): readonly string[] {
  const others = list.filter((each) => each !== member);
  return isIn ? [...others, member] : others;
}

/**
 * Asks for the snapshot alone, so it serves both as a store selector and for an answer that isn't
 * in the store yet. Gives undefined before the first answer and when Dropbox isn't among the
 * providers.
 */
export function findDropbox({
  cloudBackupSnapshot,
}: Pick<BackupsState, "cloudBackupSnapshot">): CloudBackupProviderSnapshot | undefined {
  return cloudBackupSnapshot?.providers.find(({ providerId }) => providerId === "dropbox");
}

export function canExport({
  busy,
  categories,
  romScopeMode,
  selectedPlatformIds,
}: BackupsState): boolean {
  // The list counts only in "selectedSystems" mode, where an empty one blocks the export whatever
  // categories are ticked.
  const hasSystems = romScopeMode === "allSystems" || selectedPlatformIds.length > 0;
  // At least one category must be ticked, or the backup would have nothing to hold.
  return !busy && hasSystems && Object.values(categories).includes(true);
}
