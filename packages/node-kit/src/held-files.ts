import { rename } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";

// Twice as fast as the one of "node:fs/promises", and thousands of games may arrive at once.
const renameAtOnce = promisify(rename);

const heldFileCodes = ["EACCES", "EBUSY", "EPERM"];
const longestHoldMs = 1_000;

/** For a file or a folder, also over a file that is there. */
export function renamePatiently(filePath: string, newPath: string): Promise<void> {
  return retryWhileHeld(() => renameAtOnce(filePath, newPath));
}

/** Windows neither moves nor replaces what a virus scanner reads at this moment. */
export async function retryWhileHeld<Result>(act: () => Promise<Result>): Promise<Result> {
  const lastTryMs = performance.now() + longestHoldMs;
  for (;;) {
    try {
      return await act();
    } catch (error) {
      const isHeld = heldFileCodes.includes(String((error as NodeJS.ErrnoException).code));
      if (!isHeld || performance.now() > lastTryMs) throw error;
      await delay(50);
    }
  }
}
