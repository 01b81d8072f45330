import { spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";

/** A screen of its own for windows that nobody needs to see; gives the step that ends it. */
export async function startVirtualDisplay(): Promise<() => void> {
  if (process.platform !== "linux") return () => {};
  const args = ["-displayfd", "3", "-screen", "0", "1600x1000x24", "-nolisten", "tcp"];
  const server = spawn("Xvfb", args, { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  const [number] = await once(server.stdio[3] as Readable, "data");
  process.env.DISPLAY = `:${String(number).trim()}`;
  return () => server.kill();
}
