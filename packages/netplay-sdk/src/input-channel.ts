/*
 * Packs player inputs and relay progress into binary messages and reads them back. Both kinds open
 * with the same 21 bytes, a magic number, a type and two epochs, and then differ. Numbers are
 * big-endian; epochs and frame numbers take eight bytes. Encoding a batch validates it before
 * writing, decoding checks lengths while walking through the frames, and the channel codec picks
 * the decoder by size and type.
 */
import type { NetplayEpochs, NetplayInputFrame } from "./room-messages.ts";

/** One to four input frames of one player. */
export interface NetplayInputBatch extends NetplayEpochs {
  frames: NetplayInputFrame[];
  playerIndex: number;
}

/** How far the relay has come. */
export interface NetplayServerFrame extends NetplayEpochs {
  canonicalFrame: number;
  /** The highest frame whose inputs are all there. */
  frame: number;
}

export type NetplayInputChannelMessage =
  | { batch: NetplayInputBatch; type: "inputBatch" }
  | { frame: NetplayServerFrame; type: "serverFrame" };

export const maxInputBatchFrames = 4;

const inputBatchMagic = 0x52564931; // "RVI1"
const inputBatchType = 1;
const serverFrameMagic = 0x52564631; // "RVF1"
const serverFrameType = 2;
/**
 * 4 bytes of magic, 1 of type, 8 for each epoch, then the player index at 21 and the frame count
 * at 22.
 */
const batchHeaderBytes = 23;
/**
 * 8 bytes of frame number and 2 of payload length.
 */
const frameHeaderBytes = 10;
/**
 * The common 21 bytes, then the frame at 21 and the canonical frame at 29.
 */
const serverFrameBytes = 37;
const maxInputBatchBytes = 8192;
/**
 * The most that the two-byte length can hold. The batch limit is reached sooner: a single frame
 * has room for 8192 - 33 = 8159 bytes.
 */
const maxPayloadBytes = 65_535;

export const NetplayInputBatchCodec = {
  encode(batch: NetplayInputBatch): Uint8Array<ArrayBuffer> {
    // Has to come before the writes, because typed arrays and views wrap numbers silently: 256
    // would be stored as 0.
    validateBatch(batch);
    const size = batch.frames.reduce(
      (sum, { payload }) => sum + frameHeaderBytes + payload.length,
      batchHeaderBytes,
    );
    if (size > maxInputBatchBytes) throw new Error("Netplay input batch is too large.");
    const bytes = new Uint8Array(size);
    const view = new DataView(bytes.buffer);
    writeHeader(view, inputBatchMagic, inputBatchType, batch);
    view.setUint8(21, batch.playerIndex);
    view.setUint8(22, batch.frames.length);
    let offset = batchHeaderBytes;
    for (const { frame, payload } of batch.frames) {
      writeInteger(view, offset, frame);
      view.setUint16(offset + 8, payload.length);
      bytes.set(payload, offset + frameHeaderBytes);
      offset += frameHeaderBytes + payload.length;
    }
    return bytes;
  },

  decode(bytes: Uint8Array): NetplayInputBatch {
    const malformed = "Netplay input batch is malformed.";
    if (bytes.length < batchHeaderBytes || bytes.length > maxInputBatchBytes) {
      throw new Error(malformed);
    }
    const view = createView(bytes);
    if (!hasType(view, inputBatchMagic, inputBatchType)) {
      throw new Error("Netplay input batch type is unsupported.");
    }
    // Frames carry no player of their own in the bytes; each gets this one.
    const playerIndex = view.getUint8(21);
    const batch: NetplayInputBatch = { ...readEpochs(view), frames: [], playerIndex };
    const frameCount = view.getUint8(22);
    requireFrameCount(frameCount);
    let offset = batchHeaderBytes;
    for (let index = 0; index < frameCount; index++) {
      const start = offset + frameHeaderBytes;
      // Bounds are tested before reading on: a view throws a RangeError past its end, and
      // `subarray` would quietly cut the payload short.
      if (start > bytes.length) throw new Error(malformed);
      const frame = readInteger(view, offset);
      // The right side still uses the old offset; afterwards it points at the next frame. A frame
      // at 23 with 2 payload bytes moves it to 35.
      offset = start + view.getUint16(offset + 8);
      if (offset > bytes.length) throw new Error(malformed);
      batch.frames.push({ frame, payload: Array.from(bytes.subarray(start, offset)), playerIndex });
    }
    // Bytes left over after the last frame are refused too.
    if (offset !== bytes.length) throw new Error(malformed);
    return batch;
  },
};

