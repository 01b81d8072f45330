/*
 * Checks that both 16-bit formats and the 32-bit one come out as the same RGBA bytes.
 */
import { expect, test } from "vitest";
import { PixelFormat } from "../core/core-interface.ts";
import { convertPicture } from "./pixels.ts";

test.each([
  { format: PixelFormat.rgb565, pixels: new Uint16Array([0xf800, 0x07e0, 0, 0x001f, 0xffff, 0]) },
  { format: PixelFormat.rgb1555, pixels: new Uint16Array([0x7c00, 0x03e0, 0, 0x001f, 0x7fff, 0]) },
  {
    format: PixelFormat.xrgb8888,
    pixels: new Uint32Array([0xff0000, 0x00ff00, 0, 0x0000ff, 0xffffff, 0]),
  },
])("packs pictures of format $format without the gap after each row", ({ format, pixels }) => {
  // Three values per row, of which the last is the gap: 6 bytes where two 16-bit pixels need 4, or
  // 12 where two 32-bit pixels need 8.
  const pitch = pixels.byteLength / 2;
  const bytes = new Uint8Array(pixels.buffer);
  expect(convertPicture({ format, height: 2, pitch, pixels: bytes, width: 2 })).toEqual({
    height: 2,
    pixels: new Uint8Array([
      ...[255, 0, 0, 255, 0, 255, 0, 255],
      ...[0, 0, 255, 255, 255, 255, 255, 255],
    ]),
    width: 2,
  });
});
