/*
 * Lets the user choose files on macOS by running a script for osascript, which prints one path per
 * line.
 */
import { runProgram } from "../run-program.ts";
import type { FileRequest } from "./file-request.ts";

/**
 * The request arrives as an argument and is parsed there, so quotes in a title can't break the
 * script. A filter with "*" lifts the restriction on types altogether. A single choice comes as
 * one path and several as a list, which flat() makes alike.
 */
const script = `function run([text]) {
  const { kind, title, folder, proposedName, allowsSeveral, filters } = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  const options = { withPrompt: title, defaultLocation: Path(folder) };
  if (kind === "save") {
    return String(app.chooseFileName({ ...options, defaultName: proposedName }));
  }
  options.multipleSelectionsAllowed = allowsSeveral;
  const types = filters.flatMap(({ extensions }) => extensions);
  if (types.length > 0 && !types.includes("*")) options.ofType = types;
  const chosen = kind === "folder" ? app.chooseFolder(options) : app.chooseFile(options);
  return [chosen].flat().join("\\n");
}`;

/** The script fails when the user cancels. */
export async function chooseOnMac(request: FileRequest): Promise<string[]> {
  // The exit code isn't looked at: a script that fails prints no path, and the list is empty.
  const { output } = await runProgram([
    "osascript",
    "-l",
    "JavaScript",
    "-e",
    script,
    JSON.stringify(request),
  ]);
  return output.split("\n").filter(Boolean);
}
