/*
 * Stores cover images from disk, from the web or from memory in the managed artwork folder, and
 * returns the address under which the page can show them. Both import paths end in
 * importArtworkBytes, which names the file and writes it. Because the name depends on the content,
 * importing the same image for the same game again writes to the same file.
 */
import { readFile, rm } from "node:fs/promises";
import path from "node:path";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { createDesktopArtworkAssetUrl } from "../media/media-urls.ts";
import { downloadArtwork } from "./artwork-download.ts";
import { createArtworkFileName } from "./artwork-image.ts";

export interface ArtworkAssetUrlImportRequest {
  libraryGameId: string;
  sourceUrl: string;
}

export interface ArtworkAssetImportRequest {
  libraryGameId: string;
  sourceFilePath: string;
  /** Counts before the file when it isn't empty. */
  sourceUrl?: string;
}

export interface ArtworkAssetImportResult {
  coverAssetUrl: string;
}

/** Copies images into the managed library. Making one a game's cover is up to the caller. */
export class DesktopArtworkAssetImporter {
  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {}

  async importArtworkAsset({
    libraryGameId,
    sourceFilePath,
    sourceUrl,
  }: ArtworkAssetImportRequest): Promise<ArtworkAssetImportResult> {
    // A failed download is passed on to the caller; the source file isn't tried in its place.
    if (sourceUrl) return this.importArtworkAssetFromUrl({ libraryGameId, sourceUrl });
    const bytes = await readFile(sourceFilePath);
    return this.importArtworkBytes(libraryGameId, sourceFilePath, bytes);
  }

  async importArtworkAssetFromUrl({
    libraryGameId,
    sourceUrl,
  }: ArtworkAssetUrlImportRequest): Promise<ArtworkAssetImportResult> {
    const { bytes, extension } = await downloadArtwork(sourceUrl);
    // Only the extension of this made-up name has an effect on the stored name.
    return this.importArtworkBytes(libraryGameId, `remote-artwork.${extension}`, bytes);
  }

  /** For a cover that no game took. */
  async deleteArtworkAsset(coverAssetUrl: string): Promise<void> {
    const fileName = decodeURIComponent(path.posix.basename(coverAssetUrl));
    const { artworkDirectoryPath } = this.pathResolver.getPaths();
    // The base name is taken again after decoding, because decoding can bring out new separators:
    // "..%2Fa.png" becomes "../a.png" and then "a.png". This keeps the deletion inside the artwork
    // folder. A file that is already gone is no error.
    await rm(path.join(artworkDirectoryPath, path.basename(fileName)), { force: true });
  }

  async importArtworkBytes(
    libraryGameId: string,
    sourceName: string,
    bytes: Uint8Array,
  ): Promise<ArtworkAssetImportResult> {
    const fileName = createArtworkFileName(libraryGameId, sourceName, bytes);
    const filePath = path.join(this.pathResolver.getPaths().artworkDirectoryPath, fileName);
    // Written as a whole or not at all, so no half-written image stands under the final name.
    await writeFileAtomically(filePath, bytes, { backup: false });
    return { coverAssetUrl: createDesktopArtworkAssetUrl(fileName) };
  }
}
