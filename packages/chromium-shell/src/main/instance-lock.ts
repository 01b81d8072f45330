import { createHash } from "node:crypto";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import os from "node:os";
import path from "node:path";
import { addAbortSignal } from "node:stream";
import { text } from "node:stream/consumers";

/** A page may work for some seconds after it was closed, and so may the game that ends with it. */
const longestEndMs = 30_000;

/**
 * Tells whether no other program holds this folder. One that does hears of the attempt, and says
 * whether it goes on; one that is about to end is waited for. Fails when it does neither in time.
 */
export async function lockFolder(
  folder: string,
  goesOn: () => boolean,
  patienceMs = longestEndMs,
): Promise<boolean> {
  const address = createAddress(folder);
  const giveUp = AbortSignal.timeout(patienceMs);
  const server = createServer((attempt) => {
    attempt.on("error", () => {});
    if (goesOn()) attempt.end("running");
  }).unref();
  while (await isTaken(server, address)) {
    if (await isAnswered(address, giveUp)) return false;
    if (giveUp.aborted)
      throw new Error("It is already open, but doesn't answer. End it, then start again.");
    if (process.platform === "darwin") rmSync(address, { force: true });
  }
  return true;
}

/** Linux and Windows free the address with its program; on macOS it is a file that may stay. */
function createAddress(folder: string): string {
  const name = `lock-${createHash("sha256").update(path.resolve(folder)).digest("hex").slice(0, 32)}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  return process.platform === "darwin" ? path.join(os.tmpdir(), name) : `\0${name}`;
}

/** No other failure keeps the program from its start. */
function isTaken(server: Server, address: string): Promise<boolean> {
  const listening = once(server, "listening");
  server.listen(address);
  return listening.then(
    () => false,
    (error) => error.code === "EADDRINUSE",
  );
}

/** Completes at the latest with the end of the other program, or of the patience with it. */
function isAnswered(address: string, signal: AbortSignal): Promise<boolean> {
  return text(addAbortSignal(signal, createConnection(address))).then(
    (answer) => answer !== "",
    () => false,
  );
}
