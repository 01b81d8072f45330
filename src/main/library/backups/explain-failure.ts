import { findSystemReason } from "../../persistence/system-reason.ts";

/** What the system says, such as that the disk is full, in a sentence for people. */
export function explainFailure(error: Error, problem: string): Error {
  const reason = findSystemReason(error);
  return reason ? new Error(`${problem}: ${reason}.`, { cause: error }) : error;
}
