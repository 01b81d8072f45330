import { once } from "node:events";
import { setTimeout as delay } from "node:timers/promises";
import { WebSocket } from "ws";
import type { RunningApplication } from "../application.ts";

const collection = "HeapProfiler.collectGarbage";

/** The environment in which an application has to be started for this. */
export const collectable = { NODE_OPTIONS: "--inspect-port=0" };

/** Of the page and of the back end: what they hold after this is in use. */
export async function collectGarbage(application: RunningApplication): Promise<void> {
  const page = await application.page.createCDPSession();
  await page.send(collection);
  await page.detach();
  const backEnd = new WebSocket(await openInspector(application));
  await once(backEnd, "open");
  backEnd.send(JSON.stringify({ id: 1, method: collection }));
  await once(backEnd, "message");
  backEnd.close();
}

/** It opens at the first signal, and says where. */
async function openInspector(application: RunningApplication): Promise<string> {
  while (application.isRunning) {
    const address = /Debugger listening on (\S+)/.exec(application.output())?.[1];
    if (address) return address;
    application.process.kill("SIGUSR1");
    await delay(500);
  }
  throw new Error("The application has ended.");
}
