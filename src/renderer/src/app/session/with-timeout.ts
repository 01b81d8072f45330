/** Waits for a running operation, but not for ever; the operation itself goes on. */
export async function withTimeout<Result>(
  operation: Promise<Result>,
  timeoutMs: number,
  timeoutMessage: string,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(timeoutMessage)), timeoutMs);
  });
  try {
    return await Promise.race([operation, timeout]);
  } finally {
    clearTimeout(timer);
  }
}
