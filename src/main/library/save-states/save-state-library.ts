/*
 * Keeps copies of emulator states in a library of entries, each a metadata record with a state
 * file and an optional preview image. A slot copy or an archive import builds the record first,
 * derives the file paths from its game and entry ids, and hands EntryLibrary a callback that fills
 * those paths. Going the other way, describe joins a stored record with what is on disk to make
 * the entry that callers receive. Ids must be checked before a path is built from them, because
 * the path helpers here don't check.
 */
import { randomUUID } from "node:crypto";
import { copyFile, writeFile } from "node:fs/promises";
import {
  type SaveStateLibraryEntry,
  type SaveStateLibraryEntryNotes,
  type SaveStateSlotRequest,
  saveStateTextLimits,
} from "@retrovane/shared/emulation";
import { dialog, shell } from "electron";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import { EntryLibrary, type EntryRequest } from "../media/entry-library.ts";
import {
  normalizeSaveStateLibraryNotesFormat,
  normalizeTitle,
  sanitizeExportFileName,
} from "../media/entry-texts.ts";
import { createCacheKey } from "../media/media-files.ts";
import { createDesktopSaveStateLibraryPreviewUrl } from "../media/media-urls.ts";
import { DesktopSaveStateLibraryArchiveCodec } from "./save-state-archive.ts";
import {
  normalizeSaveStateLibraryEntryMetadata,
  normalizeSaveStateLibraryNotes,
  normalizeSaveStateTags,
  type SaveStateLibraryEntryMetadata,
} from "./save-state-metadata.ts";
import {
  assertNetplayCore,
  type DesktopSaveStateSlotService,
  type SaveStateFiles,
} from "./save-state-slots.ts";

/**
 * Electron wants the extension without its dot. The export's default file name ends in the same
 * extension, so change both together.
 */
const archiveFilter = { name: "Retrovane save state archive", extensions: ["rvsave"] };

/** States that the user keeps beside the fixed slots, until they delete them. */
export class DesktopSaveStateLibraryService {
  private readonly archiveCodec = new DesktopSaveStateLibraryArchiveCodec();
  /**
   * The first type is the record as stored, the second the entry that describe makes of it.
   */
  private readonly entries: EntryLibrary<SaveStateLibraryEntryMetadata, SaveStateLibraryEntry>;

  constructor(
    private readonly paths: DesktopManagedLibraryPathResolver,
    private readonly slots: DesktopSaveStateSlotService,
  ) {
    this.entries = new EntryLibrary({
      describe: (metadata) => this.describe(metadata),
      fileName: "Save state library file",
      name: "Save state library",
      // The cast checks nothing at run time. The normalizer settles gameTitle, notes and
      // notesFormat and passes the other fields through, which is why describe still handles a
      // missing coreId or tags.
      normalize: (stored) =>
        normalizeSaveStateLibraryEntryMetadata(stored as unknown as SaveStateLibraryEntryMetadata),
      resolveMetadataFilePath: (gameId, entryId) =>
        paths.resolveSaveStateLibraryEntryMetadataFilePath(gameId, entryId),
      resolveRootDirectoryPath: () => paths.getPaths().saveStateLibraryDirectoryPath,
      // An edit renews updatedAt and leaves createdAt alone, so an entry's time here is that of
      // its last change.
      timeOf: (entry) => entry.updatedAt,
    });
  }

  async copySaveStateSlotToLibrary(
    request: SaveStateSlotRequest & SaveStateLibraryEntryNotes,
  ): Promise<SaveStateLibraryEntry> {
    // The slot service's findSlotFiles builds paths without checking its request, so this check
    // and the next must come before it.
    assertSafeIds(request.gameId, request.slotId, request.coreId);
    // Without a core, a netplay request would resolve to the single-player files of the same slot.
    assertNetplayCore(request);
    const slotFiles = await this.slots.findSlotFiles(request);
    // findSlotFiles returns paths even for an empty slot, so the state's presence has to be tested
    // here.
    if (!(await findFile(slotFiles.stateFilePath))) throw new Error("Save state slot is empty.");

    // One moment serves createdAt, updatedAt and the default title, so that the three agree.
    const createdAt = new Date();
    // For a netplay slot with the tags ["boss"], the normalizer receives ["netplay", "boss"]. The
    // default title steps in only when normalizeTitle returns null or undefined.
    const metadata: SaveStateLibraryEntryMetadata = {
      coreId: request.coreId ?? null,
      createdAt: createdAt.toISOString(),
      gameId: request.gameId,
      id: randomUUID(),
      notes: normalizeSaveStateLibraryNotes(request.notes),
      notesFormat: normalizeSaveStateLibraryNotesFormat(request.notesFormat),
      sourceSlotId: request.slotId,
      tags: normalizeSaveStateTags([
        ...(request.saveDataMode === "netplay" ? ["netplay"] : []),
        ...(request.tags ?? []),
      ]),
      title:
        normalizeTitle(request.title, saveStateTextLimits.title) ??
        createDefaultTitle(request.slotId, createdAt),
      updatedAt: createdAt.toISOString(),
    };
    const { previewFilePath, stateFilePath } = this.resolveFiles(metadata);
    return this.entries.create(metadata, "copy", async () => {
      await copyFile(slotFiles.stateFilePath, stateFilePath);
      if (await findFile(slotFiles.previewFilePath)) {
        // An entry can do without its preview, so a failed copy is ignored, while a failed state
        // copy above rejects the whole callback.
        await copyFile(slotFiles.previewFilePath, previewFilePath).catch(() => {});
      }
    });
  }

