import { randomUUID } from "node:crypto";
import { copyFile, mkdir, rm } from "node:fs/promises";
import path from "node:path";
import type {
  ClipLibraryEntry,
  ClipLibraryEntryMetadata,
  ClipLibraryEntryUpdate,
  ClipMode,
  RunnerActiveSession,
} from "@retrovane/shared/emulation";
import { dialog, shell } from "electron";
import {
  readJsonFile,
  replaceFileAtomically,
  writeFileAtomically,
} from "../../persistence/atomic-file.ts";
import { isRecord } from "../../settings/members.ts";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import {
  fitFileName,
  isSafePathSegment,
  sanitizeTitleAsFileName,
} from "../managed/path-segments.ts";
import {
  normalizeNotesFormat,
  normalizeTags,
  normalizeTitle,
  sanitizeExportFileName,
  trimToLength,
} from "../media/entry-texts.ts";
import {
  createCacheKey,
  gamesAtOnce,
  listSubdirectoryNames,
  openDirectory,
  readEntryDirectories,
  sortNewestFirst,
} from "../media/media-files.ts";
import {
  createDesktopClipLibraryThumbnailUrl,
  createDesktopClipLibraryVideoUrl,
} from "../media/media-urls.ts";
import { mapSideBySide } from "../scan/map-side-by-side.ts";

const videoExtension = ".mp4";
const maxTitleLength = 120;
const maxVideoBaseNameLength = 120;
const maxNotesLength = 2000;
const maxExternalLinkLength = 500;

interface EntryRequest {
  entryId: string;
  gameId: string;
}

/** The folder of a clip that the runner is about to write. */
export interface PendingClipLibraryEntry {
  discard(): Promise<void>;
  entryId: string;
  metadataFilePath: string;
  outputFilePath: string;
  thumbnailFilePath: string;
  writeMetadata(durationSeconds: number): Promise<ClipLibraryEntry>;
}

export class DesktopClipLibraryService {
  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  async createPendingEntry(
    session: RunnerActiveSession,
    mode: ClipMode,
  ): Promise<PendingClipLibraryEntry> {
    const { gameId } = session;
    const entryId = randomUUID();
    const createdAt = new Date();
    const videoFileName = createClipLibraryVideoFileName(session.title, mode, createdAt);
    const directoryPath = this.paths.resolveClipLibraryEntryDirectoryPath(gameId, entryId);
    await mkdir(directoryPath, { recursive: true });
    return {
      discard: () => rm(directoryPath, { force: true, recursive: true }),
      entryId,
      metadataFilePath: this.paths.resolveClipLibraryEntryMetadataFilePath(gameId, entryId),
      outputFilePath: this.paths.resolveClipLibraryEntryVideoFilePath(
        gameId,
        entryId,
        videoFileName,
      ),
      thumbnailFilePath: this.paths.resolveClipLibraryEntryThumbnailFilePath(gameId, entryId),
      writeMetadata: (durationSeconds) =>
        this.writeMetadata(
          {
            coreId: session.coreId,
            createdAt: createdAt.toISOString(),
            durationSeconds: Math.max(0, durationSeconds),
            externalLink: "",
            gameId,
            gameTitle: session.title,
            id: entryId,
            mode,
            notes: "",
            notesFormat: "plainText",
            platformId: session.platformId,
            tags: [],
            title: `${session.title} ${createModeLabel(mode)} - ${createdAt.toLocaleString()}`,
            updatedAt: createdAt.toISOString(),
            videoFileName,
          },
          "Clip library entry could not be read after capture.",
        ),
    };
  }

  async deleteClipLibraryEntry({ entryId, gameId }: EntryRequest): Promise<ClipLibraryEntry[]> {
    assertSafeEntry(gameId, entryId);
    const directoryPath = this.paths.resolveClipLibraryEntryDirectoryPath(gameId, entryId);
    await rm(directoryPath, { force: true, recursive: true });
    return this.listClipLibrary({ gameId });
  }

  async exportClipLibraryEntry(request: EntryRequest): Promise<{ filePath: string | null }> {
    const { metadata, videoFilePath } = await this.requireVideo(request);
    const { canceled, filePath } = await dialog.showSaveDialog({
      title: "Export Clip",
      defaultPath: `${sanitizeExportFileName(metadata.title, "Retrovane Clip")}${videoExtension}`,
      filters: [{ name: "MP4 video", extensions: ["mp4"] }],
    });
    if (canceled || !filePath) return { filePath: null };
    const hasExtension = path.extname(filePath).toLowerCase() === videoExtension;
    const targetFilePath = hasExtension ? filePath : `${filePath}${videoExtension}`;
    if (path.resolve(targetFilePath) !== path.resolve(videoFilePath)) {
      await replaceFileAtomically(targetFilePath, (temporaryPath) =>
        copyFile(videoFilePath, temporaryPath),
      );
    }
    return { filePath: targetFilePath };
  }

  async listClipLibrary({ gameId }: { gameId?: string | null } = {}): Promise<ClipLibraryEntry[]> {
    const { clipsDirectoryPath } = this.paths.getPaths();
    await mkdir(clipsDirectoryPath, { recursive: true });
    // Folders with a leading dot hold the runner's recording cache.
    const gameIds = gameId
      ? [gameId]
      : (await listSubdirectoryNames(clipsDirectoryPath)).filter((name) => !name.startsWith("."));
    const entries = await mapSideBySide(gameIds, gamesAtOnce, (id) => this.listEntriesForGame(id));
    return sortNewestFirst(entries.flat(), (entry) => entry.createdAt);
  }

  async openClipsFolder(): Promise<void> {
    await openDirectory(this.paths.getPaths().clipsDirectoryPath);
  }

