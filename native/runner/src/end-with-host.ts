import { Worker } from "node:worker_threads";
import { longestWaitForRunnerEndMs } from "@retrovane/shared/emulation";

/**
 * A game that hangs can hold up everything in this process, also the news that its host is gone. A
 * thread of its own notices that, and ends the runner once what it saves should be written.
 */
export function endWithHost(): void {
  const watch = `
    const hostId = ${process.ppid};
    const hostIsGone = () => {
      if (process.ppid !== hostId) return true;
      try {
        process.kill(hostId, 0); // Windows goes on naming a parent that has ended
        return false;
      } catch (error) {
        return error.code === "ESRCH";
      }
    };
    const timer = setInterval(() => {
      if (!hostIsGone()) return;
      clearInterval(timer);
      setTimeout(() => process.kill(process.pid, "SIGKILL"), ${longestWaitForRunnerEndMs});
    }, 1000);`;
  new Worker(watch, { eval: true }).unref();
}