export function encodeServerFrame(serverFrame: NetplayServerFrame): Uint8Array<ArrayBuffer> {
  // Epochs and frames must already be non-negative safe integers, as this path writes them without
  // `validateBatch`.
  const bytes = new Uint8Array(serverFrameBytes);
  const view = new DataView(bytes.buffer);
  writeHeader(view, serverFrameMagic, serverFrameType, serverFrame);
  writeInteger(view, 21, serverFrame.frame);
  writeInteger(view, 29, serverFrame.canonicalFrame);
  return bytes;
}

/** `NetplayInputChannelCodec` has looked at the type. */
export function decodeServerFrame(bytes: Uint8Array): NetplayServerFrame {
  if (bytes.length !== serverFrameBytes) throw new Error("Netplay server frame is malformed.");
  const view = createView(bytes);
  return {
    ...readEpochs(view),
    canonicalFrame: readInteger(view, 29),
    frame: readInteger(view, 21),
  };
}

/** Reads any binary message of an input socket. */
export const NetplayInputChannelCodec = {
  decode(bytes: Uint8Array): NetplayInputChannelMessage {
    const view = createView(bytes);
    // The length is compared first, as `hasType` reads five bytes and would throw a RangeError on
    // fewer. A batch of 37 bytes isn't taken for a server frame, since the magic differs.
    if (bytes.length >= batchHeaderBytes && hasType(view, inputBatchMagic, inputBatchType)) {
      return { batch: NetplayInputBatchCodec.decode(bytes), type: "inputBatch" };
    }
    if (bytes.length === serverFrameBytes && hasType(view, serverFrameMagic, serverFrameType)) {
      return { frame: decodeServerFrame(bytes), type: "serverFrame" };
    }
    throw new Error("Netplay input channel message type is unsupported.");
  },
};

function validateBatch({ frames, playerIndex, roomEpoch, sessionEpoch }: NetplayInputBatch): void {
  requireInteger("roomEpoch", roomEpoch);
  requireInteger("sessionEpoch", sessionEpoch);
  requireByte("playerIndex", playerIndex);
  requireFrameCount(frames.length);
  for (const input of frames) {
    requireInteger("frame", input.frame);
    if (input.playerIndex !== playerIndex) {
      throw new Error("Netplay input frame player does not match batch player.");
    }
    if (input.payload.length > maxPayloadBytes) {
      throw new Error("Netplay input frame payload is too large.");
    }
    for (const value of input.payload) requireByte("payload byte", value);
  }
}

function requireFrameCount(count: number): void {
  if (count === 0) throw new Error("Netplay input batch is empty.");
  if (count > maxInputBatchFrames) {
    throw new Error("Netplay input batch contains too many frames.");
  }
}

function requireInteger(name: string, value: number): void {
  if (!Number.isSafeInteger(value) || value < 0) {
    throw new Error(`Netplay ${name} must be a non-negative safe integer.`);
  }
}

function requireByte(name: string, value: number): void {
  if (!Number.isInteger(value) || value < 0 || value > 255) {
    throw new Error(`Netplay ${name} must fit in one byte.`);
  }
}

function createView(bytes: Uint8Array): DataView {
  // Offset and length are passed on because the array may be a slice of a larger buffer.
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

function hasType(view: DataView, magic: number, type: number): boolean {
  return view.getUint32(0) === magic && view.getUint8(4) === type;
}

function writeHeader(view: DataView, magic: number, type: number, epochs: NetplayEpochs): void {
  view.setUint32(0, magic);
  view.setUint8(4, type);
  writeInteger(view, 5, epochs.roomEpoch);
  writeInteger(view, 13, epochs.sessionEpoch);
}

function readEpochs(view: DataView): NetplayEpochs {
  return { roomEpoch: readInteger(view, 5), sessionEpoch: readInteger(view, 13) };
}

function writeInteger(view: DataView, offset: number, value: number): void {
  // Bitwise operators would cut the value to 32 bits, so it is split by arithmetic: 2 ** 32 + 5 is
  // written as 1 and 5.
  view.setUint32(offset, Math.floor(value / 2 ** 32));
  view.setUint32(offset + 4, value % 2 ** 32);
}

function readInteger(view: DataView, offset: number): number {
  const value = view.getUint32(offset) * 2 ** 32 + view.getUint32(offset + 4);
  // Eight bytes can hold more than a number represents exactly, so larger values are refused
  // instead of rounded.
  if (value > Number.MAX_SAFE_INTEGER) {
    throw new Error("Netplay input batch integer exceeds the safe range.");
  }
  return value;
}
