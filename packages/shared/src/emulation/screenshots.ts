export interface ScreenshotLibraryEntry {
  capturedAt: string;
  fileName: string;
  gameId: string;
  id: string;
  imageUrl: string;
  sizeBytes: number;
}

/** "original" copies the file; the page renders the other two and sends their bytes along. */
export type ScreenshotExportVariant = "original" | "creatorImage" | "creatorThumbnail";

export interface ScreenshotExportRequest {
  exportVariant?: ScreenshotExportVariant;
  gameId: string;
  gameTitle?: string | null;
  renderedPngBytes?: Uint8Array | ArrayBuffer | null;
  screenshotId: string;
}
