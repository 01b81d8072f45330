import { DamagedZipError } from "./archive/damaged-zip-error.ts";

/** Of what the system says, such as "ENOSPC: no space left on device, copyfile ...", the middle. */
export function findSystemReason(error: Error): string | undefined {
  if (error instanceof DamagedZipError) return error.reason;
  return /^[A-Z]+: (.+?), [a-z]+(?: |$)/.exec(error.message)?.[1];
}

/** The system's own failures without their codes and paths, for whoever isn't told more. */
export function withPlainReason(error: unknown): unknown {
  const reason = error instanceof Error && findSystemReason(error);
  if (!reason) return error;
  return new Error(`${reason.charAt(0).toUpperCase()}${reason.slice(1)}.`, { cause: error });
}

/** What the system says, such as that the disk is full, in a sentence for people. */
export function explainFailure(error: Error, problem: string): Error {
  const reason = findSystemReason(error);
  return reason ? new Error(`${problem}: ${reason}.`, { cause: error }) : error;
}
