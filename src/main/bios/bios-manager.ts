/*
 * Carries out the user's actions on BIOS files by joining the import service, which yields a
 * record, with the library, which stores it. Importing and replacing share one path and differ
 * only in the library method that they pass along. The actions that change something end by
 * building a new snapshot from the library, so the answer shows what was stored and not what was
 * asked for.
 */
import type {
  DesktopBiosManagerSnapshot,
  DesktopBiosRequirement,
  ManagedBiosFileRecord,
} from "@retrovane/shared/bios";
import { type BrowserWindow, shell } from "electron";
import type { DesktopBiosImportService } from "./bios-import.ts";
import type { DesktopBiosLibraryRepository } from "./bios-library.ts";
import { buildDesktopBiosSnapshot } from "./bios-snapshot.ts";

/** What the user does with BIOS files. Every change gives how things stand afterwards. */
export class DesktopBiosManagerService {
  constructor(
    private readonly requirements: readonly DesktopBiosRequirement[],
    private readonly library: DesktopBiosLibraryRepository,
    private readonly importService: DesktopBiosImportService,
  ) {}

  async getSnapshot(): Promise<DesktopBiosManagerSnapshot> {
    return buildDesktopBiosSnapshot(
      this.requirements,
      await this.library.listRecords(),
      await this.library.getActiveRecordIdByRequirementId(),
    );
  }

  importBiosFile(
    requirementId: string,
    window: BrowserWindow | null,
  ): Promise<DesktopBiosManagerSnapshot> {
    return this.import(requirementId, window, (record) =>
      this.library.addRequirementRecord(record),
    );
  }

  /** The requirement's earlier files go. */
  replaceBiosFile(
    requirementId: string,
    window: BrowserWindow | null,
  ): Promise<DesktopBiosManagerSnapshot> {
    return this.import(requirementId, window, (record) =>
      this.library.replaceRequirementRecords(record),
    );
  }

  async removeBiosFile(recordId: string): Promise<DesktopBiosManagerSnapshot> {
    await this.library.removeRecord(recordId);
    return this.getSnapshot();
  }

  async setActiveBiosFile(recordId: string): Promise<DesktopBiosManagerSnapshot> {
    await this.library.setActiveRecord(recordId);
    return this.getSnapshot();
  }

  /**
   * A record whose copy is missing is still found here, because listRecords marks such records and
   * doesn't leave them out. The error is for ids that the library no longer has.
   */
  async revealBiosFile(recordId: string): Promise<void> {
    const record = (await this.library.listRecords()).find(({ id }) => id === recordId);
    if (!record) throw new Error("BIOS file is no longer available.");
    shell.showItemInFolder(record.storagePath);
  }

  /**
   * The store function decides what becomes of the requirement's earlier files; the rest is the
   * same for an import and a replacement.
   */
  private async import(
    requirementId: string,
    window: BrowserWindow | null,
    store: (record: ManagedBiosFileRecord) => Promise<void>,
  ): Promise<DesktopBiosManagerSnapshot> {
    const requirement = this.requirements.find(({ id }) => id === requirementId);
    // Checked before the import service is called, so an unknown id can't lead to a stored record
    // that belongs to no requirement.
    if (!requirement) throw new Error("Unknown BIOS requirement.");
    const record = await this.importService.importRequirement(requirement, window);
    // Without a record nothing is stored, and the caller gets the unchanged state instead of an
    // error.
    if (record) await store(record);
    return this.getSnapshot();
  }
}
