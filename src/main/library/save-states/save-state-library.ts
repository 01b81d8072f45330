import { randomUUID } from "node:crypto";
import { copyFile, mkdir, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import type {
  SaveStateLibraryEntry,
  SaveStateLibraryEntryNotes,
  SaveStateSlotRequest,
} from "@retrovane/shared/emulation";
import { dialog, shell } from "electron";
import { readJsonFile, writeFileAtomically } from "../../persistence/atomic-file.ts";
import { isRecord } from "../../settings/members.ts";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import {
  normalizeNotesFormat,
  normalizeTitle,
  sanitizeExportFileName,
} from "../media/entry-texts.ts";
import {
  createCacheKey,
  gamesAtOnce,
  listSubdirectoryNames,
  readEntryDirectories,
  sortNewestFirst,
} from "../media/media-files.ts";
import { createDesktopSaveStateLibraryPreviewUrl } from "../media/media-urls.ts";
import { mapSideBySide } from "../scan/map-side-by-side.ts";
import { DesktopSaveStateLibraryArchiveCodec } from "./save-state-archive.ts";
import {
  normalizeSaveStateLibraryEntryMetadata,
  normalizeSaveStateLibraryNotes,
  normalizeSaveStateTags,
  type SaveStateLibraryEntryMetadata,
} from "./save-state-metadata.ts";
import {
  assertNetplayCore,
  DesktopSaveStateSlotService,
  type SaveStateFiles,
} from "./save-state-slots.ts";

const maxTitleLength = 96;
const archiveFilter = { name: "Retrovane save state archive", extensions: ["rvsave"] };

interface EntryRequest {
  entryId: string;
  gameId: string;
}

/** States that the user keeps beside the fixed slots, until they delete them. */
export class DesktopSaveStateLibraryService {
  private readonly archiveCodec = new DesktopSaveStateLibraryArchiveCodec();
  private readonly slots: DesktopSaveStateSlotService;

  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {
    this.slots = new DesktopSaveStateSlotService(paths);
  }

  async copySaveStateSlotToLibrary(
    request: SaveStateSlotRequest & SaveStateLibraryEntryNotes,
  ): Promise<SaveStateLibraryEntry> {
    assertSafeIds(request.gameId, request.slotId, request.coreId);
    assertNetplayCore(request);
    const slotFiles = await this.slots.findSlotFiles(request);
    if (!(await findFile(slotFiles.stateFilePath))) throw new Error("Save state slot is empty.");

    const createdAt = new Date();
    const metadata: SaveStateLibraryEntryMetadata = {
      coreId: request.coreId ?? null,
      createdAt: createdAt.toISOString(),
      gameId: request.gameId,
      id: randomUUID(),
      notes: normalizeSaveStateLibraryNotes(request.notes),
      notesFormat: normalizeNotesFormat(request.notesFormat),
      sourceSlotId: request.slotId,
      tags: normalizeSaveStateTags([
        ...(request.saveDataMode === "netplay" ? ["netplay"] : []),
        ...(request.tags ?? []),
      ]),
      title:
        normalizeTitle(request.title, maxTitleLength) ??
        createDefaultTitle(request.slotId, createdAt),
      updatedAt: createdAt.toISOString(),
    };
    return this.createEntry(
      metadata,
      async ({ previewFilePath, stateFilePath }) => {
        await copyFile(slotFiles.stateFilePath, stateFilePath);
        if (await findFile(slotFiles.previewFilePath)) {
          await copyFile(slotFiles.previewFilePath, previewFilePath).catch(() => {});
        }
      },
      "Save state library entry could not be read after copy.",
    );
  }

  async listSaveStateLibrary({ gameId }: { gameId?: string | null } = {}) {
    const { saveStateLibraryDirectoryPath } = this.paths.getPaths();
    await mkdir(saveStateLibraryDirectoryPath, { recursive: true });
    const gameIds = gameId ? [gameId] : await listSubdirectoryNames(saveStateLibraryDirectoryPath);
    const entries = await mapSideBySide(gameIds, gamesAtOnce, (id) => this.listEntriesForGame(id));
    return sortNewestFirst(entries.flat(), (entry) => entry.updatedAt);
  }

  async updateSaveStateLibraryEntry(
    request: EntryRequest & SaveStateLibraryEntryNotes,
  ): Promise<SaveStateLibraryEntry> {
    assertSafeIds(request.gameId, request.entryId);
    const stored = await this.readMetadata(request.gameId, request.entryId);
    if (!stored) throw new Error("Save state library entry was not found.");
    const metadata = {
      ...stored,
      ...(request.notes !== undefined && { notes: normalizeSaveStateLibraryNotes(request.notes) }),
      ...(request.notesFormat !== undefined && {
        notesFormat: normalizeNotesFormat(request.notesFormat),
      }),
      ...(request.tags !== undefined && { tags: normalizeSaveStateTags(request.tags) }),
      title: normalizeTitle(request.title, maxTitleLength) ?? stored.title,
      updatedAt: new Date().toISOString(),
    };
    return this.writeMetadata(metadata, "Save state library entry could not be read after update.");
  }

  async deleteSaveStateLibraryEntry({ entryId, gameId }: EntryRequest) {
    assertSafeIds(gameId, entryId);
    await rm(this.resolveEntryFiles(gameId, entryId).directoryPath, {
      force: true,
      recursive: true,
    });
    return this.listSaveStateLibrary({ gameId });
  }

  async revealSaveStateLibraryEntry({ entryId, gameId }: EntryRequest): Promise<void> {
    assertSafeIds(gameId, entryId);
    const { stateFilePath } = this.resolveEntryFiles(gameId, entryId);
    if (!(await findFile(stateFilePath))) {
      throw new Error("Save state library file was not found.");
    }
    shell.showItemInFolder(stateFilePath);
  }

  async exportSaveStateLibraryEntry(
    request: EntryRequest & { gameTitle?: string | null },
  ): Promise<{ filePath: string | null }> {
    const { entryId, gameId } = request;
    assertSafeIds(gameId, entryId);
    const entry = await this.readEntry(gameId, entryId);
    if (!entry) throw new Error("Save state library entry was not found.");
    const { previewImageUrl, stateSizeBytes: _stateSizeBytes, ...metadata } = entry;
    const { previewFilePath, stateFilePath } = this.resolveEntryFiles(gameId, entryId);
    const { canceled, filePath } = await dialog.showSaveDialog({
      title: "Export Save State",
      defaultPath: `${sanitizeExportFileName(entry.title, "Retrovane Save State")}.rvsave`,
      filters: [archiveFilter],
    });
    if (canceled || !filePath) return { filePath: null };
    await this.archiveCodec.writeArchive({
      archiveFilePath: filePath,
      metadata: { ...metadata, gameTitle: request.gameTitle ?? entry.gameTitle },
      previewFilePath: previewImageUrl && previewFilePath,
      stateFilePath,
    });
    return { filePath };
  }

  async importSaveStateLibraryEntry(): Promise<{ entry: SaveStateLibraryEntry | null }> {
    const { canceled, filePaths } = await dialog.showOpenDialog({
      title: "Import Save State",
      filters: [archiveFilter],
      properties: ["openFile"],
    });
    const [archiveFilePath] = filePaths;
    if (canceled || !archiveFilePath) return { entry: null };

    const {
      metadata: archived,
      previewBytes,
      stateBytes,
    } = await this.archiveCodec.readArchive(archiveFilePath);
    assertSafeIds(archived.gameId, archived.sourceSlotId, archived.coreId);
    const importedAt = new Date().toISOString();
    const metadata: SaveStateLibraryEntryMetadata = {
      coreId: archived.coreId ?? null,
      createdAt: importedAt,
      gameId: archived.gameId,
      gameTitle: archived.gameTitle,
      id: randomUUID(),
      notes: archived.notes,
      notesFormat: archived.notesFormat,
      sourceSlotId: archived.sourceSlotId,
      tags: normalizeSaveStateTags(archived.tags),
      title: normalizeTitle(archived.title, maxTitleLength) ?? "Imported Save State",
      updatedAt: importedAt,
    };
    const entry = await this.createEntry(
      metadata,
      async ({ previewFilePath, stateFilePath }) => {
        await writeFile(stateFilePath, stateBytes);
        if (previewBytes) await writeFile(previewFilePath, previewBytes);
      },
      "Imported save state could not be read after import.",
    );
    return { entry };
  }

  /** Leaves nothing behind when it fails: nobody would see it, and the disk may be full. */
  private async createEntry(
    metadata: SaveStateLibraryEntryMetadata,
    writeState: (files: SaveStateFiles) => Promise<void>,
    unreadableMessage: string,
  ): Promise<SaveStateLibraryEntry> {
    const { directoryPath, ...files } = this.resolveEntryFiles(metadata.gameId, metadata.id);
    await mkdir(directoryPath, { recursive: true });
    try {
      await writeState(files);
      return await this.writeMetadata(metadata, unreadableMessage);
    } catch (error) {
      await rm(directoryPath, { force: true, recursive: true }).catch(() => {});
      throw error;
    }
  }

  private async listEntriesForGame(gameId: string): Promise<SaveStateLibraryEntry[]> {
    if (!isSafePathSegment(gameId)) return [];
    const gameDirectoryPath = path.dirname(this.resolveEntryFiles(gameId, "entry").directoryPath);
    return readEntryDirectories(gameDirectoryPath, (entryId) => this.readEntry(gameId, entryId));
  }

  private async readEntry(gameId: string, entryId: string): Promise<SaveStateLibraryEntry | null> {
    if (!isSafePathSegment(gameId) || !isSafePathSegment(entryId)) return null;
    const metadata = await this.readMetadata(gameId, entryId);
    const files = this.resolveEntryFiles(gameId, entryId);
    const state = await findFile(files.stateFilePath);
    if (!metadata || !state) return null;
    const preview = await findFile(files.previewFilePath);
    return {
      coreId: metadata.coreId ?? null,
      createdAt: metadata.createdAt,
      gameId,
      gameTitle: metadata.gameTitle ?? null,
      id: entryId,
      notes: metadata.notes,
      notesFormat: metadata.notesFormat,
      previewImageUrl: preview
        ? createDesktopSaveStateLibraryPreviewUrl(gameId, entryId, createCacheKey(preview))
        : null,
      sourceSlotId: metadata.sourceSlotId,
      stateSizeBytes: state.size,
      tags: normalizeSaveStateTags(metadata.tags),
      title: metadata.title,
      updatedAt: metadata.updatedAt,
    };
  }

  private async readMetadata(
    gameId: string,
    entryId: string,
  ): Promise<SaveStateLibraryEntryMetadata | null> {
    const { metadataFilePath } = this.resolveEntryFiles(gameId, entryId);
    const stored = await readJsonFile(metadataFilePath).catch(() => null);
    if (!isRecord(stored) || stored.id !== entryId || stored.gameId !== gameId) return null;
    return normalizeSaveStateLibraryEntryMetadata(
      stored as unknown as SaveStateLibraryEntryMetadata,
    );
  }

  private async writeMetadata(
    metadata: SaveStateLibraryEntryMetadata,
    unreadableMessage: string,
  ): Promise<SaveStateLibraryEntry> {
    const { metadataFilePath } = this.resolveEntryFiles(metadata.gameId, metadata.id);
    await writeFileAtomically(metadataFilePath, JSON.stringify(metadata, null, 2), {
      backup: false,
    });
    const entry = await this.readEntry(metadata.gameId, metadata.id);
    if (!entry) throw new Error(unreadableMessage);
    return entry;
  }

  private resolveEntryFiles(gameId: string, entryId: string) {
    return {
      directoryPath: this.paths.resolveSaveStateLibraryEntryDirectoryPath(gameId, entryId),
      metadataFilePath: this.paths.resolveSaveStateLibraryEntryMetadataFilePath(gameId, entryId),
      previewFilePath: this.paths.resolveSaveStateLibraryEntryPreviewFilePath(gameId, entryId),
      stateFilePath: this.paths.resolveSaveStateLibraryEntryStateFilePath(gameId, entryId),
    };
  }
}

function createDefaultTitle(slotId: string, createdAt: Date): string {
  return `${slotId.replace("slot-", "Slot ")} - ${createdAt.toLocaleString()}`;
}

function assertSafeIds(gameId: string, entryOrSlotId: string, coreId?: string | null): void {
  const ids = [gameId, entryOrSlotId, coreId ?? "none"];
  if (!ids.every(isSafePathSegment)) throw new Error("Invalid save state library identifier.");
}
