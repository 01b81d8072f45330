import path from "node:path";
import { findSystemReason } from "@retrovane/node-kit/system-reason";
import type { FindingsByFilePath } from "../scan/source-findings.ts";
import { tellSome } from "../tell-some.ts";

/** Does nothing when all games of an import could be had. */
export function throwProblems(findings: FindingsByFilePath): void {
  const messages = new Set(
    [...findings].flatMap(([filePath, { problems }]) =>
      problems.map((problem) => describeProblem(filePath, problem)),
    ),
  );
  if (messages.size === 0) return;
  throw new Error(tellSome([...messages], (some) => some.join(" ")));
}

function describeProblem(filePath: string, problem: Error): string {
  const reason = findSystemReason(problem);
  return reason ? `"${path.basename(filePath)}" can't be imported: ${reason}.` : problem.message;
}
