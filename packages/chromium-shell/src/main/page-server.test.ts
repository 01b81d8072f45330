/*
 * Asks the page server over real connections, as the browser with its token and as others without
 * it, and checks who gets what. The server is one object for all the tests: its page, first page
 * and one expected socket are set up before they run, and it begins to listen when the port is
 * first asked for.
 */
import { once } from "node:events";
import http from "node:http";
import net from "node:net";
import { text } from "node:stream/consumers";
import { expect, test, vi } from "vitest";
import { pageHost, pageOrigin, startPage } from "../protocol/addresses.ts";
import { pageServer } from "./page-server.ts";

const { name, value } = pageServer.cookie;
/**
 * A second cookie stands before the token, so the server has to find it in a list.
 */
const ownHeaders = { host: pageHost, cookie: `theme=dark; ${name}=${value}` };
pageServer.source = {
  base: "",
  // Gives back any cookie it receives, so "the page" also proves that the token was taken off
  // before the request got here.
  answer: async ({ headers }, response) => void response.end(headers.cookie ?? "the page"),
};
pageServer.firstPage = "a first page";
const bridge = pageServer.expectSocket(() => {});
const bridgePath = new URL(bridge.address).pathname;

/**
 * Turns each outcome into a word: the first piece of the body, "a socket" after an upgrade, or
 * "nothing" when the connection is cut.
 */
async function ask(path: string, headers: object): Promise<string> {
  const port = await pageServer.port();
  return new Promise((resolve) => {
    http
      .get({ host: "127.0.0.1", port, path, headers: { ...headers } }, async (response) => {
        resolve(String((await response.toArray())[0]));
      })
      .on("upgrade", (_response, socket) => {
        socket.destroy();
        resolve("a socket");
      })
      .on("error", () => resolve("nothing"));
  });
}

/**
 * The first two headers make Node treat the request as an upgrade; the ws library wants the other
 * two before it completes the handshake.
 */
const upgrade = {
  connection: "Upgrade",
  upgrade: "websocket",
  "sec-websocket-key": "AAAAAAAAAAAAAAAAAAAAAA==",
  "sec-websocket-version": 13,
};

// The guessed token has the right length, 64 hex digits for 32 bytes, so only its value is wrong.
// The socket nobody offered differs from the bridge's path by one character at its end.
test.each([
  ["the browser of this start", "/", ownHeaders, "the page"],
  ["an address that isn't one", "/.shell/scheme?%zz", ownHeaders, "nothing"],
  ["a browser without its token", new URL(startPage).pathname, {}, "a first page"],
  ["another program", "/", { host: pageHost }, "nothing"],
  ["one that guesses", "/", { ...ownHeaders, cookie: `${name}=${"0".repeat(64)}` }, "nothing"],
  ["a page under a name of its own", "/", { ...ownHeaders, host: "evil.example" }, "nothing"],
  ["a foreign page", "/", { ...ownHeaders, origin: "http://evil.example" }, "nothing"],
  ["the bridge", bridgePath, { ...ownHeaders, ...upgrade, origin: pageOrigin }, "a socket"],
  ["another program's socket", bridgePath, { host: pageHost, ...upgrade }, "nothing"],
  ["a socket nobody offered", `${bridgePath}0`, { ...ownHeaders, ...upgrade }, "nothing"],
])("%s gets what it should", async (_name, path, headers, answer) => {
  expect(await ask(path, headers)).toBe(answer);
});

// Each of these would get an answer from Node by itself: an error for the first, which isn't HTTP,
// and for the second, which names no host, then 100 for the third and 417 for the last.
test.each([
  "hello",
  "GET / HTTP/1.1",
  `GET / HTTP/1.1\r\nHost: ${pageHost}\r\nExpect: 100-continue`,
  `GET / HTTP/1.1\r\nHost: ${pageHost}\r\nExpect: an answer`,
])("a program that says %j gets not a byte", async (words) => {
  const socket = net.connect(await pageServer.port(), "127.0.0.1");
  socket.write(`${words}\r\n\r\n`);
  // The text is complete only when the connection ends, so this shows both that the server hung up
  // and that it said nothing.
  expect(await text(socket)).toBe("");
});

test("programs without the token can't hold many connections, nor for long", async () => {
  // Only these two are replaced, so the ten seconds below pass at once while the sockets go on
  // working for real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const port = await pageServer.port();
  const connect = async () => {
    const socket = net.connect(port, "127.0.0.1").on("error", () => {});
    await once(socket, "connect");
    return socket;
  };
  const own = await connect();
  own.write(`GET / HTTP/1.1\r\nHost: ${pageHost}\r\nCookie: ${ownHeaders.cookie}\r\n\r\n`);
  // The answer shows that the token was accepted before the others arrive, so this connection
  // doesn't count among them.
  await once(own, "data");
  const strangers = await Promise.all(Array.from({ length: 100 }, connect));
  // A socket that nobody reads doesn't notice its end, so each is set flowing before it is
  // counted.
  const countOpen = () => strangers.filter((socket) => !socket.resume().closed).length;
  // Of the 100 connections 20 may stay, and those are gone as well once their time is up.
  await expect.poll(countOpen).toBe(20);
  vi.advanceTimersByTime(10_000);
  await expect.poll(countOpen).toBe(0);
  expect(own.closed).toBe(false);
  own.destroy();
  vi.useRealTimers();
});
