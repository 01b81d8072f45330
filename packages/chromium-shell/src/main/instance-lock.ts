import { createHash } from "node:crypto";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import os from "node:os";
import path from "node:path";
import { text } from "node:stream/consumers";

/**
 * Tells whether no other program holds this folder. One that does hears of the attempt, and says
 * whether it goes on; one that is about to end, or hangs, is waited for.
 */
export async function lockFolder(folder: string, goesOn: () => boolean): Promise<boolean> {
  const address = createAddress(folder);
  const server = createServer((attempt) => {
    attempt.on("error", () => {});
    if (goesOn()) attempt.end("running");
  }).unref();
  while (await isTaken(server, address)) {
    if (await isAnswered(address)) return false;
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

/** Completes at the latest with the end of the other program. */
function isAnswered(address: string): Promise<boolean> {
  return text(createConnection(address)).then(
    (answer) => answer !== "",
    () => false,
  );
}
