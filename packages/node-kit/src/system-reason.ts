/** Of what the system says, such as "ENOSPC: no space left on device, copyfile ...", the middle. */
export function findSystemReason({ message }: Error): string | undefined {
  return /^[A-Z]+: (.+?), [a-z]+(?: |$)/.exec(message)?.[1];
}

/** What the system says, such as that the disk is full, in a sentence for people. */
export function explainFailure(error: Error, problem: string): Error {
  const reason = findSystemReason(error);
  return reason ? new Error(`${problem}: ${reason}.`, { cause: error }) : error;
}
