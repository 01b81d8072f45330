import path from "node:path";
import { findSystemReason } from "@retrovane/node-kit/system-reason";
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

function describeProblem(filePath: string, problem: Error): string {
  const reason = findSystemReason(problem);
  return reason ? `"${path.basename(filePath)}" can't be imported: ${reason}.` : problem.message;
}
