import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";

export const gameExtensions: ReadonlySet<string> = new Set(
  defaultPlatformDescriptors.flatMap((platform) => platform.fileExtensions),
);

/** True for files that may be a game of some console. */
export function hasGameExtension(filePath: string): boolean {
  return gameExtensions.has(normalizeFileExtension(filePath));
}
