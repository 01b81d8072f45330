import type { DesktopLibrarySnapshot, LibraryGame } from "@retrovane/shared/library";
import type { DesktopSettingsFile } from "../../settings/settings-file.ts";
import type { DesktopLibraryScanner } from "../scan/library-scanner.ts";
import {
  createDesktopLibraryScanOptions,
  type DesktopLibraryScanOptions,
} from "../scan/scan-options.ts";
import type { DesktopLibraryRuntimeSettingsResolver } from "./runtime-settings.ts";

/** Scans the library when something has changed, and otherwise gives the last scan's snapshot. */
export class DesktopLibrarySnapshotReader {
  /** The newest scan, unless something has changed since it began. */
  private currentScan: Promise<DesktopLibrarySnapshot> | undefined;
  private isCurrentScanWaiting = false;
  private lastStep: Promise<unknown> = Promise.resolve();
  private runningScan = new AbortController();

  constructor(
    private readonly scanner: DesktopLibraryScanner,
    private readonly settingsFile: DesktopSettingsFile,
    private readonly runtimeSettings: DesktopLibraryRuntimeSettingsResolver,
  ) {}

  async getSnapshot(): Promise<DesktopLibrarySnapshot> {
    const scan = this.joinScan();
    const snapshot = await scan;
    // Overtaken scans are repeated once: under constant change, too, everyone gets an answer.
    return scan === this.currentScan ? snapshot : this.joinScan();
  }

  invalidate(): void {
    if (!this.isCurrentScanWaiting) this.currentScan = undefined;
  }

  /** Begins a running scan anew: it may be copying a watch folder that was chosen by mistake. */
  restart(): void {
    this.runningScan.abort();
  }

  /** Every game of the library, also discs that their sets hide, and duplicates. */
  async readSingleDiscs(): Promise<LibraryGame[]> {
    const { libraryGames } = await this.runBetweenScans(() =>
      this.scanLibrary({ discSetResolutionEnabled: false, duplicateDetectionEnabled: false }),
    );
    return libraryGames;
  }

  /** For work that a scan would disturb; it must not wait for a snapshot. */
  runBetweenScans<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.lastStep.then(work);
    this.lastStep = result.catch(() => {});
    return result;
  }

  private joinScan(): Promise<DesktopLibrarySnapshot> {
    if (this.currentScan) return this.currentScan;
    const scan = this.runBetweenScans(() => {
      this.isCurrentScanWaiting = false;
      return this.scanLibrary();
    });
    this.currentScan = scan;
    this.isCurrentScanWaiting = true;
    scan.catch(() => {
      if (this.currentScan === scan) this.currentScan = undefined;
    });
    return scan;
  }

  private async scanLibrary(
    options: DesktopLibraryScanOptions = {},
  ): Promise<DesktopLibrarySnapshot> {
    this.runningScan = new AbortController();
    const { signal } = this.runningScan;
    const settings = await this.settingsFile.read();
    const { watchFolderPaths } = await this.runtimeSettings.createRuntimeSettingsRecord(settings);
    const snapshot = await this.scanner.scan(watchFolderPaths, settings.importedSourcePaths, {
      ...createDesktopLibraryScanOptions(settings),
      ...options,
      signal,
    });
    return signal.aborted ? this.scanLibrary(options) : snapshot;
  }
}
