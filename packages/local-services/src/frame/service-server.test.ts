/*
 * Runs a real server on a free local port and talks to it through fetch, raw TCP and WebSocket.
 * Each test gets a new folder, context and server, with one service that stores lists and one
 * socket that echoes. The tests cover routing and storage, ordered misbehaviour, clients that
 * vanish, and admission to sockets.
 */
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import * as v from "valibot";
import { afterEach, beforeEach, expect, it } from "vitest";
import { WebSocket } from "ws";
import { ServiceContext } from "./context.ts";
import { type ReceivedRequest, Refusal } from "./received-request.ts";
import { ServiceServer } from "./service-server.ts";
import { Switches } from "./switches.ts";

let folder: string;
let server: ServiceServer;
let address: string;
let context: ServiceContext;
/**
 * Shared by all tests, so it is reset after each one.
 */
const switches = new Switches();
const endpoint = "PUT /v1/shelves/:id/games";

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-services-test-"));
  context = new ServiceContext(folder);
  const shelves = context.createRecord<Record<string, string[]>>("shelves", {});
  const service = {
    routes: {
      [endpoint]: (request: ReceivedRequest) => {
        const { id = "" } = request.parameters;
        const games = request.read(v.array(v.string()));
        shelves.value = { ...shelves.value, [id]: games };
        return shelves.value;
      },
    },
    sockets: {
      "/v1/echo": ({ headers }: ReceivedRequest) => {
        if (!headers.authorization) throw new Refusal(401, "Who is it?");
        return (socket: WebSocket) => socket.on("message", (data) => socket.send(data));
      },
    },
  };
  // Port 0 lets the system choose a free port, and `start` returns the one it got.
  server = new ServiceServer([service], context.clock, switches, () => {});
  address = `127.0.0.1:${await server.start("127.0.0.1", 0)}`;
});

afterEach(async () => {
  switches.reset();
  await server.stop();
  await rm(folder, { force: true, recursive: true });
});

/**
 * Written out by hand because the test has to cut the connection at the TCP level. The last
 * element, joined to the line before it, makes the empty line that ends the headers.
 */
const upgrade = (path: string) =>
  [
    `GET ${path} HTTP/1.1`,
    "Host: x",
    "Authorization: me",
    "Connection: Upgrade",
    "Upgrade: websocket",
    "Sec-WebSocket-Version: 13",
    "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==",
    "\r\n",
  ].join("\r\n");

function put(body: unknown): Promise<Response> {
  // The "%20" must arrive as a space in the parameter, and the query must not disturb the match.
  const url = `http://${address}/v1/shelves/my%20own/games?new`;
  return fetch(url, { body: JSON.stringify(body), method: "PUT" });
}

it("routes, checks and keeps what it is sent", async () => {
  expect(await (await put(["Tetris"])).json()).toEqual({ "my own": ["Tetris"] });
  expect((await put([1])).status).toBe(400);
  // A second context on the same folder reads the value back, which shows that it outlives the
  // first context's memory.
  expect(new ServiceContext(folder).createRecord("shelves", {}).value).toEqual({
    "my own": ["Tetris"],
  });
});

it("misbehaves as it is told", async () => {
  // The two single orders are used up first, in turn; the third request meets the standing 503.
  switches.always(endpoint, { body: { error: "down" }, status: 503 });
  switches.once(endpoint, { isGarbled: true });
  switches.once(endpoint, { isSilent: true });
  // The full answer, {"my own":["Tetris"]}, has 21 bytes, and half of it rounds down to these 10.
  expect(await (await put(["Tetris"])).text()).toBe('{"my own":');
  const silent = put(["Tetris"]);
  // The silent request can't win the race, since it stays open without an answer.
  expect(await Promise.race([silent.catch(() => "ended"), put([])])).toMatchObject({ status: 503 });
  switches.reset();
  context.clock.move(86_400_000);
  const { headers, status } = await put([]);
  expect(status).toBe(200);
  // The clock is a day ahead, 86,400,000 ms. The lower bound leaves 400 seconds for the time the
  // test takes and for the header's whole seconds.
  expect(Date.parse(headers.get("date") ?? "") - Date.now()).toBeGreaterThan(86_000_000);
  // Stopping has to end the request that is still waiting. The server then starts again so that
  // `afterEach` has one to stop.
  await server.stop();
  expect(await silent.catch(() => "ended")).toBe("ended");
  await server.start("127.0.0.1", 0);
});

// The first case promises 9 bytes and sends one, the second asks for a socket that doesn't exist,
// and the third breaks the protocol after a good handshake.
it.each([
  ["in the middle of a request", "PUT / HTTP/1.1\r\nHost: x\r\nContent-Length: 9\r\n\r\n["],
  ["before its socket is open", upgrade("/nowhere")],
  ["after a garbled message", `${upgrade("/v1/echo")}garbled`],
])("lives on when a program is gone %s", async (_when, sent) => {
  const program = connect(Number(address.split(":")[1]), "127.0.0.1");
  await once(program, "connect");
  program.write(sent);
  // Gives the server time to take in the bytes before the connection is reset, and the second wait
  // lets it notice the reset.
  await delay(50);
  program.resetAndDestroy();
  await delay(50);
  expect((await put([])).status).toBe(200);
});

it("opens a socket only for whom the service admits", async () => {
  // Without the header the service refuses during the handshake, and the client reports the status
  // as an error.
  const refused = new WebSocket(`ws://${address}/v1/echo`);
  const [error] = await once(refused, "error").catch((failure) => [failure]);
  expect(error.message).toContain("401");
  const socket = new WebSocket(`ws://${address}/v1/echo`, { headers: { Authorization: "me" } });
  await once(socket, "open");
  socket.send("hello");
  expect(String((await once(socket, "message"))[0])).toBe("hello");
});
