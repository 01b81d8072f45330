import path from "node:path";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";

export const gameExtensions: ReadonlySet<string> = new Set(
  defaultPlatformDescriptors.flatMap((platform) => platform.fileExtensions),
);

/** Lower case, without the dot; empty for names like ".zip" and "readme". */
export function normalizeFileExtension(filePath: string): string {
  return path.extname(filePath).slice(1).toLowerCase();
}

/** True for files that may be a game of some console. */
export function hasGameExtension(filePath: string): boolean {
  return gameExtensions.has(normalizeFileExtension(filePath));
}
