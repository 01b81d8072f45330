import type {
  BackupCategories,
  BackupExportSummary,
  BackupPreview,
  BackupProgressSnapshot,
  BackupSettingsMode,
} from "@retrovane/shared/backup";
import { idleDesktopBackupProgressSnapshot } from "@retrovane/shared/backup";
import type { PlatformId } from "@retrovane/shared/platform";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { SettingsDialog } from "../settings/settings-dialog.ts";
import { defaultBackupCategories, formatBackupBytes } from "./backup-texts.ts";

export interface BackupsState {
  /** What the next export takes. */
  categories: BackupCategories;
  romScopeMode: "allSystems" | "selectedSystems";
  selectedPlatformIds: readonly string[];
  /** Of the whole library. */
  summary: BackupExportSummary | null;

  preview: BackupPreview | null;
  /** Of the preview's conflicts, those whose existing slots give way. */
  overwriteSlotKeys: readonly string[];
  settingsMode: BackupSettingsMode;

  /** Something that was started here still runs. */
  busy: boolean;
  /** How the last of it ended. */
  message: string | null;
  lastExportFilePath: string | null;
  progressSnapshot: BackupProgressSnapshot;
}

interface BackupsDependencies
  extends Pick<
    DesktopServices,
    | "exportDesktopBackup"
    | "getDesktopBackupExportSummary"
    | "getDesktopBackupProgressSnapshot"
    | "importDesktopBackup"
    | "onDesktopBackupProgressChanged"
    | "previewDesktopBackup"
    | "revealDesktopBackup"
  > {
  confirm(question: string): boolean;
  dialog: Pick<SettingsDialog, "load" | "save">;
  onLibraryChanged(): Promise<void>;
  /** The page holds settings that the next change would write over restored ones. */
  refreshSettings(): Promise<unknown>;
}

const noPreview = {
  overwriteSlotKeys: [],
  preview: null,
  settingsMode: "merge",
} as const satisfies Partial<BackupsState>;

