import type { ChildProcess } from "node:child_process";
import { setTimeout as delay } from "node:timers/promises";
import { expect } from "vitest";

interface Interruptions {
  /** Gives a program that is about to begin. */
  start: () => Promise<ChildProcess>;
  work: (program: ChildProcess) => Promise<unknown>;
  /** Looks at what a killed program has left. */
  check: () => Promise<unknown>;
}

/**
 * Kills programs at moments that are spread evenly over their work, so many beside each other. The
 * first run of each tells how long the work takes, and ends only then.
 */
export async function interruptEvenly(
  killCount: number,
  programCount: number,
  prepare: () => Promise<Interruptions>,
): Promise<void> {
  let killsDuringWork = 0;
  const interruptProgram = async (_: unknown, index: number) => {
    const { check, start, work } = await prepare();
    const program = await start();
    const startedAt = performance.now();
    await work(program);
    const workMs = performance.now() - startedAt;
    await kill(program);

    for (let number = index; number < killCount; number += programCount) {
      const momentMs = ((number + 0.5) / killCount) * workMs;
      try {
        const interrupted = await start();
        let isDone = false;
        work(interrupted).then(
          () => {
            isDone = true;
          },
          () => {},
        );
        await delay(momentMs);
        await kill(interrupted);
        if (!isDone) killsDuringWork += 1;
        await check();
      } catch (cause) {
        const moment = `${momentMs.toFixed(1)} of ${workMs.toFixed(1)} ms`;
        throw new Error(`Kill ${number + 1} of ${killCount}, after ${moment}, failed.`, { cause });
      }
    }
  };
  await Promise.all(Array.from({ length: programCount }, interruptProgram));
  expect(killsDuringWork).toBeGreaterThan(0);
}

/** Ends once everything that the program has told is heard. */
async function kill(program: ChildProcess): Promise<void> {
  const ended = ["exit", "disconnect"].map(
    (event) => new Promise((resolve) => program.once(event, resolve)),
  );
  program.kill("SIGKILL");
  await Promise.all(ended);
}
