/** One frame as a runner writes it to its raw frame stream. */
export function encodeRawFrame({
  frameIndex,
  height = 1,
  pixels = Buffer.alloc(4),
  sessionId = "session",
  width = 1,
}: {
  frameIndex: number;
  height?: number;
  /**
   * The default fits a frame of one pixel. Other sizes need their own bytes, as nothing here
   * compares the two.
   */
  pixels?: Buffer;
  sessionId?: string;
  width?: number;
}): Buffer {
  const session = Buffer.from(sessionId);
  const pixelFormat = Buffer.from("rgba8888");
  const header = Buffer.alloc(36);
  header.write("RVRF", "latin1");
  header.writeUInt16BE(1, 4);
  header.writeUInt16BE(header.length, 6);
  header.writeBigUInt64BE(BigInt(frameIndex), 8);
  header.writeUInt32BE(width, 16);
  header.writeUInt32BE(height, 20);
  // Bytes in a row, without padding: a width of 640 gives 2560.
  header.writeUInt32BE(width * 4, 24);
  // Counted in bytes, which can exceed the number of characters.
  header.writeUInt16BE(session.length, 28);
  header.writeUInt16BE(pixelFormat.length, 30);
  header.writeUInt32BE(pixels.length, 32);
  return Buffer.concat([header, session, pixelFormat, pixels]);
}
