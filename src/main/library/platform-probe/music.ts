import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";

const musicExtensions = new Set("aac aif aiff flac m4a mp3 ogg opus wav wma".split(" "));

/** True for the sheet of an album: a game's disc has data besides its music. */
export function isMusicSheet(cueText: string): boolean {
  const trackTypes = [...cueText.matchAll(/^[ \t]*TRACK[ \t]+\d+[ \t]+(\w+)/gim)];
  return trackTypes.length > 0 && trackTypes.every(([, type]) => /^audio$/i.test(type ?? ""));
}

export function isMusicPlaylist(referencePaths: readonly string[]): boolean {
  return referencePaths.length > 0 && referencePaths.every(isMusicFilePath);
}

export function isMusicFilePath(filePath: string): boolean {
  return musicExtensions.has(normalizeFileExtension(filePath));
}
