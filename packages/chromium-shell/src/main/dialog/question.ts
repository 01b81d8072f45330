/*
 * Asks a question with a row of buttons, using whatever the system has for it: a list on macOS, a
 * form made by PowerShell on Windows, zenity or kdialog elsewhere. Each of them prints the label
 * of the chosen button, so the caller needs no knowledge of which one ran.
 */
import { runProgram } from "../run-program.ts";
import { readJsonInput } from "./powershell.ts";

interface Question {
  title: string;
  message: string;
  detail: string;
  buttons: string[];
}

/** Gives the label of the button that was pressed; nothing when the question was closed. */
export async function ask(question: Question): Promise<string> {
  // Commands are tried in order until one gives an exit code. macOS and Windows have a single one,
  // and there is no second try.
  const commands = {
    darwin: [createMacCommand(question)],
    win32: [["powershell", "-NoProfile", "-STA", "-Command", windowsScript]],
  }[process.platform as string] ?? [createZenityCommand(question), createKdialogCommand(question)];
  for (const command of commands) {
    // Only the PowerShell script reads the question from its input; the other commands carry it in
    // their arguments.
    const { exitCode, output } = await runProgram(command, { input: JSON.stringify(question) });
    if (exitCode !== null) return output.trim();
  }
  throw new Error("Dialogs need zenity or kdialog.");
}

/**
 * --switch removes zenity's own buttons, so only the given ones remain, and zenity prints the
 * label of the one pressed. --no-markup keeps a "<b>" in the message as text.
 */
function createZenityCommand({ title, message, detail, buttons }: Question): string[] {
  return [
    "zenity",
    "--question",
    "--no-markup",
    "--switch",
    `--title=${title}`,
    `--text=${message}\n\n${detail}`,
    ...buttons.map((button) => `--extra-button=${button}`),
  ];
}

function createKdialogCommand({ title, message, detail, buttons }: Question): string[] {
  // kdialog's menu takes pairs of a tag and a text, and prints the tag. Using the label for both
  // gives back the label: "US", "US", "Europe", "Europe".
  const items = buttons.flatMap((button) => [button, button]);
  return ["kdialog", "--title", title, "--menu", `${message}\n\n${detail}`, ...items];
}

function createMacCommand(question: Question): string[] {
  return ["osascript", "-l", "JavaScript", "-e", macScript, JSON.stringify(question)];
}

/**
 * chooseFromList gives false when cancelled and a list otherwise, even for one choice.
 */
const macScript = `function run([text]) {
  const { title, message, detail, buttons } = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  const withPrompt = message + "\\n\\n" + detail;
  const chosen = app.chooseFromList(buttons, { withTitle: title, withPrompt });
  return chosen ? chosen[0] : "";
}`;

/**
 * Each button leaves its text in the form's Tag before closing it. Closing the form by other means
 * leaves the Tag empty, so no label is printed.
 */
const windowsScript = `
${readJsonInput("$question")}
Add-Type -AssemblyName System.Windows.Forms
$form = New-Object Windows.Forms.Form
$form.Text = $question.title
$form.AutoSize = $true
$form.StartPosition = 'CenterScreen'
$panel = New-Object Windows.Forms.FlowLayoutPanel
$panel.AutoSize = $true
$panel.FlowDirection = 'TopDown'
$text = New-Object Windows.Forms.Label
$text.AutoSize = $true
$text.Text = $question.message + [Environment]::NewLine + $question.detail
$panel.Controls.Add($text)
foreach ($label in $question.buttons) {
  $button = New-Object Windows.Forms.Button
  $button.AutoSize = $true
  $button.Text = $label
  $button.Add_Click({ param($pressed) $form.Tag = $pressed.Text; $form.Close() })
  $panel.Controls.Add($button)
}
$form.Controls.Add($panel)
[void]$form.ShowDialog()
$form.Tag
`;
