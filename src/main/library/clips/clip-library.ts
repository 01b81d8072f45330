/*
 * Keeps recorded clips on disk, a folder for each, with the video, its record and perhaps a
 * thumbnail. A capture has two steps: createPendingEntry makes the folder and hands out the paths
 * to write to, then writeMetadata stores the record or discard removes the folder. The shared
 * EntryLibrary does the work on records and is given two hooks: normalizeMetadata checks what was
 * stored, and describe adds what is read from the files, such as size and URLs. A record whose
 * video is gone does not count as a clip.
 */
import { randomUUID } from "node:crypto";
import { copyFile, mkdir, rm } from "node:fs/promises";
import path from "node:path";
import { replaceFileAtomically } from "@retrovane/node-kit/atomic-file";
import {
  type ClipLibraryEntry,
  type ClipLibraryEntryMetadata,
  type ClipLibraryEntryUpdate,
  type ClipMode,
  clipTextLimits,
  type RunnerActiveSession,
} from "@retrovane/shared/emulation";
import { dialog, shell } from "electron";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import {
  fitFileName,
  isSafePathSegment,
  sanitizeTitleAsFileName,
} from "../managed/path-segments.ts";
import { EntryLibrary, type EntryRequest } from "../media/entry-library.ts";
import {
  normalizeSaveStateLibraryNotesFormat,
  normalizeTags,
  normalizeTitle,
  sanitizeExportFileName,
  trimToLength,
} from "../media/entry-texts.ts";
import { createCacheKey, openDirectory } from "../media/media-files.ts";
import {
  createDesktopClipLibraryThumbnailUrl,
  createDesktopClipLibraryVideoUrl,
} from "../media/media-urls.ts";

const videoExtension = ".mp4";
/**
 * Counts the name without its extension, so a full name has at most 124 characters.
 */
const maxVideoBaseNameLength = 120;

/** The folder of a clip that the runner is about to write. */
export interface PendingClipLibraryEntry {
  /**
   * Removes the folder with whatever was written so far, and may be called again afterwards.
   */
  discard(): Promise<void>;
  entryId: string;
  metadataFilePath: string;
  outputFilePath: string;
  /**
   * A thumbnail is optional: without a file here the clip's thumbnailUrl is null.
   */
  thumbnailFilePath: string;
  /**
   * Call this once the video is complete at outputFilePath; it rejects when no file is found
   * there.
   */
  writeMetadata(durationSeconds: number): Promise<ClipLibraryEntry>;
}

export class DesktopClipLibraryService {
  /**
   * The first type is what metadata.json holds, the second what callers get, with sizes and URLs
   * added.
   */
  private readonly entries: EntryLibrary<ClipLibraryEntryMetadata, ClipLibraryEntry>;

  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {
    this.entries = new EntryLibrary({
      describe: (metadata) => this.describe(metadata),
      fileName: "Clip file",
      name: "Clip library",
      normalize: normalizeMetadata,
      resolveMetadataFilePath: (gameId, entryId) =>
        paths.resolveClipLibraryEntryMetadataFilePath(gameId, entryId),
      // A function rather than a fixed path, so the folder is looked up when it is needed.
      resolveRootDirectoryPath: () => paths.getPaths().clipsDirectoryPath,
      // Clips are ordered by when they were captured, so editing one doesn't move it in the list.
      timeOf: (entry) => entry.createdAt,
    });
  }

  /**
   * The folder exists as soon as this resolves, while the record is written only by writeMetadata.
   * The caller therefore has to finish with either writeMetadata or discard, or the folder stays
   * without a record.
   */
  async createPendingEntry(
    session: RunnerActiveSession,
    mode: ClipMode,
  ): Promise<PendingClipLibraryEntry> {
    const { gameId } = session;
    const entryId = randomUUID();
    // Taken once, so that the file name, the title and both dates of the record agree. It is the
    // time at which the entry was requested, not the end of the recording.
    const createdAt = new Date();
    const videoFileName = createClipLibraryVideoFileName(session.title, mode, createdAt);
    const directoryPath = this.paths.resolveClipLibraryEntryDirectoryPath(gameId, entryId);
    await mkdir(directoryPath, { recursive: true });
    return {
      // With force a folder that is already gone is no error.
      discard: () => rm(directoryPath, { force: true, recursive: true }),
      entryId,
      metadataFilePath: this.paths.resolveClipLibraryEntryMetadataFilePath(gameId, entryId),
      outputFilePath: this.paths.resolveClipLibraryEntryVideoFilePath(
        gameId,
        entryId,
        videoFileName,
      ),
      thumbnailFilePath: this.paths.resolveClipLibraryEntryThumbnailFilePath(gameId, entryId),
      // The ids and the file name are those from which the paths above were made, so the record
      // matches its folder. A negative duration is stored as 0.
      writeMetadata: (durationSeconds) =>
        this.entries.write(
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
          "capture",
        ),
    };
  }

  deleteClipLibraryEntry(request: EntryRequest): Promise<ClipLibraryEntry[]> {
    return this.entries.delete(request);
  }

