import { spawn } from "node:child_process";
import { once } from "node:events";
import path from "node:path";
import type { Readable } from "node:stream";

/**
 * A screen of its own for windows that nobody needs to see; gives the step that ends it.
 * As on a desktop, a window manager maximizes its windows.
 */
export async function startVirtualDisplay(): Promise<() => void> {
  if (process.platform !== "linux") return () => {};
  const args = ["-displayfd", "3", "-screen", "0", "1600x1000x24", "-nolisten", "tcp"];
  const server = spawn("Xvfb", args, { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  const [number] = await once(server.stdio[3] as Readable, "data");
  process.env.DISPLAY = `:${String(number).trim()}`;
  const windowManager = spawn("jwm", ["-f", path.join(import.meta.dirname, "window-manager.xml")]);
  return () => {
    windowManager.kill();
    server.kill();
  };
}
