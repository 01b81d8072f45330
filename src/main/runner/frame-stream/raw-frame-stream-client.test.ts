/*
 * Runs the client against a real TCP server on the loopback address, which plays the runner's
 * part. The server collects connections and tokens, the client's callback collects frames, and all
 * of these start afresh for each test. The tests write encoded frames to the accepted socket and
 * poll for the result, since sockets deliver in their own time. The reconnect test also takes over
 * the timers, to step through the delays without waiting.
 */
import { type AddressInfo, createServer, type Server, type Socket } from "node:net";
import type { RawFramePayload, RawFrameStreamReadyPayload } from "@retrovane/shared/emulation";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { encodeRawFrame } from "../../../../tests/fixtures/encode-raw-frame.ts";
import { RawFrameStreamClient } from "./raw-frame-stream-client.ts";

let server: Server;
let connections: Socket[];
let tokens: string[];
let frames: RawFramePayload[];
let client: RawFrameStreamClient;

beforeEach(async () => {
  connections = [];
  tokens = [];
  frames = [];
  client = new RawFrameStreamClient((frame) => frames.push(frame as RawFramePayload), false);
  server = createServer((socket) => {
    connections.push(socket);
    // Without a listener, a connection reset by the client would be thrown as an uncaught error.
    socket.on("error", () => {});
    socket.on("data", (token) => tokens.push(token.toString()));
  });
  // Port 0 lets the system choose a free one, which announcement reads back.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
});

afterEach(() => {
  vi.useRealTimers();
  client.disconnect();
  // Closing the server only stops new connections; the open ones have to be ended separately.
  for (const connection of connections) connection.destroy();
  server.close();
});

function announcement(change: Partial<RawFrameStreamReadyPayload> = {}) {
  const { port } = server.address() as AddressInfo;
  return {
    host: "127.0.0.1",
    port,
    protocolVersion: 1,
    sessionId: "s",
    token: "secret",
    ...change,
  };
}

async function connect(): Promise<Socket> {
  client.connect(announcement());
  // Once the token has arrived, the connection stands and the test can write frames to it.
  await expect.poll(() => tokens).toHaveLength(1);
  return connections[0] as Socket;
}

const frameIndexes = () => frames.map(({ frameIndex }) => frameIndex);

it("sends the token and delivers a frame split over many chunks", async () => {
  const runner = await connect();
  expect(tokens).toEqual(["secret\n"]);
  // Two rows of 3 pixels with 4 bytes each make 24 bytes, and a pitch of 12.
  const pixels = Buffer.from(Array.from({ length: 24 }, (_, index) => index));
  const bytes = encodeRawFrame({ frameIndex: 7, height: 2, pixels, width: 3 });
  for (const byte of bytes) {
    runner.write(Buffer.of(byte));
    // Gives the event loop a turn after each byte, so that the bytes don't all go out together.
    await new Promise(setImmediate);
  }
  await expect.poll(() => frames).toHaveLength(1);
  const { data, ...description } = frames[0] as RawFramePayload;
  expect(description).toEqual({
    frameIndex: 7,
    height: 2,
    pitch: 12,
    pixelFormat: "rgba8888",
    sessionId: "session",
    transport: "raw-rgba",
    width: 3,
  });
  expect(data.byteLength).toBe(24);
  expect(Buffer.from(data)).toEqual(pixels);
});

describe("of what arrives together", () => {
  const frame = (frameIndex: number) => encodeRawFrame({ frameIndex });
  const wrongVersion = frame(9);
  // The version stands at byte 4 of the header and the payload length at byte 32.
  wrongVersion.writeUInt16BE(2, 4);
  const tooLarge = frame(9);
  tooLarge.writeUInt32BE(128 * 1024 * 1024 + 1, 32);
  // Exactly the limit is still accepted, so the client waits for a payload that doesn't come.
  const largest = frame(9);
  largest.writeUInt32BE(128 * 1024 * 1024, 32);

  // The last two columns are the frames delivered and whether the connection stays open. In the
  // first row, frame 4 is cut after its header and 4 more bytes, so frame 3 is the newest complete
  // one.
  it.each([
    [
      "only the newest complete frame",
      [frame(1), frame(2), frame(3), frame(4).subarray(0, 40)],
      [3],
      true,
    ],
    ["the frame before bytes that are no header", [frame(1), Buffer.alloc(36)], [1], false],
    ["the frame before one of another version", [frame(1), wrongVersion], [1], false],
    ["nothing of a frame that is too large", [tooLarge.subarray(0, 36)], [], false],
    ["nothing yet of the largest frame", [largest], [], true],
  ])("delivers %s", async (_name, parts, delivered, staysOpen) => {
    const runner = await connect();
    const closed = vi.fn();
    runner.on("close", closed);
    runner.write(Buffer.concat(parts));
    // That a connection stays open can't be polled for, so this gives a wrong close time to show.
    if (staysOpen) await new Promise((resolve) => setTimeout(resolve, 50));
    else await expect.poll(() => closed).toHaveBeenCalled();
    await expect.poll(frameIndexes).toEqual(delivered);
    expect(closed).toHaveBeenCalledTimes(staysOpen ? 0 : 1);
  });
});

it.each([{ host: "192.0.2.1" }, { protocolVersion: 2 }])(
  "refuses %o and ends the stream before it",
  async (change) => {
    // Starts with a working stream, because the refusal must end that one too.
    const runner = await connect();
    const closed = new Promise((resolve) => runner.on("close", resolve));
    client.connect(announcement(change));
    await closed;
    expect(connections).toHaveLength(1);
  },
);

it("reconnects ever more slowly until it succeeds, and not after a disconnect", async () => {
  const runner = await connect();
  // Leaves setImmediate real, which untilTrue needs to let the sockets proceed.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const delays = vi.spyOn(globalThis, "setTimeout");
  const { port } = server.address() as AddressInfo;
  // From here on new attempts are refused, while the existing connection lasts until it is
  // destroyed below.
  server.close();
  runner.destroy();
  // The delay doubles from 250 ms and stays at 2000 ms once it gets there.
  for (const expectedDelay of [250, 500, 1000, 2000, 2000]) {
    await untilTrue(() => delays.mock.calls.length === 1);
    expect(delays.mock.calls[0]?.[1]).toBe(expectedDelay);
    delays.mockClear();
    vi.advanceTimersByTime(expectedDelay);
  }
  await untilTrue(() => delays.mock.calls.length === 1);
  // The same port as before, since the client retries with the announcement it was given.
  server.listen(port, "127.0.0.1");
  vi.advanceTimersByTime(2000);
  await untilTrue(() => tokens.length === 2);

  delays.mockClear();
  connections[1]?.destroy();
  await untilTrue(() => delays.mock.calls.length === 1);
  // The successful connection has reset the count, so the delay is 250 ms again and not 2000.
  expect(delays.mock.calls[0]?.[1]).toBe(250);
  client.disconnect();
  // The retry that was pending a moment ago has been cancelled.
  expect(vi.getTimerCount()).toBe(0);
});

/** Waits without a timer, since those are ours here. */
async function untilTrue(isTrue: () => boolean): Promise<void> {
  while (!isTrue()) await new Promise(setImmediate);
}