  /**
   * Resolves to a null path when the user cancels. An unknown clip, or one without its video,
   * rejects before the dialog opens.
   */
  async exportClipLibraryEntry(request: EntryRequest): Promise<{ filePath: string | null }> {
    const { metadata } = await this.entries.require(request);
    const videoFilePath = this.resolveVideoFilePath(metadata);
    const { canceled, filePath } = await dialog.showSaveDialog({
      title: "Export Clip",
      defaultPath: `${sanitizeExportFileName(metadata.title, "Retrovane Clip")}${videoExtension}`,
      filters: [{ name: "MP4 video", extensions: ["mp4"] }],
    });
    if (canceled || !filePath) return { filePath: null };
    // "copy.MP4" stays as it is, while "copy" becomes "copy.mp4" and "copy.avi" becomes
    // "copy.avi.mp4".
    const hasExtension = path.extname(filePath).toLowerCase() === videoExtension;
    const targetFilePath = hasExtension ? filePath : `${filePath}${videoExtension}`;
    // The user may pick the clip's own file. There is nothing to copy then, and the path is
    // reported as for other exports.
    if (path.resolve(targetFilePath) !== path.resolve(videoFilePath)) {
      // The copy is made under a temporary path and takes the target's place only when complete,
      // so a full disk leaves an older export untouched.
      await replaceFileAtomically(targetFilePath, (temporaryPath) =>
        copyFile(videoFilePath, temporaryPath),
      );
    }
    return { filePath: targetFilePath };
  }

  /**
   * Without a gameId the clips of all games are listed.
   */
  listClipLibrary({ gameId }: { gameId?: string | null } = {}): Promise<ClipLibraryEntry[]> {
    return this.entries.list(gameId);
  }

  async openClipsFolder(): Promise<void> {
    await openDirectory(this.paths.getPaths().clipsDirectoryPath);
  }

  async revealClipLibraryEntry(request: EntryRequest): Promise<void> {
    const { metadata } = await this.entries.require(request);
    shell.showItemInFolder(this.resolveVideoFilePath(metadata));
  }

  /**
   * A field that is undefined stays as stored, whereas null goes through the same normalizing as a
   * value and empties the field. The title is the exception: it keeps the stored text when nothing
   * usable is given.
   */
  updateClipLibraryEntry(request: ClipLibraryEntryUpdate): Promise<ClipLibraryEntry> {
    const { externalLink, notes, notesFormat, tags, title } = request;
    // Spreading false adds no properties, which is how a field left out of the request keeps its
    // stored value. updatedAt moves on even when the request names no field.
    return this.entries.update(request, (stored) => ({
      ...stored,
      ...(externalLink !== undefined && {
        externalLink: trimToLength(externalLink, clipTextLimits.externalLink),
      }),
      ...(notes !== undefined && { notes: trimToLength(notes, clipTextLimits.notes) }),
      ...(notesFormat !== undefined && {
        notesFormat: normalizeSaveStateLibraryNotesFormat(notesFormat),
      }),
      ...(tags !== undefined && { tags: normalizeTags(tags) }),
      title: normalizeTitle(title, clipTextLimits.title) ?? stored.title,
      updatedAt: new Date().toISOString(),
    }));
  }

  /**
   * Returns null when the video is gone, so the record yields no clip; a lost thumbnail only costs
   * its URL.
   */
  private async describe(metadata: ClipLibraryEntryMetadata): Promise<ClipLibraryEntry | null> {
    const { gameId, id, videoFileName } = metadata;
    const video = await findFile(this.resolveVideoFilePath(metadata));
    if (!video) return null;
    const thumbnail = await findFile(
      this.paths.resolveClipLibraryEntryThumbnailFilePath(gameId, id),
    );
    // The size and the keys in the URLs come from the files as they are now, not from the record.
    // Tags are normalized here because normalizeMetadata passes them on as stored.
    return {
      ...metadata,
      clipUrl: createDesktopClipLibraryVideoUrl(gameId, id, videoFileName, createCacheKey(video)),
      sizeBytes: video.size,
      tags: normalizeTags(metadata.tags),
      thumbnailUrl: thumbnail
        ? createDesktopClipLibraryThumbnailUrl(gameId, id, createCacheKey(thumbnail))
        : null,
    };
  }

  private resolveVideoFilePath({ gameId, id, videoFileName }: ClipLibraryEntryMetadata): string {
    return this.paths.resolveClipLibraryEntryVideoFilePath(gameId, id, videoFileName);
  }
}

/**
 * The video's name becomes part of a path, so a record with a name like "../video.mp4" is rejected
 * as a whole by returning null. The cast itself checks nothing at run time.
 */
function normalizeMetadata(stored: Record<string, unknown>): ClipLibraryEntryMetadata | null {
  if (!isSafeClipVideoFileName(stored.videoFileName)) return null;
  const metadata = stored as unknown as ClipLibraryEntryMetadata;
  return {
    ...metadata,
    notes: trimToLength(metadata.notes, clipTextLimits.notes),
    notesFormat: normalizeSaveStateLibraryNotesFormat(metadata.notesFormat),
  };
}

/**
 * The title stands first, so a long one pushes the mode and the date out: 200 letters leave 120 of
 * them and no date. Two clips may then share a file name, which does no harm as each has its own
 * folder.
 */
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

/**
 * A mode other than "replay" is labelled as a recording, "manual" for instance.
 */
function createModeLabel(mode: ClipMode): string {
  return mode === "replay" ? "Replay" : "Recording";
}

/**
 * Uses local time, and hyphens in place of colons, which Windows doesn't allow in file names.
 * 9:05:01 on 7 March 2026 gives "2026-03-07 09-05-01".
 */
function formatClipVideoDate(date: Date): string {
  const twoDigits = (part: number) => String(part).padStart(2, "0");
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())];
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits);
  return `${day.join("-")} ${time.join("-")}`;
}

/**
 * The name must be a single path segment ending in lower-case ".mp4", the form that
 * createClipLibraryVideoFileName gives it. The first check also narrows the unknown value to a
 * string for the second.
 */
function isSafeClipVideoFileName(fileName: unknown): boolean {
  return isSafePathSegment(fileName) && fileName.endsWith(videoExtension);
}
