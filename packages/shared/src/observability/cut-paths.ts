export type CutPaths = (text: string) => string;

const systemPathStarts = [
  "file:///(?:home|Users|tmp|var|mnt|media|run|opt|srv)/",
  String.raw`(?<=^|[\s"'(])/(?:home|Users|tmp|var|mnt|media|run|opt|srv)/`,
  String.raw`[A-Za-z]:\\+(?:Users|Windows|Program Files|ProgramData|Temp|tmp)\\`,
];

/**
 * Makes the function that takes paths out of texts which leave the computer. The private folders
 * are known by name, so they are found wherever they stand, with blanks and in any spelling.
 */
export function createPathCutter(privateFolders: readonly string[]): CutPaths {
  const folders = privateFolders.flatMap(patternOfFolder);
  const patterns = systemPathStarts.map((start) => patternOfPath(start, "gu"));
  if (folders.length > 0) patterns.unshift(patternOfPath(`(?:${folders.join("|")})`, "giu"));
  return (text) =>
    patterns.reduce(
      (rest, pattern) =>
        rest.replace(pattern, (found) => (/^file:/i.test(found) ? "file:///[path]" : "[path]")),
      text,
    );
}

/** A path ends at its closing quote; without one, at the last blank before which a folder ends. */
function patternOfPath(start: string, flags: string): RegExp {
  const quoted = String.raw`(?<=(["']))${start}[^\n]{0,1000}?(?=\1(?![\p{L}\p{N}]))`;
  const plain = String.raw`${start}[^\s"')<>]*(?:(?: [^\s"'():<>\\/]+)+[\\/][^\s"')<>]*)*`;
  return new RegExp(`${quoted}|${plain}`, flags);
}

function patternOfFolder(folder: string): string[] {
  const names = folder.split(/[\\/]+/).filter((name) => name !== "");
  const hasDrive = /^[A-Za-z]:$/.test(names[0] ?? "");
  // The root of a disk names nobody.
  if (names.length <= (hasDrive ? 1 : 0)) return [];
  const spelled = names.map((name) => `(?:${escaped(name)}|${escaped(encodeURI(name))})`);
  const root = hasDrive ? "" : String.raw`[\\/]+`;
  return [
    String.raw`(?<![\p{L}\p{N}_.~-])(?:file:/+)?${root}${spelled.join(String.raw`[\\/]+`)}(?![\p{L}\p{N}_-])`,
  ];
}

function escaped(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`);
}
