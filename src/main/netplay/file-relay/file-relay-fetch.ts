import { once } from "node:events";
import http from "node:http";
import https from "node:https";
import type { FileRelayFetch } from "@retrovane/file-relay-sdk";

const longestSilenceMs = 30_000;

/**
 * A piece may take as long as the line needs, as long as bytes move. `fetch` doesn't tell whether any
 * leave, the system's sockets do.
 */
export function createFileRelayFetch(byteLimit: number, signal?: AbortSignal): FileRelayFetch {
  return async (url, { body, headers, method }) => {
    const { request: send } = url.startsWith("https:") ? https : http;
    const request = send(url, {
      headers: {
        ...headers,
        ...(body !== undefined && { "content-length": Buffer.byteLength(body) }),
      },
      method,
      signal,
      timeout: longestSilenceMs,
    });
    request.on("timeout", () => request.destroy(new Error("The file relay doesn't answer.")));
    request.end(body);
    const [response] = (await once(request, "response")) as [http.IncomingMessage];
    const bytes = await readBytes(response, byteLimit);
    const status = response.statusCode ?? 0;
    return {
      arrayBuffer: async () => new Uint8Array(bytes).buffer,
      json: async () => JSON.parse(bytes.toString("utf8")),
      ok: status >= 200 && status < 300,
      status,
    };
  };
}

async function readBytes(response: http.IncomingMessage, limit: number): Promise<Buffer> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of response) {
    length += part.length;
    if (length > limit) throw new Error("The file relay sent more than it should.");
    parts.push(part);
  }
  return Buffer.concat(parts);
}
