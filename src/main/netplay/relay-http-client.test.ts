/*
 * Runs the client against a real HTTP server on this machine, so the tests see what was sent and
 * not just which calls were made. The test signer records its calls, which lets them compare the
 * signed text with the received one and see when the cached session is dropped. The last table
 * checks the error summary without a server.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { expect, it, onTestFinished } from "vitest";
import { createTestSigner } from "../backend/testing/test-socket-server.ts";
import { DesktopNetplayHttpClient, summarizeResponseBody } from "./relay-http-client.ts";

/**
 * Port 0 lets the system choose a free port, which is read back once the server listens. Open
 * connections are closed at the end because they could keep the server from closing.
 */
async function startRelay(
  answer: (request: IncomingMessage, response: ServerResponse) => void,
): Promise<string> {
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

it("signs the very text that it sends", async () => {
  const received: string[] = [];
  const address = await startRelay(async (request, response) => {
    received.push(`${request.headers["content-type"]} ${request.url} ${await text(request)}`);
    response.end('{"lobby":{"inviteCode":"AB12-CD"}}');
  });
  const signer = createTestSigner();
  const client = new DesktopNetplayHttpClient(signer);
  // The blanks around the code must be gone from both the signed and the requested path. "Ä" takes
  // two bytes in UTF-8, so a signature over another encoding would show.
  await client.joinLobby(address, " AB12-CD ", { displayName: "Ä" } as never);
  const { lobby } = await client.getLobbyStatus(address, "AB12-CD");
  expect(lobby.inviteCode).toBe("AB12-CD");
  expect(received).toEqual([
    'application/json /v1/lobbies/AB12-CD/join {"displayName":"Ä"}',
    "undefined /v1/lobbies/AB12-CD/status ",
  ]);
  expect(signer.createHeaders.mock.calls).toEqual([
    ["POST", "/v1/lobbies/AB12-CD/join", Buffer.from('{"displayName":"Ä"}')],
    ["GET", "/v1/lobbies/AB12-CD/status", Buffer.alloc(0)],
  ]);
});

it("says what the relay has against it, and renews the session where that may help", async () => {
  const address = await startRelay((request, response) => {
    // The code in the address picks the answer: "FULL" gets a 409 with a message, anything else a
    // 404 with a blank body.
    response.statusCode = request.url?.includes("FULL") ? 409 : 404;
    response.end(response.statusCode === 409 ? '{"message":"The lobby is full."}' : " ");
  });
  const signer = createTestSigner();
  const client = new DesktopNetplayHttpClient(signer);
  await expect(client.getRoomStatus(address, "GONE")).rejects.toThrow(
    "Netplay relay returned HTTP 404: empty response",
  );
  // A 404 leaves the session alone, whereas the 409 below drops it.
  expect(signer.clearCachedSession).not.toHaveBeenCalled();
  await expect(client.getRoomStatus(address, "FULL")).rejects.toThrow(
    "Netplay relay returned HTTP 409: The lobby is full.",
  );
  expect(signer.clearCachedSession).toHaveBeenCalledOnce();
});

// A `message` that isn't a string is passed over for `error`, and then for the whole text. 240
// characters stay whole; 241 become 237 and three dots.
it.each([
  ['{"message":5,"error":"text"}', "text"],
  ['{"message":5}', '{"message":5}'],
  ["null", "null"],
  ["x".repeat(240), "x".repeat(240)],
  ["x".repeat(241), `${"x".repeat(237)}...`],
])("summarises %s", (body, summary) => {
  expect(summarizeResponseBody(body)).toBe(summary);
});
