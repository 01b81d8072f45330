/** Of what the system says, such as "ENOSPC: no space left on device, copyfile ...", the middle. */
export function findSystemReason({ message }: Error): string | undefined {
  return /^[A-Z]+: (.+?), [a-z]+(?: |$)/.exec(message)?.[1];
}
