import { Worker } from "node:worker_threads";
import { createTransport, makeNodeTransport, type NodeOptions } from "@sentry/node";

const longestWaitAtEndMs = 2000;

type TransportFactory = NonNullable<NodeOptions["transport"]>;

/** Sends as the client does, but waits for the report of what ends the process. */
export const createReportTransport: TransportFactory = (options) => {
  const transport = makeNodeTransport(options);
  const lastTransport = createTransport(options, async ({ body }) => {
    sendAndWait(options.url, body);
    return {};
  });
  let isEnding = false;
  process.prependListener("uncaughtExceptionMonitor", () => {
    isEnding = process.listenerCount("uncaughtException") === 0;
  });
  return {
    flush: transport.flush,
    send: (envelope) => (isEnding ? lastTransport : transport).send(envelope),
  };
};

/** Nothing else of this process runs meanwhile, so it ends in the state in which it failed. */
function sendAndWait(url: string, body: string | Uint8Array): void {
  const sent = new Int32Array(new SharedArrayBuffer(4));
  new Worker(sendInThread, { eval: true, workerData: { body, sent, url } });
  Atomics.wait(sent, 0, 0, longestWaitAtEndMs);
}

const sendInThread = `
  const { body, sent, url } = require("node:worker_threads").workerData;
  fetch(url, { body, method: "POST" }).catch(() => {}).finally(() => {
    Atomics.store(sent, 0, 1);
    Atomics.notify(sent, 0);
  });
`;
