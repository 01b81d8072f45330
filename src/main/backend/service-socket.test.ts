/*
 * Opens sockets to a local test server and checks what the caller gets: messages held back until
 * it listens, an error that tells a refusal, silence or absence apart, and quiet after its own
 * close. The server's queue of refusals decides how the next opening ends.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { openServiceSocket, SocketRefusal } from "./service-socket.ts";
import { createTestSigner, startSocketServer } from "./testing/test-socket-server.ts";

const request = { headers: { "x-signed": "yes" }, pathAndQuery: "/socket?a=%C3%A4" };

it("loses none of the messages that come with the opening, and is silent once closed", async () => {
  // Sending right on connection lets the message arrive together with the handshake, before the
  // client has a listener.
  const server = await startSocketServer(({ request: { headers, url }, ...connection }) =>
    connection.socket.send(`${url} ${headers["x-signed"]}`),
  );
  const socket = await openServiceSocket(server.address, request, createTestSigner());
  // Whoever opened it may have to wait for something else first.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // The message has had 50 ms to arrive unheard; it is still there because the socket stays paused
  // until `listen`.
  const messages: string[] = [];
  const onClose = vi.fn();
  const onMessage = (data: Buffer) => messages.push(data.toString());
  socket.listen({ onClose, onError: vi.fn(), onMessage });
  await expect.poll(() => messages).toEqual(["/socket?a=%C3%A4 yes"]);
  socket.send("hello");
  // Closing drops the listener first, so `onClose` stays uncalled although the closing handshake
  // runs to its end, state 3.
  socket.close("done");
  await expect.poll(() => server.connections[0]?.farewell).toBe("1000 done");
  expect(server.connections[0]?.received).toEqual(["hello"]);
  await expect.poll(() => socket.readyState).toBe(3);
  expect(onClose).not.toHaveBeenCalled();
});

it("tells the status of a refusal, and lets the session be renewed where that may help", async () => {
  const { address, refusals } = await startSocketServer();
  // Of these two, 403 may mean an ended session and clears it, 404 doesn't. The server's bare
  // refusal has no Date header, hence the undefined below.
  refusals.push(403, 404);
  const signer = createTestSigner();
  const refusal = await openServiceSocket(address, request, signer).catch((error) => error);
  expect(refusal).toBeInstanceOf(SocketRefusal);
  expect(refusal.status).toBe(403);
  await expect(openServiceSocket(address, request, signer)).rejects.toThrow("(HTTP 404)");
  expect(signer.clearCachedSession.mock.calls).toEqual([[403, request.headers, undefined]]);
});

it("gives up on a line that swallows everything", async () => {
  const { address, refusals } = await startSocketServer();
  refusals.push(0);
  // The server is already up, and only the timeouts are faked, so network traffic goes on as usual
  // while the five seconds pass at once.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const attempt = openServiceSocket(address, request, createTestSigner());
  // The expectation must be attached before the clock moves, or the rejection would come while
  // nobody handles it.
  const outcome = expect(attempt).rejects.toThrow("doesn't answer");
  await vi.advanceTimersByTimeAsync(5_000);
  await outcome;
});

it("says that nobody is there", async () => {
  // Counts on nothing listening at port 9 of this machine.
  const attempt = openServiceSocket("http://127.0.0.1:9", request, createTestSigner());
  await expect(attempt).rejects.toThrow("can't be reached");
});
