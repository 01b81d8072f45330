/*
 * Lists, deletes, reveals and exports the PNG screenshots of games, with the files on disk as the
 * only state. Ids from a request are checked as path segments before the path resolver turns them
 * into a file path. A listing goes from game folders to files to entries and drops what can't be
 * read; a deletion ends in a fresh listing of that game. An export settles the source file, the
 * variant and the rendered bytes first, then asks the user for a place, and only then writes.
 */
import { copyFile, mkdir, readdir, rm } from "node:fs/promises";
import path from "node:path";
import { replaceFileAtomically, writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import type {
  ScreenshotExportRequest,
  ScreenshotExportVariant,
  ScreenshotLibraryEntry,
} from "@retrovane/shared/emulation";
import { dialog, shell } from "electron";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import { collapseWhitespace, sanitizeExportFileName } from "../media/entry-texts.ts";
import {
  createCacheKey,
  listSubdirectoryNames,
  openDirectory,
  sortNewestFirst,
} from "../media/media-files.ts";
import { createDesktopScreenshotPreviewUrl } from "../media/media-urls.ts";

const screenshotFileExtension = ".png";
/**
 * This is 67,108,864 bytes, as the power binds before the product. An image of exactly this size
 * still passes.
 */
const maxRenderedScreenshotExportBytes = 64 * 1024 ** 2;
/**
 * Every PNG file begins with these eight bytes; the second to fourth spell "PNG" in ASCII.
 */
const pngSignature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

/**
 * The labels end up in export file names. The keys also serve at run time as the list of variants
 * that a request may ask for.
 */
const exportLabels: Record<ScreenshotExportVariant, string> = {
  original: "Screenshot",
  creatorImage: "Creator Screenshot",
  creatorThumbnail: "Creator Thumbnail",
};

interface ScreenshotRequest {
  gameId: string;
  screenshotId: string;
}

/** The folder of screenshots is the library; there is no record beside it. */
export class DesktopScreenshotLibraryService {
  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  /**
   * Without a game id, which includes null and an empty string, every game folder is listed. The
   * folder is created first, so that a library without captures gives an empty list instead of an
   * error.
   */
  async listScreenshots({ gameId }: { gameId?: string | null } = {}) {
    const { screenshotsDirectoryPath } = this.paths.getPaths();
    await mkdir(screenshotsDirectoryPath, { recursive: true });
    const gameIds = gameId ? [gameId] : await listSubdirectoryNames(screenshotsDirectoryPath);
    const screenshots = await Promise.all(gameIds.map((id) => this.listScreenshotsForGame(id)));
    return sortNewestFirst(screenshots.flat(), (screenshot) => screenshot.capturedAt);
  }

  async deleteScreenshot(request: ScreenshotRequest): Promise<ScreenshotLibraryEntry[]> {
    // With force, a file that is already gone counts as deleted, so a repeated request still gets
    // the current list. Other errors reach the caller.
    await rm(this.resolveFilePath(request), { force: true });
    return this.listScreenshots({ gameId: request.gameId });
  }

  async revealScreenshotInFolder(request: ScreenshotRequest): Promise<void> {
    const filePath = this.resolveFilePath(request);
    // Electron's call returns nothing, so a missing file has to be noticed before it.
    if (!(await findFile(filePath))) throw new Error("Screenshot file was not found.");
    shell.showItemInFolder(filePath);
  }

  async openScreenshotsFolder(): Promise<void> {
    await openDirectory(this.paths.getPaths().screenshotsDirectoryPath);
  }

  async exportScreenshot(request: ScreenshotExportRequest): Promise<{ filePath: string | null }> {
    const screenshotFilePath = this.resolveFilePath(request);
    const variant = resolveScreenshotExportVariant(request.exportVariant);
    const screenshot = await findFile(screenshotFilePath);
    // The file's modification time is needed for the suggested name, and a missing file should
    // fail before a dialog opens. The rendered bytes are checked ahead of the dialog for the same
    // reason.
    if (!screenshot) throw new Error("Screenshot file was not found.");
    const renderedPng =
      variant === "original" ? null : createRenderedPngBuffer(request.renderedPngBytes);

    const { canceled, filePath } = await dialog.showSaveDialog({
      title: variant === "original" ? "Export Screenshot" : "Export Creator Screenshot",
      defaultPath: createExportFileName(screenshot.mtime, variant, request),
      filters: [{ name: "PNG image", extensions: ["png"] }],
    });
    // Cancelling is a normal outcome: the caller gets a null path, not an error.
    if (canceled || !filePath) return { filePath: null };

    const targetFilePath = ensureScreenshotExtension(filePath);
    // The comparison needs the completed name: "shot" chosen beside the source "shot.png" becomes
    // "shot.png", which is the screenshot itself.
    const isScreenshotItself = path.resolve(targetFilePath) === path.resolve(screenshotFilePath);
    if (renderedPng) {
      // A rendered image would replace the capture it was made from, so this is refused. An
      // original exported onto itself needs no copying, and its path is returned as if it had been
      // written.
      if (isScreenshotItself) {
        throw new Error("Choose a different location for the rendered export.");
      }
      await writeFileAtomically(targetFilePath, renderedPng, { backup: false });
    } else if (!isScreenshotItself) {
      await replaceFileAtomically(targetFilePath, (temporaryPath) =>
        copyFile(screenshotFilePath, temporaryPath),
      );
    }
    return { filePath: targetFilePath };
  }

  private async listScreenshotsForGame(gameId: string): Promise<ScreenshotLibraryEntry[]> {
    // In a listing an unsuitable id means no screenshots, whereas resolveFilePath throws for it.
    if (!isSafePathSegment(gameId)) return [];
    // The id "screenshot" is a mere filler: only the folder of the resolved path is used, and no
    // such file has to exist.
    const directoryPath = path.dirname(this.paths.resolveScreenshotFilePath(gameId, "screenshot"));
    await mkdir(directoryPath, { recursive: true });
    // A folder that can't be read counts as empty. The extension has to match in case, so "a.PNG"
    // is left out.
    const fileNames = (await readdir(directoryPath).catch(() => []))
      .filter((fileName) => fileName.endsWith(screenshotFileExtension))
      .filter(isSafePathSegment);
    // Each file fails on its own: one that vanishes after the folder was read becomes null and is
    // filtered out, and the others stay.
    const screenshots = await Promise.all(
      fileNames.map((fileName) => this.readScreenshot(gameId, fileName).catch(() => null)),
    );
    return screenshots.filter((screenshot) => screenshot !== null);
  }

  private async readScreenshot(
    gameId: string,
    fileName: string,
  ): Promise<ScreenshotLibraryEntry | null> {
    // "Harbor.png" gives the id "Harbor", which later requests send back as their screenshotId.
    const id = fileName.slice(0, -screenshotFileExtension.length);
    const file = await findFile(this.paths.resolveScreenshotFilePath(gameId, id));
    if (!file) return null;
    // The capture time is the file's modification time, so changing the file also moves it in the
    // sorted list.
    return {
      capturedAt: file.mtime.toISOString(),
      fileName,
      gameId,
      id,
      imageUrl: createDesktopScreenshotPreviewUrl(gameId, fileName, createCacheKey(file)),
      sizeBytes: file.size,
    };
  }

  /**
   * Deleting, revealing and exporting all get their path here, so neither id reaches the path
   * resolver unchecked.
   */
  private resolveFilePath({ gameId, screenshotId }: ScreenshotRequest): string {
    if (!isSafePathSegment(gameId) || !isSafePathSegment(screenshotId)) {
      throw new Error("Invalid screenshot identifier.");
    }
    return this.paths.resolveScreenshotFilePath(gameId, screenshotId);
  }
}

/**
 * Only undefined falls back to "original"; null is looked up as a key and refused. Object.hasOwn
 * also refuses inherited names such as "toString".
 */
function resolveScreenshotExportVariant(
  variant: ScreenshotExportVariant = "original",
): ScreenshotExportVariant {
  if (!Object.hasOwn(exportLabels, variant)) throw new Error("Invalid screenshot export variant.");
  return variant;
}

function createRenderedPngBuffer(bytes: Uint8Array | ArrayBuffer | null | undefined): Uint8Array {
  if (!(bytes instanceof Uint8Array) && !(bytes instanceof ArrayBuffer)) {
    throw new Error("Rendered screenshot export was missing PNG data.");
  }
  // A Uint8Array is copied here, while an ArrayBuffer is only viewed and still shares its memory
  // with the caller.
  const png = new Uint8Array(bytes);
  // Eight bytes or fewer could hold no more than the signature, so the smallest length that passes
  // is nine.
  if (png.length <= pngSignature.length || png.length > maxRenderedScreenshotExportBytes) {
    throw new Error("Rendered screenshot PNG was not a valid size.");
  }
  if (!pngSignature.equals(png.subarray(0, pngSignature.length))) {
    throw new Error("Rendered screenshot export was not a PNG image.");
  }
  return png;
}

/**
 * Without a title, the id "Harbor_-_Night" gives "Harbor Night". An original captured at
 * 2026-01-02T03:04:05.678Z adds " Screenshot 2026-01-02T03-04-05Z.png": the time is in UTC, loses
 * its fraction, and has its colons replaced because Windows doesn't allow them in file names.
 */
export function createExportFileName(
  capturedAt: Date,
  variant: ScreenshotExportVariant,
  { gameTitle, screenshotId }: Pick<ScreenshotExportRequest, "gameTitle" | "screenshotId">,
): string {
  const title = gameTitle?.trim() || collapseWhitespace(screenshotId.replace(/[-_]+/g, " "));
  const stamp = capturedAt.toISOString().replace(/\.\d+/, "").replaceAll(":", "-");
  const suffix = ` ${exportLabels[variant]} ${stamp}${screenshotFileExtension}`;
  return sanitizeExportFileName(title, "Retrovane Screenshot", suffix);
}

/**
 * Case doesn't matter here, so "a.PNG" stays as it is, while "a.jpg" becomes "a.jpg.png".
 */
function ensureScreenshotExtension(filePath: string): string {
  const hasExtension = path.extname(filePath).toLowerCase() === screenshotFileExtension;
  return hasExtension ? filePath : `${filePath}${screenshotFileExtension}`;
}
