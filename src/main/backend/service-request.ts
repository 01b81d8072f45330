import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { createFetchBody } from "./service-configuration.ts";

const defaultTimeLimitMs = 15_000;
const defaultByteLimit = 16 * 1024 * 1024;
/** After these the session may have ended, and the request is signed and sent once more. */
export const endedSessionStatuses: readonly number[] = [401, 403, 409];

export const serviceFailureMessages = {
  silent: "The online service doesn't answer. Try again in a moment.",
  unreachable: "The online service can't be reached. Check your connection and try again.",
};

export interface ServiceRequest {
  method: "DELETE" | "GET" | "POST" | "PUT";
  url: URL;
  /** Sent as JSON. */
  body?: unknown;
  /** Other than 401, 403 and 409: a status that means something else to the caller. */
  resendAfter?: readonly number[];
  /** Of the answer. */
  byteLimit?: number;
  timeLimitMs?: number;
}

export class ServiceAnswer {
  constructor(
    readonly status: number,
    readonly headers: Headers,
    readonly bytes: Buffer,
  ) {}

  get isSuccess(): boolean {
    return this.status >= 200 && this.status < 300;
  }

  /** Null for an empty body, else what its JSON says, else its text. */
  get body(): unknown {
    const text = this.bytes.toString("utf8");
    if (text === "") return null;
    try {
      return JSON.parse(text);
    } catch {
      return text;
    }
  }
}

/**
 * The one way to ask the maker's services for something. Every status is an answer; a service that
 * can't be reached, is silent or sends too much is an error that the user can read.
 *
 * ```ts
 * const { protectedClientBaseUrl } = await configuration.getSnapshot();
 * if (!protectedClientBaseUrl) throw new Error("Gamer tag service is not configured.");
 * const url = new URL("/v1/desktop/gamer-tag", protectedClientBaseUrl);
 * const answer = await sendServiceRequest({ method: "GET", url }, clientRequestSigner);
 * if (!answer.isSuccess) throw new Error(describeRefusal(answer.body, "Gamer tag request failed."));
 * if (!v.is(gamerTagReply, answer.body)) throw new Error("Gamer tag service returned ...");
 * ```
 */
export async function sendServiceRequest(
  request: ServiceRequest,
  signer?: DesktopRequestSigner,
): Promise<ServiceAnswer> {
  const text = request.body === undefined ? undefined : JSON.stringify(request.body);
  const bytes = Buffer.from(text ?? "");
  const { pathname, search } = request.url;
  const send = async () => {
    const headers = await signer?.createHeaders(request.method, pathname + search, bytes);
    return { answer: await sendSignedRequest(request, headers, text), headers };
  };
  const { answer, headers } = await send();
  const { resendAfter = endedSessionStatuses } = request;
  if (!headers || !signer?.clearCachedSession || !resendAfter.includes(answer.status)) {
    return answer;
  }
  signer.clearCachedSession(answer.status, headers, answer.headers.get("date"));
  return (await send()).answer;
}

/** What a service gives as its reason, else the fall-back. The first member that is there counts. */
export function describeRefusal(
  body: unknown,
  fallback: string,
  memberNames = ["error", "message", "detail"],
): string {
  const members =
    typeof body === "object" && body !== null ? (body as Record<string, unknown>) : {};
  const name = memberNames.find((candidate) => members[candidate] != null);
  const reason = typeof body === "string" ? body : name && members[name];
  return typeof reason === "string" ? reason.slice(0, 240) : fallback;
}

/** For those who sign on their own: sends a JSON text, or nothing, with the headers that go with it. */
export async function sendSignedRequest(
  {
    byteLimit = defaultByteLimit,
    method,
    timeLimitMs = defaultTimeLimitMs,
    url,
  }: Omit<ServiceRequest, "body" | "resendAfter">,
  signature: Record<string, string> | undefined,
  text: string | undefined,
): Promise<ServiceAnswer> {
  try {
    const response = await fetch(url, {
      method,
      headers: { ...(text !== undefined && { "Content-Type": "application/json" }), ...signature },
      signal: AbortSignal.timeout(timeLimitMs),
      ...(text !== undefined && { body: createFetchBody(Buffer.from(text)) }),
    });
    const content = await readAnswerBytes(response.body ?? [], byteLimit);
    return new ServiceAnswer(response.status, response.headers, content);
  } catch (error) {
    throw new Error(explainServiceFailure(error), { cause: error });
  }
}

export class TooLongAnswer extends Error {}

export async function readAnswerBytes(
  answer: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  limit: number,
): Promise<Buffer> {
  const parts: Uint8Array[] = [];
  let length = 0;
  for await (const part of answer) {
    length += part.length;
    if (length > limit) throw new TooLongAnswer();
    parts.push(part);
  }
  return Buffer.concat(parts);
}

export function explainServiceFailure(error: unknown): string {
  if (error instanceof TooLongAnswer) return "The online service sent more than it should.";
  return (error as Error).name === "TimeoutError"
    ? serviceFailureMessages.silent
    : serviceFailureMessages.unreachable;
}