  async revealClipLibraryEntry(request: EntryRequest): Promise<void> {
    const { videoFilePath } = await this.requireVideo(request);
    shell.showItemInFolder(videoFilePath);
  }

  async updateClipLibraryEntry(request: ClipLibraryEntryUpdate): Promise<ClipLibraryEntry> {
    const { entryId, externalLink, gameId, notes, notesFormat, tags, title } = request;
    assertSafeEntry(gameId, entryId);
    const stored = await this.readEntryMetadata(gameId, entryId);
    const metadata: ClipLibraryEntryMetadata = {
      ...stored,
      ...(externalLink !== undefined && {
        externalLink: trimToLength(externalLink, maxExternalLinkLength),
      }),
      ...(notes !== undefined && { notes: trimToLength(notes, maxNotesLength) }),
      ...(notesFormat !== undefined && { notesFormat: normalizeNotesFormat(notesFormat) }),
      ...(tags !== undefined && { tags: normalizeTags(tags) }),
      title: normalizeTitle(title, maxTitleLength) ?? stored.title,
      updatedAt: new Date().toISOString(),
    };
    return this.writeMetadata(metadata, "Clip library entry could not be read after update.");
  }

  private async listEntriesForGame(gameId: string): Promise<ClipLibraryEntry[]> {
    if (!isSafePathSegment(gameId)) return [];
    const gameDirectoryPath = path.dirname(
      this.paths.resolveClipLibraryEntryDirectoryPath(gameId, "entry"),
    );
    return readEntryDirectories(gameDirectoryPath, (entryId) => this.readEntry(gameId, entryId));
  }

  private async readEntry(gameId: string, entryId: string): Promise<ClipLibraryEntry | null> {
    if (!isSafePathSegment(gameId) || !isSafePathSegment(entryId)) return null;
    const metadata = await this.readEntryMetadata(gameId, entryId).catch(() => null);
    const video = metadata && (await findFile(this.resolveEntryVideoFilePath(metadata)));
    if (!video) return null;
    const thumbnail = await findFile(
      this.paths.resolveClipLibraryEntryThumbnailFilePath(gameId, entryId),
    );
    return {
      ...metadata,
      clipUrl: createDesktopClipLibraryVideoUrl(
        gameId,
        entryId,
        metadata.videoFileName,
        createCacheKey(video),
      ),
      sizeBytes: video.size,
      tags: normalizeTags(metadata.tags),
      thumbnailUrl: thumbnail
        ? createDesktopClipLibraryThumbnailUrl(gameId, entryId, createCacheKey(thumbnail))
        : null,
    };
  }

  private async readEntryMetadata(
    gameId: string,
    entryId: string,
  ): Promise<ClipLibraryEntryMetadata> {
    const filePath = this.paths.resolveClipLibraryEntryMetadataFilePath(gameId, entryId);
    const stored = await readJsonFile(filePath).catch(() => null);
    const isEntry =
      isRecord(stored) &&
      stored.id === entryId &&
      stored.gameId === gameId &&
      isSafeClipVideoFileName(stored.videoFileName);
    if (!isEntry) throw new Error("Clip library entry was not found.");
    const metadata = stored as unknown as ClipLibraryEntryMetadata;
    return {
      ...metadata,
      notes: trimToLength(metadata.notes, maxNotesLength),
      notesFormat: normalizeNotesFormat(metadata.notesFormat),
    };
  }

  private async requireVideo({ entryId, gameId }: EntryRequest) {
    assertSafeEntry(gameId, entryId);
    const metadata = await this.readEntryMetadata(gameId, entryId);
    const videoFilePath = this.resolveEntryVideoFilePath(metadata);
    if (!(await findFile(videoFilePath))) throw new Error("Clip file was not found.");
    return { metadata, videoFilePath };
  }

  private async writeMetadata(
    metadata: ClipLibraryEntryMetadata,
    unreadableMessage: string,
  ): Promise<ClipLibraryEntry> {
    const { gameId, id } = metadata;
    await writeFileAtomically(
      this.paths.resolveClipLibraryEntryMetadataFilePath(gameId, id),
      JSON.stringify(metadata, null, 2),
      { backup: false },
    );
    const entry = await this.readEntry(gameId, id);
    if (!entry) throw new Error(unreadableMessage);
    return entry;
  }

  private resolveEntryVideoFilePath(metadata: ClipLibraryEntryMetadata): string {
    return this.paths.resolveClipLibraryEntryVideoFilePath(
      metadata.gameId,
      metadata.id,
      metadata.videoFileName,
    );
  }
}

export function createClipLibraryVideoFileName(
  gameTitle: string,
  mode: ClipMode,
  createdAt: Date,
): string {
  const name = `${gameTitle} - ${createModeLabel(mode)} - ${formatClipVideoDate(createdAt)}`;
  // The cut may leave a dot, which would join the extension's.
  const baseName = fitFileName(sanitizeTitleAsFileName(name), maxVideoBaseNameLength).replace(
    /[.\s]+$/,
    "",
  );
  return `${baseName || "Retrovane Clip"}${videoExtension}`;
}

function createModeLabel(mode: ClipMode): string {
  return mode === "replay" ? "Replay" : "Recording";
}

function formatClipVideoDate(date: Date): string {
  const twoDigits = (part: number) => String(part).padStart(2, "0");
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())];
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits);
  return `${day.join("-")} ${time.join("-")}`;
}

function isSafeClipVideoFileName(fileName: unknown): boolean {
  return isSafePathSegment(fileName) && fileName.endsWith(videoExtension);
}

function assertSafeEntry(gameId: string, entryId: string): void {
  if (!isSafePathSegment(gameId) || !isSafePathSegment(entryId)) {
    throw new Error("Invalid clip library identifier.");
  }
}
