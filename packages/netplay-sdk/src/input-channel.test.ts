/*
 * Pins down the byte layout of the input channel, its round trips and its refusals. Most cases
 * start from one batch builder and alter either the batch before encoding or the bytes after it.
 */
import { expect, test } from "vitest";
import {
  encodeServerFrame,
  type NetplayInputBatch,
  NetplayInputBatchCodec,
  NetplayInputChannelCodec,
} from "./input-channel.ts";

const largest = Number.MAX_SAFE_INTEGER;

/**
 * Frame numbers count down from the largest safe integer, and a session epoch of 2 ** 32 puts 1
 * into the upper half and 0 into the lower, so both halves of the eight-byte fields are exercised.
 */
function createBatch(...payloads: number[][]): NetplayInputBatch {
  const frames = payloads.map((payload, index) => ({
    frame: largest - index,
    payload,
    playerIndex: 1,
  }));
  return { frames, playerIndex: 1, roomEpoch: largest, sessionEpoch: 2 ** 32 };
}

const bytesOf = (length: number) => new Array<number>(length).fill(255);

/** A valid batch with some of its bytes changed. */
function encodeWith(changes: Record<number, number>, batch = createBatch([1])): Uint8Array {
  // With its one-byte payload the default batch has 34 bytes: 4 is the type, 5 to 12 the room
  // epoch, 22 the frame count, 31 and 32 the payload length.
  return Object.assign(NetplayInputBatchCodec.encode(batch), changes);
}

const hexOf = (bytes: Uint8Array) =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");

test("lays out a batch and a server frame as every client reads them", () => {
  const epochs = { roomEpoch: 3, sessionEpoch: 4 };
  const frames = [{ frame: 258, payload: [7, 8], playerIndex: 1 }];
  expect(hexOf(NetplayInputBatchCodec.encode({ frames, playerIndex: 1, ...epochs }))).toBe(
    "5256493101000000000000000300000000000000040101000000000000010200020708",
  );
  expect(hexOf(encodeServerFrame({ canonicalFrame: 2, frame: 1, ...epochs }))).toBe(
    "52564631020000000000000003000000000000000400000000000000010000000000000002",
  );
});

// A frame without payload costs 23 + 10 = 33 bytes, which leaves 8159 for the payload of a full
// batch. The four frames carry 1, 2, 0 and 1 bytes.
test.each([
  ["an empty payload", createBatch([]), 33],
  ["four frames", createBatch([1], [2, 3], [], [255]), 23 + 4 * 10 + 4],
  ["the largest size", createBatch(bytesOf(8192 - 33)), 8192],
])("reads back a batch with %s", (_what, batch, size) => {
  const bytes = NetplayInputBatchCodec.encode(batch);
  expect(bytes.length).toBe(size);
  // As it comes out of a larger buffer.
  const received = new Uint8Array(size + 5);
  // Five zero bytes come first, so a decoder that ignored the array's offset would not find the
  // type.
  received.set(bytes, 5);
  const message = NetplayInputChannelCodec.decode(received.subarray(5));
  expect(message).toEqual({ batch, type: "inputBatch" });
});

test("tells a server frame from a batch of the same size", () => {
  const frame = { canonicalFrame: 5, frame: largest, roomEpoch: 1, sessionEpoch: 2 };
  expect(NetplayInputChannelCodec.decode(encodeServerFrame(frame))).toEqual({
    frame,
    type: "serverFrame",
  });
  // 23 + 10 + 4 makes 37 bytes, the length of a server frame.
  const batch = createBatch(bytesOf(4));
  expect(NetplayInputChannelCodec.decode(NetplayInputBatchCodec.encode(batch)).type).toBe(
    "inputBatch",
  );
});

// Sizes lie just past a limit: 33 + 8160 is 8193, and 65,536 is one more than two bytes can count.
// The latter exceeds the batch size as well, but payloads are checked before the sum.
test.each<[string, Partial<NetplayInputBatch>]>([
  ["Netplay input batch is empty.", createBatch()],
  ["Netplay input batch contains too many frames.", createBatch([], [], [], [], [])],
  ["Netplay input batch is too large.", createBatch(bytesOf(8192 - 32))],
  ["Netplay input frame payload is too large.", createBatch(bytesOf(65_536))],
  ["Netplay payload byte must fit in one byte.", createBatch([256])],
  ["Netplay playerIndex must fit in one byte.", { playerIndex: -1 }],
  ["Netplay input frame player does not match batch player.", { playerIndex: 0 }],
  ["Netplay roomEpoch must be a non-negative safe integer.", { roomEpoch: 2 ** 53 }],
  ["Netplay sessionEpoch must be a non-negative safe integer.", { sessionEpoch: 0.5 }],
])("writes none of which it must say: %s", (error, changes) => {
  expect(() => NetplayInputBatchCodec.encode({ ...createBatch([1]), ...changes })).toThrow(error);
});

// Cut to 24 bytes, the batch has its header but no whole frame header. Byte 32 set to 2 claims one
// payload byte more than there is. Byte 6 set to 32 lifts the room epoch from 0x1fffffffffffff
// past the safe range.
test.each([
  ["Netplay input batch is malformed.", encodeWith({}).subarray(0, 24)],
  ["Netplay input batch is malformed.", encodeWith({ 32: 2 })],
  ["Netplay input batch is malformed.", new Uint8Array([...encodeWith({}), 0])],
  ["Netplay input batch is malformed.", new Uint8Array([...encodeWith({}), ...bytesOf(8192)])],
  ["Netplay input batch is empty.", encodeWith({ 22: 0 })],
  ["Netplay input batch contains too many frames.", encodeWith({ 22: 5 })],
  ["Netplay input batch integer exceeds the safe range.", encodeWith({ 6: 32 })],
  ["Netplay input channel message type is unsupported.", encodeWith({ 4: 2 })],
  ["Netplay input channel message type is unsupported.", new Uint8Array(3)],
])("refuses what it can't read: %s", (error, bytes) => {
  expect(() => NetplayInputChannelCodec.decode(bytes)).toThrow(error);
});
