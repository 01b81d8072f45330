export type CutPaths = (text: string) => string;

const systemPathStarts = [
  "file:///(?:home|Users|tmp|var|mnt|media|run|opt|srv)/",
  String.raw`(?<=^|[\s"'(])/(?:home|Users|tmp|var|mnt|media|run|opt|srv)/`,
  String.raw`[A-Za-z]:\\+(?:Users|Windows|Program Files|ProgramData|Temp|tmp)\\`,
];

export interface KnownFolders {
  /** The program's own files: where they lie is cut, but not which of them is meant. */
  application: string;
  /** Their names can tell who uses the computer. */
  private: readonly string[];
}

/**
 * Makes the function that takes paths out of texts which leave the computer. The known folders are
 * found first, wherever they stand, with blanks and in any spelling.
 */
export function createPathCutter(knownFolders?: KnownFolders): CutPaths {
  const application = patternsOfFolders([knownFolders?.application ?? ""]).map(
    (folder) => new RegExp(String.raw`${folder}([\\/][^\s"'()<>]*)?`, "giu"),
  );
  const folders = patternsOfFolders(knownFolders?.private ?? []);
  const paths = [
    ...folders.map((folder) => patternOfPath(folder, "giu")),
    ...systemPathStarts.map((start) => patternOfPath(start, "gu")),
  ];
  return (text) => {
    let rest = text;
    for (const pattern of application) rest = rest.replace(pattern, nameApplicationFile);
    for (const pattern of paths) rest = rest.replace(pattern, cutPath);
    return rest;
  };
}

function nameApplicationFile(_found: string, file = ""): string {
  return `app://${file.replaceAll("\\", "/")}`;
}

function cutPath(found: string): string {
  return /^file:/i.test(found) ? "file:///[path]" : "[path]";
}

/** Doubled in texts within texts. Without a limit, a long row of them takes seconds. */
const separator = String.raw`[\\/]{1,8}`;

/** A path ends at its closing quote; without one, at the last blank before which a folder ends. */
function patternOfPath(start: string, flags: string): RegExp {
  const quoted = String.raw`(?<=(["']))${start}[^\n]{0,1000}?(?=\1(?![\p{L}\p{N}]))`;
  const plain = String.raw`${start}[^\s"')<>]*(?:(?: [^\s"'():<>\\/]+)+[\\/][^\s"')<>]*)*`;
  return new RegExp(`${quoted}|${plain}`, flags);
}

function patternsOfFolders(folders: readonly string[]): string[] {
  return folders.flatMap((folder) => {
    const names = folder.split(/[\\/]+/).filter((name) => name !== "");
    const hasDrive = /^[A-Za-z]:$/.test(names[0] ?? "");
    // The root of a disk names nobody.
    if (names.length <= (hasDrive ? 1 : 0)) return [];
    const spelled = names.map((name) => `(?:${escaped(name)}|${escaped(encodeURI(name))})`);
    const path = (hasDrive ? "" : separator) + spelled.join(separator);
    return [String.raw`(?<![\p{L}\p{N}_.~-])(?:file:/{1,8})?${path}(?![\p{L}\p{N}_-])`];
  });
}

function escaped(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`);
}
