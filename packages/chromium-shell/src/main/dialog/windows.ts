/*
 * Lets the user choose files on Windows with the dialogs of Windows Forms, run by PowerShell. The
 * request goes in as JSON, and the chosen paths come out one per line.
 */
import { runProgram } from "../run-program.ts";
import type { FileRequest } from "./file-request.ts";
import { readJsonInput } from "./powershell.ts";

/** The request comes over standard input, so that nothing in it is taken for a command. */
const script = `
${readJsonInput("$request")}
Add-Type -AssemblyName System.Windows.Forms
if ($request.kind -eq 'folder') {
  $dialog = New-Object Windows.Forms.FolderBrowserDialog
  $dialog.Description = $request.title
  $dialog.SelectedPath = $request.folder
  if ($dialog.ShowDialog() -eq 'OK') { $dialog.SelectedPath }
  exit
}
if ($request.kind -eq 'save') { $dialog = New-Object Windows.Forms.SaveFileDialog }
else { $dialog = New-Object Windows.Forms.OpenFileDialog; $dialog.Multiselect = $request.allowsSeveral }
$dialog.Title = $request.title
$dialog.InitialDirectory = $request.folder
$dialog.FileName = $request.proposedName
$dialog.Filter = ($request.filters | ForEach-Object {
  $_.name + '|' + (($_.extensions | ForEach-Object { '*.' + $_ }) -join ';')
}) -join '|'
if ($dialog.ShowDialog() -eq 'OK') { $dialog.FileNames }
`;

/**
 * These dialogs need a single-threaded apartment, hence -STA. The script itself is constant;
 * whatever differs between calls is in the input.
 */
export async function chooseOnWindows(request: FileRequest): Promise<string[]> {
  const { output } = await runProgram(["powershell", "-NoProfile", "-STA", "-Command", script], {
    input: JSON.stringify(request),
  });
  // PowerShell ends its lines with CR and LF, and a CR left behind would become part of the path.
  // A cancelled dialog prints nothing, which gives an empty list.
  return output.split(/\r?\n/).filter(Boolean);
}
