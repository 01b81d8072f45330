import { readFileSync, writeFileSync } from "node:fs";

/**
 * In tests nobody clicks. `RETROVANE_DIALOG_ANSWERS` names a JSON file with a list of answers; each
 * dialog takes the first one out of it: a list of paths, or of the label of the button that is
 * pressed, empty for a cancelled dialog.
 */
export function takePreparedAnswer(): string[] | null {
  const file = process.env.RETROVANE_DIALOG_ANSWERS;
  if (!file) return null;
  const [answer, ...rest]: string[][] = JSON.parse(readFileSync(file, "utf8"));
  if (!answer) throw new Error(`No answer is left in ${file}`);
  writeFileSync(file, JSON.stringify(rest));
  return answer;
}