const untouchedPage = {
  ...noPreview,
  categories: defaultBackupCategories,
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
    busy: false,
    progressSnapshot: idleDesktopBackupProgressSnapshot,
  }));
  readonly #dependencies: BackupsDependencies;

  constructor(dependencies: BackupsDependencies) {
    this.#dependencies = dependencies;
  }

  /** Gives what to call when the page is left. What runs goes on. */
  open = (): (() => void) => {
    const { dialog, getDesktopBackupExportSummary, getDesktopBackupProgressSnapshot } =
      this.#dependencies;
    let isOpen = true;
    const showProgress = (progressSnapshot: BackupProgressSnapshot) => {
      if (isOpen) this.store.setState({ progressSnapshot });
    };
    const unsubscribe = this.#dependencies.onDesktopBackupProgressChanged(showProgress);
    dialog.load(async () => {
      const [summary] = await Promise.all([
        getDesktopBackupExportSummary(),
        getDesktopBackupProgressSnapshot().then(showProgress),
      ]);
      const selectedPlatformIds = summary.systems.map(({ platformId }) => platformId);
      if (isOpen) this.store.setState({ selectedPlatformIds, summary });
    }, loadFailure);
    return () => {
      isOpen = false;
      unsubscribe();
      this.store.setState(untouchedPage);
    };
  };

  choose = (
    choice: Partial<Pick<BackupsState, "categories" | "romScopeMode" | "settingsMode">>,
  ): void => this.store.setState(choice);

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

  handleExport = (): Promise<void> =>
    this.#run("Backup export failed.", async () => {
      this.store.setState({ lastExportFilePath: null });
      const { categories, romScopeMode, selectedPlatformIds } = this.store.getState();
      const { filePath, summary } = await this.#dependencies.exportDesktopBackup({
        categories,
        destination: { kind: "local" },
        romScope:
          romScopeMode === "allSystems"
            ? { kind: "allSystems" }
            : { kind: "selectedSystems", platformIds: selectedPlatformIds as PlatformId[] },
      });
      const size = formatBackupBytes(summary?.totalSizeBytes ?? 0);
      this.store.setState({
        lastExportFilePath: filePath,
        message: filePath
          ? `Backup completed. Exported ${summary?.gameCount ?? 0} games (${size}).`
          : "Backup export canceled.",
      });
      await this.#refreshSummary();
    });

  handlePreview = (): Promise<void> =>
    this.#run("Backup preview failed.", async () => {
      const preview = await this.#dependencies.previewDesktopBackup({
        backupFilePath: null,
        source: { kind: "local" },
      });
      this.store.setState({
        message: preview ? `Previewed ${preview.gameCount} games.` : "Backup selection canceled.",
        overwriteSlotKeys: [],
        preview,
        settingsMode: preview?.settings.included ? "merge" : "skip",
      });
    });

  handleImport = async (): Promise<void> => {
    const { overwriteSlotKeys, preview, settingsMode } = this.store.getState();
    if (!preview) return;
    const { confirm, importDesktopBackup, onLibraryChanged, refreshSettings } = this.#dependencies;
    const restoresSettings = preview.settings.included && settingsMode !== "skip";
    if (restoresSettings && settingsMode === "replace" && !confirm(replaceQuestion)) return;
    await this.#run("Backup import failed.", async () => {
      try {
        const result = await importDesktopBackup({
          activeSaveSlotConflictMode: "keepBoth",
          backupFilePath: preview.backupFilePath,
          overwriteActiveSaveSlotKeys: [...overwriteSlotKeys],
          settingsMode,
        });
        const { importedGameCount, importedSettings, skippedIdenticalRomCount } = result;
        const settings = settingsMode === "replace" ? replacedSettings : mergedSettings;
        this.store.setState({
          message: `Imported ${importedGameCount} games; skipped ${skippedIdenticalRomCount} duplicates${importedSettings ? settings : ""}.`,
        });
      } finally {
        // Also after a failure, since settings come first.
        if (restoresSettings) await this.#reload(refreshSettings);
      }
      await this.#reload(onLibraryChanged);
      await this.#refreshSummary();
    });
  };

  handleRevealLastExport = async (): Promise<void> => {
    const { dialog, revealDesktopBackup } = this.#dependencies;
    const { lastExportFilePath } = this.store.getState();
    if (!lastExportFilePath) return;
    await dialog.save(
      () => revealDesktopBackup(lastExportFilePath),
      () => "Backup file could not be revealed.",
    );
  };

  #refreshSummary(): Promise<unknown> {
    return this.#reload(async () =>
      this.store.setState({ summary: await this.#dependencies.getDesktopBackupExportSummary() }),
    );
  }

  /** What was done stays done when the page can't show it yet. */
  #reload(load: () => Promise<unknown>): Promise<unknown> {
    return this.#dependencies.dialog.load(load, loadFailure);
  }

  async #run(failure: string, action: () => Promise<void>): Promise<void> {
    if (this.store.getState().busy) return;
    this.store.setState({ busy: true, message: null });
    await this.#dependencies.dialog.save(action, () => failure);
    this.store.setState({ busy: false });
  }
}

const replaceQuestion =
  "Replace current app settings, audio/video defaults, controller profiles, shortcuts, and macros with the backup settings?";
const replacedSettings = "; replaced settings";
const mergedSettings = "; restored settings and merged profiles";

function withMember(list: readonly string[], member: string, isIn: boolean): readonly string[] {
  const others = list.filter((each) => each !== member);
  return isIn ? [...others, member] : others;
}

export function canExport({
  busy,
  categories,
  romScopeMode,
  selectedPlatformIds,
}: BackupsState): boolean {
  const hasSystems = romScopeMode === "allSystems" || selectedPlatformIds.length > 0;
  return !busy && hasSystems && Object.values(categories).includes(true);
}
