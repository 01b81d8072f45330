/*
 * Runs the request code against a real HTTP server on this machine, so that signing, resending,
 * time limits and size limits are seen from both ends. A test hands its listener to `serve`, sends
 * to the address it gets back, and the server is torn down afterwards. The reading of refusals is
 * checked at the end without a server.
 */
import { once } from "node:events";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { afterEach, expect, it, vi } from "vitest";
import { describeRefusal, type ServiceRequest, sendServiceRequest } from "./service-request.ts";

/**
 * Set by `serve` and closed after the test. It is still undefined if no test has started a server
 * yet, hence the optional calls there.
 */
let server: Server;

async function serve(listener: RequestListener): Promise<URL> {
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  server = createServer(listener).listen(0, "127.0.0.1");
  await once(server, "listening");
  // The encoded letter must be signed just as it is sent, and the fragment must appear in neither.
  return new URL(`http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/tag?name=%C3%A4#x`);
}

function createSigner() {
  let count = 0;
  // The count makes two signings of the same request differ, so a resend with the old headers
  // would show.
  return {
    clearCachedSession: vi.fn(),
    createHeaders: vi.fn((method: string, path: string, body: Uint8Array) => ({
      Signed: `${++count} ${method} ${path} ${Buffer.from(body)}`,
    })),
  };
}

afterEach(() => {
  // The silent and half-finished answers leave connections open, and `close` alone would wait for
  // them.
  server?.closeAllConnections();
  server?.close();
});

it("signs what it sends, and sends it once more after a refusal", async () => {
  const received: string[] = [];
  const url = await serve(async (request, response) => {
    received.push(`${request.headers.signed} | ${request.url} | ${await text(request)}`);
    // The request is already in the list here, so the first one finds length 1 and gets 409, the
    // second gets 200.
    response.writeHead(received.length === 1 ? 409 : 200).end('{"tag":"ä"}');
  });
  const signer = createSigner();
  const answer = await sendServiceRequest({ body: { tag: "ä" }, method: "PUT", url }, signer);
  expect([answer.status, answer.body]).toEqual([200, { tag: "ä" }]);
  expect(received).toEqual([
    '1 PUT /v1/tag?name=%C3%A4 {"tag":"ä"} | /v1/tag?name=%C3%A4 | {"tag":"ä"}',
    '2 PUT /v1/tag?name=%C3%A4 {"tag":"ä"} | /v1/tag?name=%C3%A4 | {"tag":"ä"}',
  ]);
  // The signer is told which headers were refused, those of the first signing, and the service's
  // time from the Date header that Node adds by itself.
  expect(signer.clearCachedSession).toHaveBeenCalledExactlyOnceWith(
    409,
    signer.createHeaders.mock.results[0]?.value,
    expect.stringMatching(/ GMT$/),
  );
});

it("leaves a status alone that the caller understands in another way", async () => {
  const url = await serve((_request, response) => response.writeHead(409).end("taken"));
  // Without 409 in this list the refusal is returned at once, after one signing.
  const request: ServiceRequest = { method: "GET", resendAfter: [401, 403], url };
  const signer = createSigner();
  expect(await sendServiceRequest(request, signer)).toMatchObject({ body: "taken", status: 409 });
  expect(signer.createHeaders).toHaveBeenCalledOnce();
});

// In mid-answer the headers have already arrived, so the time limit must also cover the reading of
// the body. Five bytes against a limit of four show the size check.
it.each<[string, RequestListener, Partial<ServiceRequest>, string]>([
  ["is silent", () => {}, { timeLimitMs: 50 }, "doesn't answer"],
  [
    "stops in mid-answer",
    (_request, response) => response.writeHead(200).write("{"),
    { timeLimitMs: 200 },
    "doesn't answer",
  ],
  ["hangs up", (request) => request.socket.destroy(), {}, "can't be reached"],
  ["sends too much", (_request, response) => response.end("12345"), { byteLimit: 4 }, "more than"],
])("says so when the service %s", async (_what, listener, options, message) => {
  const url = await serve(listener);
  await expect(sendServiceRequest({ method: "GET", url, ...options })).rejects.toThrow(message);
});

// The first member that isn't null decides: an `error` of null is passed over, but one that is an
// object ends the search and gives the fall-back, though `message` holds text.
it.each([
  ["x".repeat(300), "x".repeat(240)],
  [null, "Failed."],
  [{ detail: "third", error: null, message: "second" }, "second"],
  [{ error: {}, message: "second" }, "Failed."],
])("of %j the user reads %j", (body, expected) => {
  expect(describeRefusal(body, "Failed.")).toBe(expected);
});
