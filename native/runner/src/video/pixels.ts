/*
 * Turns a core's picture, in any of three pixel formats, into gapless RGBA. One entry point
 * allocates the result, the other writes into memory that the caller keeps. 32-bit pixels are
 * rearranged directly, while 16-bit ones are looked up in a table that is kept per format and
 * shared by later calls.
 */
import { PixelFormat } from "../core/core-interface.ts";
import type { CorePicture } from "../core/loaded-core.ts";

export interface Picture {
  height: number;
  /** 8-bit red, green, blue and alpha, row after row without gaps. */
  pixels: Uint8Array;
  width: number;
}

/** Every colour of the two 16-bit formats, made on first use. */
const colourTables = new Map<number, Uint32Array>();

export function pictureSize(picture: CorePicture): number {
  return picture.width * picture.height * 4;
}

export function convertPicture(from: CorePicture): Picture {
  const pixels = new Uint8Array(pictureSize(from));
  writeRgba(from, pixels);
  return { height: from.height, pixels, width: from.width };
}

/** `target` must begin at a multiple of four bytes. */
export function writeRgba(from: CorePicture, target: Uint8Array): void {
  const { height, pitch, pixels, width } = from;
  const out = new Uint32Array(target.buffer, target.byteOffset, width * height);
  let at = 0;
  if (from.format === PixelFormat.xrgb8888) {
    const source = new Uint32Array(pixels.buffer);
    for (let y = 0; y < height; y++) {
      // The pitch counts bytes, so it is divided by the pixel size to get an index: a pitch of 12
      // starts row 1 at 3.
      const row = (y * pitch) >> 2;
      for (let x = row; x < row + width; x++) {
        const colour = source[x] as number;
        out[at++] =
          0xff000000 | ((colour & 0xff) << 16) | (colour & 0xff00) | ((colour >> 16) & 0xff);
      }
    }
    return;
  }
  const table = colourTables.get(from.format) ?? makeColourTable(from.format);
  const source = new Uint16Array(pixels.buffer);
  for (let y = 0; y < height; y++) {
    const row = (y * pitch) >> 1;
    for (let x = row; x < row + width; x++) out[at++] = table[source[x] as number] as number;
  }
}

function makeColourTable(format: number): Uint32Array {
  const greenBits = format === PixelFormat.rgb565 ? 6 : 5;
  const table = new Uint32Array(0x10000);
  for (let colour = 0; colour < table.length; colour++) {
    // In 1555 this shifts by 10 and leaves the unused top bit above the five of red, where the
    // mask in `widen` drops it.
    const red = widen(colour >> (5 + greenBits), 5);
    const green = widen(colour >> 5, greenBits);
    const blue = widen(colour, 5);
    // Red sits in the lowest byte, which a little-endian machine stores first.
    table[colour] = 0xff000000 | (blue << 16) | (green << 8) | red;
  }
  colourTables.set(format, table);
  return table;
}

/** The lowest bits as a value from 0 to 255. */
function widen(value: number, bits: number): number {
  // With 5 bits the largest is 31, so 31 becomes 255 and 16 becomes 132.
  const largest = (1 << bits) - 1;
  return Math.round(((value & largest) * 255) / largest);
}
