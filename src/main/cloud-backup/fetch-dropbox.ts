/*
 * Sends requests to Dropbox with a time limit and, where the caller allows it, sends them again
 * after a pause. Failed connections and passing server troubles are tried again; the last answer
 * is handed back whatever its status, so callers check it and build their error here. The answers
 * that succeed are read through schemas whose members fall back to null.
 */
import { setTimeout as delay } from "node:timers/promises";
import * as v from "valibot";

const dropboxApiTimeoutMilliseconds = 30_000;
export const dropboxContentTimeoutMilliseconds = 600_000;
/** For requests that may be sent again. */
export const dropboxRetryCount = 2;
const firstWaitMs = 500;
const longestReason = 500;

export interface DropboxRequestOptions {
  /** What failures are called by. */
  operation: string;
  /**
   * How often the request may be sent again after the first time, so 2 means three attempts at
   * most. Left out, it is sent once.
   */
  retries?: number;
  /** Until the answer begins. */
  timeoutMilliseconds?: number;
}

export type DropboxRequest = Pick<RequestInit, "body"> & { headers?: Record<string, string> };

/** Gives every answer, whatever its status. Fails when none came. */
export async function fetchDropbox(
  address: string,
  request: DropboxRequest,
  {
    operation,
    retries = 0,
    timeoutMilliseconds = dropboxApiTimeoutMilliseconds,
  }: DropboxRequestOptions,
): Promise<Response> {
  for (let attempt = 0; ; attempt += 1) {
    const isLast = attempt >= retries;
    // Doubles with each attempt: 500 ms after the first, 1000 ms after the second.
    let waitMs = firstWaitMs * 2 ** attempt;
    try {
      const response = await sendWithin(timeoutMilliseconds, address, request);
      if (isLast || !isRetryable(response.status)) return response;
      // A wait that Dropbox asks for goes before the computed one, even if it is shorter.
      waitMs = readWantedWaitMs(response) ?? waitMs;
      // The body of a dropped answer is given up, or it could hold its connection while the next
      // attempt runs.
      await response.body?.cancel().catch(() => {});
    } catch (error) {
      if (isLast) {
        throw new Error(`${operation} failed: ${(error as Error).message}`, { cause: error });
      }
    }
    await delay(waitMs);
  }
}

/** For an answer that isn't what was hoped for. */
export async function createDropboxResponseError(
  operation: string,
  response: Response,
): Promise<Error> {
  // An unreadable body leaves the status alone in the message, and a long one is cut.
  const reason = (await response.text().catch(() => "")).slice(0, longestReason);
  return new Error(`${operation} failed: ${response.status}${reason && ` ${reason}`}`);
}

/** Anything else than a text with characters counts as absent. */
export const answeredText = v.fallback(v.nullable(v.pipe(v.string(), v.nonEmpty())), null);
export const answeredNumber = v.fallback(v.nullable(v.pipe(v.number(), v.finite())), null);

/** What the schema knows of a JSON answer. */
export async function readDropboxAnswer<Schema extends v.GenericSchema>(
  response: Response,
  schema: Schema,
): Promise<v.InferOutput<Schema>> {
  const answer: unknown = await response.json();
  // A null, number or text counts as an object without members, so the fallbacks of the schema
  // apply. Text that is no JSON has already failed above.
  return v.parse(schema, typeof answer === "object" && answer !== null ? answer : {});
}

async function sendWithin(
  timeoutMilliseconds: number,
  address: string,
  request: DropboxRequest,
): Promise<Response> {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), timeoutMilliseconds);
  try {
    return await fetch(address, { ...request, method: "POST", signal: controller.signal });
  } finally {
    // Stops once the headers are there, so reading a long body afterwards isn't cut off by the
    // limit.
    clearTimeout(timer);
  }
}

function isRetryable(status: number): boolean {
  return status === 408 || status === 429 || status >= 500;
}

function readWantedWaitMs({ headers }: Response): number | undefined {
  const seconds = Number.parseInt(headers.get("retry-after") ?? "", 10);
  // "3" gives 3000 ms and a negative number gives 0. A date instead of seconds is no number, and
  // the computed wait applies.
  return Number.isNaN(seconds) ? undefined : Math.max(0, seconds) * 1000;
}
