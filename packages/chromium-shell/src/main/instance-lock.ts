import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { existsSync, openSync, rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import os from "node:os";
import path from "node:path";
import { addAbortSignal } from "node:stream";
import { text } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";

/** A page may work for some seconds after it was closed, and so may the game that ends with it. */
const longestEndMs = 30_000;
const longestBeginMs = 3000;

/**
 * Tells whether no other program holds this folder. One that does hears of the attempt, and says
 * whether it goes on; one that is about to end is waited for. Fails when it does neither in time.
 */
export async function lockFolder(
  folder: string,
  goesOn: () => boolean,
  patienceMs = longestEndMs,
): Promise<boolean> {
  const isLinux = process.platform === "linux";
  if (isLinux && !existsSync(folder)) return true; // for which a full disk had no room
  const openFolder = isLinux ? openSync(folder, "r") : null;
  const address = createAddress(folder, openFolder);
  const giveUp = AbortSignal.timeout(patienceMs);
  const server = createServer((attempt) => {
    attempt.on("error", () => {});
    if (goesOn()) attempt.end("running");
  }).unref();
  let silentSince = Number.POSITIVE_INFINITY;
  while (await isTaken(server, address, openFolder)) {
    const answer = await ask(address, giveUp);
    if (answer) return false;
    if (giveUp.aborted)
      throw new Error("It is already open, but doesn't answer. End it, then start again.");
    const now = performance.now();
    silentSince = answer === null ? Math.min(silentSince, now) : Number.POSITIVE_INFINITY;
    // Where the folder takes no socket, as on a read-only disk, it never hears of us.
    if (isLinux && now - silentSince > longestBeginMs) return false;
    if (process.platform === "darwin") rmSync(address, { force: true });
    else await delay(20); // one that has just begun doesn't listen yet
  }
  return true;
}

/**
 * On Linux it lies in the folder, out of other users' reach, and by way of the open folder also
 * when the path is too long for a socket. Windows frees it with its program; on macOS it is a file
 * that may stay.
 */
function createAddress(folder: string, openFolder: number | null): string {
  if (openFolder !== null) return `/proc/self/fd/${openFolder}/instance`;
  const name = `lock-${createHash("sha256").update(path.resolve(folder)).digest("hex").slice(0, 32)}`;
  return process.platform === "win32" ? `\\\\.\\pipe\\${name}` : path.join(os.tmpdir(), name);
}

/** No other failure keeps the program from its start. */
async function isTaken(
  server: Server,
  address: string,
  openFolder: number | null,
): Promise<boolean> {
  if (openFolder !== null) {
    if (!(await lock(openFolder))) return true;
    try {
      rmSync(address, { force: true });
    } catch {} // on a read-only disk
  }
  const listening = once(server, "listening");
  server.listen(address);
  return listening.then(
    () => false,
    (error) => openFolder === null && error.code === "EADDRINUSE",
  );
}

/** The lock belongs to the open folder, and so ends with this program, however that ends. */
async function lock(openFolder: number): Promise<boolean> {
  const flock = spawn("flock", ["-n", "3"], {
    stdio: ["ignore", "ignore", "ignore", openFolder],
  });
  const [exitCode] = await once(flock, "exit").catch(() => []);
  return exitCode !== 1;
}

/**
 * Completes at the latest with the end of the other program, or of the patience with it. Gives
 * nothing when that one is about to end, and null when nobody listens.
 */
function ask(address: string, signal: AbortSignal): Promise<string | null> {
  return text(addAbortSignal(signal, createConnection(address))).catch(({ code }) =>
    ["ECONNREFUSED", "ENOENT"].includes(code) ? null : "",
  );
}
