import { spawnSync } from "node:child_process";
import { closeSync, constants, openSync } from "node:fs";

/** How a file is opened for one program alone; Linux lacks it. */
const exclusive = { darwin: 0x20 | constants.O_NONBLOCK, win32: 0x10000000 }[process.platform];

/**
 * Opens the file once no other installation has it open. The system knows who has: whatever way a
 * program ends, its lock ends with it.
 */
export async function waitForLock(file) {
  let lock = tryToLock(file);
  if (lock === undefined) console.log("Waiting for another installation in this folder...");
  while (lock === undefined) {
    await new Promise((resolve) => setTimeout(resolve, 300));
    lock = tryToLock(file);
  }
  return lock;
}

function tryToLock(file) {
  const flags = constants.O_CREAT | constants.O_RDWR;
  if (exclusive) {
    try {
      return openSync(file, flags | exclusive);
    } catch (error) {
      if (["EAGAIN", "EBUSY"].includes(error.code)) return undefined;
      throw error;
    }
  }
  const lock = openSync(file, flags);
  // What it locks is the open file, which stays ours. Where this program is missing, nothing waits.
  const { status } = spawnSync("flock", ["--nonblock", "3"], {
    stdio: ["ignore", "ignore", "ignore", lock],
  });
  if (status !== 1) return lock;
  closeSync(lock);
  return undefined;
}
