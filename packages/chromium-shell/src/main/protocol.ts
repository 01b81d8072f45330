/*
 * Keeps the handlers of custom schemes and answers HTTP requests with them. Registering a scheme
 * and handling it are separate: the registered names tell a page session what to intercept, while
 * the handler is looked up anew for each request. The handler's web Response is then written out
 * as a Node response.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import type { Protocol } from "electron";

type SchemeHandler = Parameters<Protocol["handle"]>[1];

const handlers = new Map<string, SchemeHandler>();
const privilegedSchemes = new Set<string>();

export const protocol: Pick<
  Protocol,
  "registerSchemesAsPrivileged" | "handle" | "unhandle" | "isProtocolHandled"
> = {
  registerSchemesAsPrivileged(schemes) {
    // Only the names are kept; the privileges that come with them are not read.
    for (const { scheme } of schemes) privilegedSchemes.add(scheme);
  },
  handle(scheme, handler) {
    if (handlers.has(scheme)) throw new Error(`The scheme is already handled: ${scheme}`);
    handlers.set(scheme, handler);
  },
  unhandle(scheme) {
    handlers.delete(scheme);
  },
  isProtocolHandled: (scheme) => handlers.has(scheme),
};

export function listSchemes(): string[] {
  return [...privilegedSchemes];
}

export async function answerSchemeRequest(
  address: string,
  { headers, method }: IncomingMessage,
  to: ServerResponse,
): Promise<void> {
  // URL gives the scheme with its colon, "clip:", but handlers are stored under "clip".
  const handler = handlers.get(new URL(address).protocol.slice(0, -1));
  if (!handler) throw new Error(`Nothing handles ${address}`);
  const request = new Request(address, { method, headers: headers as Record<string, string> });
  const response = await handler(request as never);
  to.writeHead(response.status, Object.fromEntries(response.headers));
  // A response without a body, such as a bare 404, has nothing to stream and must be ended by
  // hand.
  if (response.body) await pipeline(Readable.fromWeb(response.body as ReadableStream), to);
  else to.end();
}
