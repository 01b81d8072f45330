/**
 * Decodes the fixed big-endian header in front of each raw frame. Signature, version, header
 * length and payload size are checked before any field is handed out, and a failed check returns a
 * text for the log instead of throwing.
 */
export const rawFrameProtocolVersion = 1;
export const rawFrameHeaderLength = 36;
export const maximumFramePayloadBytes = 128 * 1024 * 1024;

const magic = Buffer.from("RVRF").readUInt32BE();

export interface RawFrameHeader {
  /**
   * Sent as 64 bits, so exact only up to 2^53 - 1.
   */
  frameIndex: number;
  height: number;
  payloadLength: number;
  pitch: number;
  pixelFormatLength: number;
  sessionIdLength: number;
  /**
   * The distance to the next header: 36 + 7 + 8 + 24 = 75 for session "session", format "rgba8888"
   * and 24 bytes of pixels.
   */
  totalLength: number;
  width: number;
}

/** The header in these 36 bytes, or the reason why they are none. */
export function decodeRawFrameHeader(bytes: Buffer): RawFrameHeader | string {
  if (bytes.readUInt32BE(0) !== magic) {
    return "Raw frame stream sent an invalid frame header.";
  }
  const version = bytes.readUInt16BE(4);
  const headerLength = bytes.readUInt16BE(6);
  if (version !== rawFrameProtocolVersion || headerLength !== rawFrameHeaderLength) {
    return `Raw frame stream header mismatch: version=${version} headerLength=${headerLength}`;
  }
  const payloadLength = bytes.readUInt32BE(32);
  // Limits how much the client will queue while it waits for one frame.
  if (payloadLength > maximumFramePayloadBytes) {
    return `Raw frame payload too large: ${payloadLength}`;
  }
  const sessionIdLength = bytes.readUInt16BE(28);
  const pixelFormatLength = bytes.readUInt16BE(30);
  return {
    frameIndex: Number(bytes.readBigUInt64BE(8)),
    height: bytes.readUInt32BE(20),
    payloadLength,
    pitch: bytes.readUInt32BE(24),
    pixelFormatLength,
    sessionIdLength,
    totalLength: rawFrameHeaderLength + sessionIdLength + pixelFormatLength + payloadLength,
    width: bytes.readUInt32BE(16),
  };
}