  listSaveStateLibrary({ gameId }: { gameId?: string | null } = {}) {
    return this.entries.list(gameId);
  }

  updateSaveStateLibraryEntry(
    request: EntryRequest & SaveStateLibraryEntryNotes,
  ): Promise<SaveStateLibraryEntry> {
    const { notes, notesFormat, tags, title } = request;
    // A field left undefined keeps its stored value, but null or an empty list goes through the
    // normalizer and replaces it. The title differs: when normalizeTitle returns nothing, the
    // stored title stays. updatedAt moves even if no other field was given.
    return this.entries.update(request, (stored) => ({
      ...stored,
      ...(notes !== undefined && { notes: normalizeSaveStateLibraryNotes(notes) }),
      ...(notesFormat !== undefined && {
        notesFormat: normalizeSaveStateLibraryNotesFormat(notesFormat),
      }),
      ...(tags !== undefined && { tags: normalizeSaveStateTags(tags) }),
      title: normalizeTitle(title, saveStateTextLimits.title) ?? stored.title,
      updatedAt: new Date().toISOString(),
    }));
  }

  deleteSaveStateLibraryEntry(request: EntryRequest): Promise<SaveStateLibraryEntry[]> {
    return this.entries.delete(request);
  }

  async revealSaveStateLibraryEntry(request: EntryRequest): Promise<void> {
    const { metadata } = await this.entries.require(request);
    shell.showItemInFolder(this.resolveFiles(metadata).stateFilePath);
  }

  async exportSaveStateLibraryEntry(
    request: EntryRequest & { gameTitle?: string | null },
  ): Promise<{ filePath: string | null }> {
    const { entry } = await this.entries.require(request);
    // describe computes these two fields from the files, so they stay out of the archive's
    // metadata. previewImageUrl still tells below whether there is a preview to pack.
    const { previewImageUrl, stateSizeBytes: _stateSizeBytes, ...metadata } = entry;
    const { previewFilePath, stateFilePath } = this.resolveFiles(entry);
    const { canceled, filePath } = await dialog.showSaveDialog({
      title: "Export Save State",
      defaultPath: `${sanitizeExportFileName(entry.title, "Retrovane Save State")}.rvsave`,
      filters: [archiveFilter],
    });
    if (canceled || !filePath) return { filePath: null };
    // The preview path becomes null when the entry has no preview. A gameTitle in the request wins
    // over the stored one, even if it is an empty string.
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
    // Destructuring an empty list leaves archiveFilePath undefined, which counts as a cancelled
    // dialog.
    if (canceled || !archiveFilePath) return { entry: null };

    const {
      metadata: archived,
      previewBytes,
      stateBytes,
    } = await this.archiveCodec.readArchive(archiveFilePath);
    // These ids come from the chosen file, and gameId becomes part of a path, so they are checked
    // before resolveFiles runs.
    assertSafeIds(archived.gameId, archived.sourceSlotId, archived.coreId);
    const importedAt = new Date().toISOString();
    // A fresh id and fresh times make the import an entry of its own: importing one archive twice
    // gives two entries.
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
      title: normalizeTitle(archived.title, saveStateTextLimits.title) ?? "Imported Save State",
      updatedAt: importedAt,
    };
    const { previewFilePath, stateFilePath } = this.resolveFiles(metadata);
    const entry = await this.entries.create(metadata, "import", async () => {
      // Unlike in a slot copy, a preview that can't be written makes this callback fail.
      await writeFile(stateFilePath, stateBytes);
      if (previewBytes) await writeFile(previewFilePath, previewBytes);
    });
    return { entry };
  }

  private async describe(
    metadata: SaveStateLibraryEntryMetadata,
  ): Promise<SaveStateLibraryEntry | null> {
    const files = this.resolveFiles(metadata);
    const state = await findFile(files.stateFilePath);
    // A record whose state file is gone yields null instead of an entry.
    if (!state) return null;
    const preview = await findFile(files.previewFilePath);
    const { gameId, id } = metadata;
    // The stored fields are spread first so that the ones below override them.
    return {
      ...metadata,
      coreId: metadata.coreId ?? null,
      gameTitle: metadata.gameTitle ?? null,
      previewImageUrl: preview
        ? createDesktopSaveStateLibraryPreviewUrl(gameId, id, createCacheKey(preview))
        : null,
      stateSizeBytes: state.size,
      tags: normalizeSaveStateTags(metadata.tags),
    };
  }

  private resolveFiles({ gameId, id }: { gameId: string; id: string }): SaveStateFiles {
    return {
      previewFilePath: this.paths.resolveSaveStateLibraryEntryPreviewFilePath(gameId, id),
      stateFilePath: this.paths.resolveSaveStateLibraryEntryStateFilePath(gameId, id),
    };
  }
}

function createDefaultTitle(slotId: string, createdAt: Date): string {
  // "slot-3" becomes "Slot 3", while an id without "slot-", such as "autosave", stays as it is.
  return `${slotId.replace("slot-", "Slot ")} - ${createdAt.toLocaleString()}`;
}

function assertSafeIds(gameId: string, entryOrSlotId: string, coreId?: string | null): void {
  // A missing core is replaced by a harmless word so that it passes the check. An empty string is
  // not replaced, because ?? reacts to null and undefined alone.
  const ids = [gameId, entryOrSlotId, coreId ?? "none"];
  if (!ids.every(isSafePathSegment)) throw new Error("Invalid save state library identifier.");
}
