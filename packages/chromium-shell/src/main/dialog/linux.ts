/*
 * Lets the user choose files on Linux with zenity or, where that can't be run, with kdialog. Both
 * commands are built from the same request and differ in how they separate the chosen paths.
 */
import path from "node:path";
import { runProgram } from "../run-program.ts";
import type { FileRequest } from "./file-request.ts";

/** No file name holds it, whereas each usual separator may well. */
const pathSeparator = "\u001f";

export async function chooseOnLinux(request: FileRequest): Promise<string[]> {
  for (const [command, separator] of [
    [createZenityCommand(request), pathSeparator],
    [createKdialogCommand(request), "\n"],
  ] as const) {
    const { exitCode, output } = await runProgram(command);
    // An exit code of null moves on to the next program. Any other code is final, even a failure,
    // since cancelling gives one too: its empty output becomes an empty list. Just one line break
    // is cut from the end, the one that the program adds.
    if (exitCode !== null) return output.replace(/\n$/, "").split(separator).filter(Boolean);
  }
  throw new Error("File dialogs need zenity or kdialog.");
}

/**
 * An empty proposedName leaves the separator at the end of the path, as in "/games/", which makes
 * zenity open that folder.
 */
function createZenityCommand(request: FileRequest): string[] {
  const { kind, title, folder, proposedName, allowsSeveral, filters } = request;
  return [
    "zenity",
    "--file-selection",
    `--title=${title}`,
    `--filename=${folder}${path.sep}${proposedName}`,
    `--separator=${pathSeparator}`,
    ...(kind === "folder" ? ["--directory"] : []),
    ...(kind === "save" ? ["--save", "--confirm-overwrite"] : []),
    ...(allowsSeveral ? ["--multiple"] : []),
    ...filters.map((filter) => `--file-filter=${filter.name} | ${toPatterns(filter.extensions)}`),
  ];
}

/**
 * --separate-output puts each path on its own line, which is why the caller splits this program's
 * output at line breaks.
 */
function createKdialogCommand(request: FileRequest): string[] {
  const { kind, title, folder, proposedName, allowsSeveral, filters } = request;
  const actions = {
    open: "--getopenfilename",
    folder: "--getexistingdirectory",
    save: "--getsavefilename",
  };
  const filter = filters.map(({ name, extensions }) => `${name} (${toPatterns(extensions)})`);
  return [
    "kdialog",
    "--title",
    title,
    ...(allowsSeveral ? ["--multiple", "--separate-output"] : []),
    actions[kind],
    path.join(folder, proposedName),
    ...(kind === "folder" || filters.length === 0 ? [] : [filter.join("\n")]),
  ];
}

/**
 * Patterns may be case-sensitive, so each extension is given in both spellings: "gb" becomes "*.gb
 * *.GB". "*" and "001" are the same in upper case, and the set removes the double.
 */
function toPatterns(extensions: string[]): string {
  const spellings = extensions.flatMap((extension) => [extension, extension.toUpperCase()]);
  const patterns = spellings.map((extension) => (extension === "*" ? "*" : `*.${extension}`));
  return [...new Set(patterns)].join(" ");
}
