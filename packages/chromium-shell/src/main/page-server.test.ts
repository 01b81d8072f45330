import http from "node:http";
import { expect, test } from "vitest";
import { pageHost, pageOrigin } from "../protocol/addresses.ts";
import { pageServer } from "./page-server.ts";

const { name, value } = pageServer.cookie;
const ownHeaders = { host: pageHost, cookie: `theme=dark; ${name}=${value}` };
pageServer.source = {
  base: "",
  answer: async (_request, response) => void response.end("the page"),
};
const bridge = pageServer.expectSocket(() => {});
const bridgePath = new URL(bridge.address).pathname;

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

const upgrade = {
  connection: "Upgrade",
  upgrade: "websocket",
  "sec-websocket-key": "AAAAAAAAAAAAAAAAAAAAAA==",
  "sec-websocket-version": 13,
};

test.each([
  ["the browser of this start", "/", ownHeaders, "the page"],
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
