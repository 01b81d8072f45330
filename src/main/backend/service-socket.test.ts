import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, it, onTestFinished, vi } from "vitest";
import { WebSocketServer } from "ws";
import { openServiceSocket, type SocketListener, SocketRefusal } from "./service-socket.ts";

async function start(server: Server): Promise<string> {
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

function createSigner() {
  return { clearCachedSession: vi.fn(), createHeaders: vi.fn() };
}

const request = { headers: { "x-signed": "yes" }, pathAndQuery: "/socket?a=%C3%A4" };

it("loses none of the messages that come with the opening, and is silent once closed", async () => {
  const server = createServer();
  const sockets = new WebSocketServer({ server });
  const closed = new Promise((resolve) => {
    sockets.on("connection", (socket, message) => {
      socket.send(`${message.url} ${message.headers["x-signed"]}`);
      socket.on("message", (data) => socket.send(`got ${data}`));
      socket.on("close", (code, reason) => resolve(`${code} ${reason}`));
    });
  });
  const socket = await openServiceSocket(await start(server), request, createSigner());
  // Whoever opened it may have to wait for something else first.
  await new Promise((resolve) => setTimeout(resolve, 50));
  const messages: string[] = [];
  const listener: SocketListener = {
    onClose: vi.fn(),
    onError: vi.fn(),
    onMessage: (data) => messages.push(data.toString()),
  };
  socket.listen(listener);
  socket.send("hello");
  await vi.waitFor(() => expect(messages).toEqual(["/socket?a=%C3%A4 yes", "got hello"]));
  socket.close("done");
  expect(await closed).toBe("1000 done");
  await vi.waitFor(() => expect(socket.readyState).toBe(3));
  expect(listener.onClose).not.toHaveBeenCalled();
});

it("tells the status of a refusal, and lets the session be renewed where that may help", async () => {
  let status = 403;
  const server = createServer().on("upgrade", (_message, connection) =>
    connection.end(`HTTP/1.1 ${status} No\r\nContent-Length: 0\r\n\r\n`),
  );
  const address = await start(server);
  const signer = createSigner();
  const refusal = await openServiceSocket(address, request, signer).catch((error) => error);
  expect(refusal).toBeInstanceOf(SocketRefusal);
  expect(refusal.status).toBe(403);
  expect(signer.clearCachedSession).toHaveBeenCalledExactlyOnceWith(
    403,
    request.headers,
    undefined,
  );
  status = 404;
  await expect(openServiceSocket(address, request, signer)).rejects.toThrow("(HTTP 404)");
  expect(signer.clearCachedSession).toHaveBeenCalledOnce();
});

it("gives up on a line that swallows everything", async () => {
  const address = await start(createServer().on("upgrade", () => {}));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const attempt = expect(openServiceSocket(address, request, createSigner())).rejects.toThrow(
    "doesn't answer",
  );
  await vi.advanceTimersByTimeAsync(5_000);
  await attempt;
});

it("says that nobody is there", async () => {
  await expect(openServiceSocket("http://127.0.0.1:9", request, createSigner())).rejects.toThrow(
    "can't be reached",
  );
});
