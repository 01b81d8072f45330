import { createHash } from "node:crypto";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import os from "node:os";
import path from "node:path";

/** Tells whether no other program holds this folder; one that does hears of the attempt. */
export async function lockFolder(folder: string, hearOfAttempt: () => void): Promise<boolean> {
  const address = createAddress(folder);
  const server = createServer((attempt) => {
    attempt.destroy();
    hearOfAttempt();
  }).unref();
  if (await listen(server, address)) return true;
  if (await isAnswered(address)) return false;
  if (process.platform === "darwin") rmSync(address, { force: true });
  await listen(server, address);
  return true;
}

/** Linux and Windows free the address with its program; on macOS it is a file that may stay. */
function createAddress(folder: string): string {
  const name = `lock-${createHash("sha256").update(path.resolve(folder)).digest("hex").slice(0, 32)}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  return process.platform === "darwin" ? path.join(os.tmpdir(), name) : `\0${name}`;
}

function listen(server: Server, address: string): Promise<boolean> {
  const listening = once(server, "listening");
  server.listen(address);
  return listening.then(
    () => true,
    () => false,
  );
}

function isAnswered(address: string): Promise<boolean> {
  return once(createConnection(address), "connect").then(
    () => true,
    () => false,
  );
}
