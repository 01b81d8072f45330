import { once } from "node:events";
import http from "node:http";
import https from "node:https";
import type { FileRelayFetch } from "@retrovane/file-relay-sdk";
import {
  explainServiceFailure,
  readAnswerBytes,
  TooLongAnswer,
} from "../../backend/service-request.ts";

const longestSilenceMs = 30_000;

/** No answer came, or it broke off: the next question may get one. */
export class NoAnswerError extends Error {}

/**
 * A piece may take as long as the line needs, as long as bytes move. `fetch` doesn't tell whether any
 * leave, the system's sockets do.
 */
export function createFileRelayFetch(byteLimit: number, signal?: AbortSignal): FileRelayFetch {
  return async (url, { body, headers, method }) => {
    const { request: createRequest } = url.startsWith("https:") ? https : http;
    const request = createRequest(url, {
      headers: {
        ...headers,
        ...(body !== undefined && { "content-length": Buffer.byteLength(body) }),
      },
      method,
      signal,
      timeout: longestSilenceMs,
    });
    request.on("timeout", () => request.destroy(new DOMException("", "TimeoutError")));
    // It can still fail while its answer is read, which then only says that it broke off.
    let failure: Error | undefined;
    request.on("error", (error) => {
      failure = error;
    });
    request.end(body);
    try {
      const [response] = (await once(request, "response")) as [http.IncomingMessage];
      const bytes = await readAnswerBytes(response, byteLimit);
      const status = response.statusCode ?? 0;
      return {
        arrayBuffer: async () => new Uint8Array(bytes).buffer,
        json: async () => JSON.parse(bytes.toString("utf8")),
        ok: status >= 200 && status < 300,
        status,
      };
    } catch (error) {
      const cause = failure ?? error;
      const FailureType = cause instanceof TooLongAnswer ? Error : NoAnswerError;
      throw new FailureType(explainServiceFailure(cause), { cause });
    }
  };
}
