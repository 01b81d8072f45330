/*
 * Turns what an import found into one error for the user, or returns quietly. Each file adds its
 * messages to a set, so equal ones are told once, and tellSome makes the final text of them.
 */
import { stat } from "node:fs/promises";
import path from "node:path";
import { toDiskPath, toReadableName } from "@retrovane/node-kit/disk-names";
import { findSystemReason } from "@retrovane/node-kit/system-reason";
import type { FindingsByFilePath } from "../scan/source-findings.ts";
import { tellSome } from "../tell-some.ts";

/** Does nothing when all games of an import could be had, unless there were none. */
export async function throwProblems(
  findings: FindingsByFilePath,
  isPassedOver: (filePath: string) => boolean,
): Promise<void> {
  // One file with games is enough to keep quiet about files that merely held none. Files with
  // problems are still reported.
  const hasGames = [...findings.values()].some(({ games }) => games.length > 0);
  const messages = new Set<string>();
  for (const [filePath, { problems }] of findings) {
    if (hasGames && problems.length === 0) continue;
    // This comes first, so a folder gets only this hint, whatever problems it had.
    if (await isFolder(filePath)) {
      messages.add("Folders can be watched in Settings.");
    } else if (problems.length > 0) {
      for (const problem of problems) messages.add(describeProblem(filePath, problem));
    } else if (isPassedOver(filePath)) {
      messages.add(createProblem(filePath, "archive imports are switched off in Settings"));
    } else {
      messages.add(`${quoteName(filePath)} holds no game.`);
    }
  }
  if (messages.size === 0) return;
  throw new Error(tellSome([...messages], (some) => some.join(" ")));
}

/**
 * A problem without a known system reason is told in its own words.
 */
function describeProblem(filePath: string, problem: Error): string {
  const reason = findSystemReason(problem);
  return reason ? createProblem(filePath, reason) : problem.message;
}

function createProblem(filePath: string, reason: string): string {
  return `${quoteName(filePath)} can't be imported: ${reason}.`;
}

function quoteName(filePath: string): string {
  return `“${toReadableName(path.basename(filePath))}”`;
}

async function isFolder(filePath: string): Promise<boolean> {
  // A path that can't be examined counts as no folder, and goes on to the other messages.
  const status = await stat(toDiskPath(filePath)).catch(() => undefined);
  return status?.isDirectory() === true;
}
