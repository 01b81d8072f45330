/*
 * Feeds a page bridge messages that fail and checks that a good one after them still gets through.
 * No browser takes part: the test picks up the function that the bridge hands to expectSocket and
 * calls it with a plain emitter as the socket.
 */
import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { encodeMessage } from "../protocol/cloned-message.ts";
import { PageBridge } from "./page-bridge.ts";
import { pageServer } from "./page-server.ts";

test("a message that makes no sense fails alone", () => {
  const expectSocket = vi.spyOn(pageServer, "expectSocket");
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const send = vi.fn((channel: string) => {
    if (channel === "fails") throw new Error("no such window");
  });
  new PageBridge({ invoke: async () => {}, send });
  const socket = Object.assign(new EventEmitter(), { send: vi.fn() });
  expectSocket.mock.lastCall?.[0](socket as unknown as WebSocket);
  // The bridge expects an ArrayBuffer of just the message, while the encoded bytes may be a view
  // into a larger one.
  const receive = (bytes: Uint8Array) =>
    socket.emit("message", bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.length));
  const message = (channel: string) => encodeMessage({ args: [], channel, type: "send" });
  receive(new Uint8Array([1, 2, 3]));
  receive(encodeMessage(null));
  receive(message("fails"));
  receive(message("works"));
  // One warning each for bytes that can't be decoded, for null, which has no type to read, and for
  // the send that throws.
  expect(warn).toHaveBeenCalledTimes(3);
  expect(send.mock.lastCall).toEqual(["works", []]);
});
