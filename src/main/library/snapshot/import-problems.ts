import path from "node:path";
import type { FindingsByFilePath } from "../scan/source-findings.ts";

const maximumNamedProblems = 5;

/** Does nothing when all games of an import could be had. */
export function throwProblems(findings: FindingsByFilePath): void {
  const messages = new Set(
    [...findings].flatMap(([filePath, { problems }]) =>
      problems.map((problem) => describeProblem(filePath, problem)),
    ),
  );
  if (messages.size === 0) return;
  const unnamed = messages.size - maximumNamedProblems;
  const named = [...messages].slice(0, maximumNamedProblems);
  throw new Error([...named, ...(unnamed > 0 ? [`And ${unnamed} more.`] : [])].join(" "));
}

/** Of what the system says, such as "ENOSPC: no space left on device, copyfile ...", the middle. */
function describeProblem(filePath: string, { message }: Error): string {
  const reason = /^[A-Z]+: (.+?), [a-z]+(?: |$)/.exec(message)?.[1];
  return reason ? `"${path.basename(filePath)}" can't be imported: ${reason}.` : message;
}
