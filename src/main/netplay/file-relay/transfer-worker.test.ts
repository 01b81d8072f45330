/*
 * Runs the transfer worker against a small HTTP server on this machine that keeps the pieces in
 * memory. Each test gets its own server, folder and grant. It steers the server through
 * `failures`, which piece requests use up one by one, and `state`, which shapes the answers about
 * the transfer's status. Uploads fill the same map that downloads read, so a test can also alter a
 * piece in between.
 */
import { createHash } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { buffer } from "node:stream/consumers";
import type { FileRelayTransferGrant } from "@retrovane/file-relay-sdk";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { NetplayTransferProgress } from "@retrovane/shared/netplay";
import { expect, it, onTestFinished } from "vitest";
import { DesktopNetplayFileHasher } from "../file-hasher.ts";
import { DesktopNetplayFileRelayTransferWorker } from "./transfer-worker.ts";

const content = "0123456789";
const worker = new DesktopNetplayFileRelayTransferWorker(new DesktopNetplayFileHasher());

/** Keeps the pieces of one file; `failures` are the next answers to requests for pieces. */
async function startFileRelay() {
  // Keyed by request path in the order of arrival, so the third key belongs to the last piece.
  const pieces = new Map<string, Buffer>();
  const failures: (number | "breaks off")[] = [];
  // `isAway` breaks the connection of one status request and then clears itself. The members of
  // `status` override those of the grant in the answer.
  const state: { isAway?: boolean; status: Record<string, unknown> } = {
    status: { status: "ready" },
  };
  const server = createServer(async (request, response) => {
    const url = String(request.url);
    const body = await buffer(request);
    if (url.endsWith("/status")) {
      if (!state.isAway) return response.end(JSON.stringify({ ...grant, ...state.status }));
      state.isAway = false;
      return request.socket.resetAndDestroy();
    }
    // With nothing queued, a request succeeds.
    const failure = failures.shift() ?? 200;
    if (failure === "breaks off") {
      // Promises four bytes, sends one and cuts the connection a little later, so the failure
      // comes while the answer is being read, not before it.
      response.writeHead(200, { "content-length": 4 }).write("0");
      return setTimeout(() => request.socket.resetAndDestroy(), 50);
    }
    response.statusCode = failure;
    if (response.statusCode !== 200) return response.end();
    // Reached after a success only, so a refused piece isn't stored.
    if (request.method === "PUT") pieces.set(url, body);
    return response.end(request.method === "PUT" ? "{}" : pieces.get(url));
  });
  // Port 0 lets the system pick a free one, which is why the grant is built after this.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  // Ten bytes in pieces of four make three: 4, 4 and 2. The slashes at the end of the address and
  // inside the id are there to see how the request path is put together.
  const grant: FileRelayTransferGrant = {
    chunkCount: 3,
    chunkSizeBytes: 4,
    relayUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}//`,
    role: "upload",
    sha256: createHash("sha256").update(content).digest("hex"),
    sizeBytes: content.length,
    token: "token",
    transferId: "a/b",
  };
  const folder = await createTestFolder({ "source.rom": content });
  const upload = (changes = {}, onProgress?: (progress: NetplayTransferProgress) => void) =>
    worker.uploadFile({
      grant: { ...grant, ...changes },
      onProgress,
      purpose: "temporary-rom",
      sourceFilePath: path.join(folder, "source.rom"),
    });
  const download = (changes = {}, signal?: AbortSignal) =>
    worker.downloadFile({
      destinationFilePath: path.join(folder, "got", "payload.rom"),
      grant: { ...grant, role: "download", ...changes },
      purpose: "temporary-rom",
      signal,
    });
  return { download, failures, folder, pieces, state, upload };
}

it("sends a file in pieces and puts them together again, though some fail at first", async () => {
  const { download, failures, pieces, upload } = await startFileRelay();
  const seen: unknown[] = [];
  // Uses up two of the three attempts for the first piece; the third goes through.
  failures.push(500, 502);
  await upload({}, ({ bytesComplete, chunkIndex, percentComplete, phase }) =>
    seen.push([phase, bytesComplete, chunkIndex, percentComplete]),
  );
  // Failed attempts leave no trace in the progress: one report per piece, with the share going
  // from 0 to 1.
  expect(seen).toEqual([
    ["validating", 0, null, 0],
    ["uploading", 4, 0, 0.4],
    ["uploading", 8, 1, 0.8],
    ["uploading", 10, 2, 1],
    ["complete", 10, null, 1],
  ]);
  expect([...pieces.keys()][2]).toBe("/v1/transfers/a%2Fb/chunks/2");
  // The first piece succeeds at once, the second on its last attempt.
  failures.push(200, 500, 500);
  expect(await readFile(await download(), "utf8")).toBe(content);
});

it("leaves nothing behind of a file that isn't what was promised", async () => {
  const { download, failures, folder, pieces, state, upload } = await startFileRelay();
  // Each grant is wrong in one member, and each of these uploads fails before a piece is sent.
  await expect(upload({ sizeBytes: 11 })).rejects.toThrow("payload size did not match");
  await expect(upload({ sha256: "0" })).rejects.toThrow("payload checksum did not match");
  await expect(upload({ chunkCount: 4 })).rejects.toThrow("chunk count did not match");
  await expect(upload({ role: "download" })).rejects.toThrow("is not a upload grant.");
  await upload();

  // All three attempts for the first piece fail, and the error of the last one is what the caller
  // sees.
  failures.push(500, 500, 503);
  await expect(download()).rejects.toThrow("File relay request failed: 503");
  const lastPiece = String([...pieces.keys()][2]);
  // The last piece should have two bytes. This one is caught by its length; "8x" below has the
  // right length and is caught by the checksum of the whole file.
  pieces.set(lastPiece, Buffer.from("89 and much more"));
  await expect(download()).rejects.toThrow("chunk size did not match");
  pieces.set(lastPiece, Buffer.from("8x"));
  await expect(download()).rejects.toThrow("payload checksum did not match");
  await expect(download({}, AbortSignal.abort())).rejects.toThrow();
  // A failed transfer tells its own reason if it has one, otherwise a general message. The last
  // case has no status at all, but the mismatch with the grant is found first.
  for (const [status, message] of [
    [{ status: "expired" }, "File relay transfer failed."],
    [{ failureReason: "Too late.", status: "failed" }, "Too late."],
    [{ chunkCount: 4 }, "File relay status did not match its grant."],
  ] as const) {
    state.status = status;
    await expect(download()).rejects.toThrow(message);
  }
  // The folder was made by the downloads, yet neither the payload nor a partial file is left in
  // it.
  expect(await readdir(path.join(folder, "got"))).toEqual([]);
});

it("asks again for a piece whose answer broke off, and whether there are any", async () => {
  const { download, failures, state, upload } = await startFileRelay();
  await upload();
  // The first status request gets no answer, which counts as not ready yet, so the worker asks
  // again. Status requests don't use up `failures`: the first piece arrives, the second breaks off
  // once and is fetched again.
  state.isAway = true;
  failures.push(200, "breaks off");
  expect(await readFile(await download(), "utf8")).toBe(content);
});
