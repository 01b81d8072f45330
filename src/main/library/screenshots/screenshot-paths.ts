/*
 * Names captures by title and local time, and lends each one a free path while it is written. The
 * allocator resolves the id to a path and numbers it until neither a file nor a running capture
 * has it. Its set of paths in use covers the time before a file exists.
 */
import { existsSync } from "node:fs";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { fitFileName, sanitizeTitleAsFileName } from "../managed/path-segments.ts";

/**
 * The suffix takes 35 characters, which leaves 85 for a title such as 110 times "x".
 */
const longestCaptureIdLength = 120;

/** The screenshot's file name without its extension; a long title is cut, never the date. */
export function createScreenshotCaptureId(capturedAt: Date, gameTitle: string): string {
  const suffix = ` - Screenshot - ${formatScreenshotCaptureDate(capturedAt)}`;
  return fitFileName(sanitizeTitleAsFileName(gameTitle), longestCaptureIdLength, suffix).trim();
}

function formatScreenshotCaptureDate(time: Date): string {
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  const date = [time.getMonth() + 1, time.getDate()].map(twoDigits);
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits);
  return `${[time.getFullYear(), ...date].join("-")} ${clock.join("-")}`;
}

/** Gives each capture a path of its own, also while an earlier one is still being written. */
export class ScreenshotPathAllocator {
  private readonly inUse = new Set<string>();

  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  async withFreePath(
    { gameId, title }: { gameId: string; title: string },
    capture: (screenshotFilePath: string) => Promise<void>,
  ): Promise<void> {
    const captureId = createScreenshotCaptureId(new Date(), title);
    const pathOf = (id: string) => this.paths.resolveScreenshotFilePath(gameId, id);
    let filePath = pathOf(captureId);
    // A second capture within the same second gets " (2)", a third " (3)". Nothing is awaited
    // between this check and the reservation, so two calls can't take the same path.
    for (let copy = 2; this.inUse.has(filePath) || existsSync(filePath); copy += 1) {
      filePath = pathOf(`${captureId} (${copy})`);
    }
    this.inUse.add(filePath);
    try {
      await capture(filePath);
    } finally {
      // A failed capture frees its path too; after a successful one the file itself keeps the path
      // taken.
      this.inUse.delete(filePath);
    }
  }
}
