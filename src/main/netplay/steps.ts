/** Runs one step of some longer work. */
export type RunStep = <Result>(run: () => Result | Promise<Result>) => Promise<Result>;

/**
 * Work that can lose its purpose at any time: once the signal says so, the current step is no longer
 * waited for, and none follows.
 */
export function createSteps(signal: AbortSignal): RunStep {
  const end = new Promise<never>((_resolve, reject) => {
    signal.addEventListener("abort", () => reject(signal.reason));
  });
  end.catch(() => {}); // it may come between two steps
  return async (run) => {
    signal.throwIfAborted();
    const result = await Promise.race([run(), end]);
    signal.throwIfAborted();
    return result;
  };
}
