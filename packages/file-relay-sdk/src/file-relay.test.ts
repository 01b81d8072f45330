/*
 * Checks the arithmetic of chunk plans at its edges, and the requests of the HTTP client against a
 * fake fetch. The fake notes what it is sent and answers from a list, so the order of the client's
 * calls decides which reply each one gets.
 */
import { expect, test } from "vitest";
import { createFileRelayChunkPlan, resolveFileRelayChunkRange } from "./chunk-plan.ts";
import { FileRelayHttpClient } from "./http-client.ts";

test("cuts a file into pieces of one size, the last one shorter", () => {
  const plan = createFileRelayChunkPlan({ chunkSizeBytes: 4, sizeBytes: 10 });
  const ranges = [0, 1, 2].map((index) => resolveFileRelayChunkRange(plan, index));
  expect(ranges.map(({ byteEndExclusive, byteStart }) => [byteStart, byteEndExclusive])).toEqual([
    [0, 4],
    [4, 8],
    [8, 10],
  ]);
  // Indexes start at 0, so 3 is the first one past a plan of three chunks.
  expect(() => resolveFileRelayChunkRange(plan, 3)).toThrow("outside the transfer chunk plan");
  expect(createFileRelayChunkPlan({ chunkSizeBytes: 4, sizeBytes: 0 }).chunkCount).toBe(0);
  expect(() => createFileRelayChunkPlan({ chunkSizeBytes: 0, sizeBytes: 1 })).toThrow("positive");
  expect(() => createFileRelayChunkPlan({ chunkSizeBytes: 1, sizeBytes: -1 })).toThrow(
    "non-negative",
  );
});

const createReply = (status: number, bytes: number[] = []) => ({
  arrayBuffer: async () => new Uint8Array(bytes).buffer,
  // Parsing waits for the call: a reply without bytes can be made, but its json() rejects, as an
  // empty text isn't JSON.
  json: async () => JSON.parse(String.fromCharCode(...bytes)),
  ok: status < 300,
  status,
});

test("names a piece in its path, and fails for an empty answer and a refusal", async () => {
  const sent: string[] = [];
  const replies = [createReply(200, [1, 2]), createReply(200), createReply(410)];
  const client = new FileRelayHttpClient({
    baseUrl: "http://relay//",
    fetchImpl: async (url, { headers, method }) => {
      sent.push(`${method} ${url} ${headers.authorization}`);
      // A call beyond the prepared replies gets a failure.
      return replies.shift() ?? createReply(500);
    },
  });
  const chunk = { chunkIndex: 2, token: "secret", transferId: "a/b" };
  expect(await client.downloadChunk(chunk)).toEqual(new Uint8Array([1, 2]));
  // The status of this reply is 200. The upload fails because the client reads the empty body as
  // JSON.
  await expect(client.uploadChunk({ ...chunk, bytes: new Uint8Array(3) })).rejects.toThrow();
  await expect(client.getTransferStatus("a/b", "secret")).rejects.toThrow(
    "File relay request failed: 410",
  );
  // Failed requests are noted, too. The slashes at the end of the base address are gone, and the
  // one in the transfer's ID is %2F, which keeps the ID a single part of the path.
  expect(sent).toEqual([
    "GET http://relay/v1/transfers/a%2Fb/chunks/2 Bearer secret",
    "PUT http://relay/v1/transfers/a%2Fb/chunks/2 Bearer secret",
    "GET http://relay/v1/transfers/a%2Fb/status Bearer secret",
  ]);
});
