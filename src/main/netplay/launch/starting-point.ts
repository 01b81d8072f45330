/*
 * Turns a host's choice into the path of a state file: slots go through the slot service, library
 * entries through their metadata. Both ways end in the same check that the file can be reached. A
 * library entry must also agree with the request in game, id and core before its path is given
 * out.
 */
import { access } from "node:fs/promises";
import { readJsonFile } from "@retrovane/node-kit/atomic-file";
import type { DesktopNetplayStartingPoint } from "@retrovane/shared/netplay";
import type { CoreId } from "@retrovane/shared/platform";
import type { DesktopManagedLibraryPathResolver } from "../../library/managed/managed-library-paths.ts";
import type { SaveStateLibraryEntryMetadata } from "../../library/save-states/save-state-metadata.ts";
import type { DesktopSaveStateSlotService } from "../../library/save-states/save-state-slots.ts";

interface StartingPointRequest {
  coreId: CoreId;
  gameId: string;
  startingPoint?: DesktopNetplayStartingPoint;
}

/** Finds the state in which a host wants a room to start. */
export class DesktopNetplayStartingPointFileResolver {
  constructor(
    private readonly paths: DesktopManagedLibraryPathResolver,
    private readonly slots: DesktopSaveStateSlotService,
  ) {}

  /** Null for a fresh start; fails when the file isn't there. */
  async resolveStateFilePath(request: StartingPointRequest): Promise<string | null> {
    const { startingPoint } = request;
    if (!startingPoint || startingPoint.kind === "fresh") return null;
    const stateFilePath =
      startingPoint.kind === "libraryEntry"
        ? await this.findLibraryEntry(request, startingPoint)
        : await this.findSlot(request, startingPoint);
    // An entry's state path is only built from its ids, so a missing file first shows here, with
    // an error such as ENOENT.
    await access(stateFilePath);
    return stateFilePath;
  }

  private async findSlot(
    { coreId, gameId }: StartingPointRequest,
    point: Extract<DesktopNetplayStartingPoint, { slotId: unknown }>,
  ): Promise<string> {
    // A netplay slot names no mode of its own, so it is filled in; a save-state slot brings its
    // mode along.
    const saveDataMode = point.kind === "netplaySlot" ? "netplay" : point.saveDataMode;
    const slot = { coreId, gameId, saveDataMode, slotId: point.slotId };
    return (await this.slots.findSlotFiles(slot)).stateFilePath;
  }

  private async findLibraryEntry(
    { coreId, gameId }: StartingPointRequest,
    { entryId, gameId: ownerId }: Extract<DesktopNetplayStartingPoint, { entryId: string }>,
  ): Promise<string> {
    // Compared before anything is read, so another game's entry fails without touching the disk.
    if (ownerId !== gameId) throw new Error("Save state does not belong to this game.");
    const entry = (await readJsonFile(
      this.paths.resolveSaveStateLibraryEntryMetadataFilePath(gameId, entryId),
    )) as SaveStateLibraryEntryMetadata;
    // The cast checks nothing at run time, so the ids in the file are held against those asked
    // for. A folder "moved" whose metadata says "another" fails here.
    if (entry.gameId !== gameId || entry.id !== entryId) {
      throw new Error("Save state metadata does not match this entry.");
    }
    // A null core fits every core. Otherwise the ids must be equal: a "bsnes" entry is refused in
    // a "snes9x" room.
    if (entry.coreId !== null && entry.coreId !== coreId) {
      throw new Error("Save state was created for a different core.");
    }
    return this.paths.resolveSaveStateLibraryEntryStateFilePath(gameId, entryId);
  }
}
