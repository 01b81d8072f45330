/*
 * Paints a cover into a plain array of RGB bytes and encodes it as PNG. The background comes
 * first, a vertical blend of two colours under diagonal stripes, and then the title in white
 * blocks. Colours and stripe width come from a hash of the title, so the same title gives the same
 * picture.
 */
import { createHash } from "node:crypto";
import { encode } from "fast-png";

const width = 300;
const height = 400;
const margin = 24;
const dot = 7;
const letterWidth = 3 * dot + dot;
const lineHeight = 5 * dot + 2 * dot;
/**
 * (300 - 48) / 28 gives 9 letters.
 */
const lettersInLine = Math.floor((width - 2 * margin) / letterWidth);

const letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
/** For each letter five rows of three dots, as four hexadecimal digits. */
const letterDots =
  "2bed6bae39236b6e79a779a4396b5bed7497126a5bad49275fed6b6d2b6a6ba42b7b6bad388e74925b6f5b6a5bfd5aad5a9272a77b6f2c9762a7628e5bc9798e39ef72927bef7bce";

/** A cover for games that have none: the title over colours of its own. */
export function drawCover(title: string): Uint8Array {
  const [hue = 0, stripes = 0] = createHash("sha1").update(title).digest();
  const top = toColour(hue / 256, 0.3);
  // The hue wraps around at 256: 230 becomes 34.
  const bottom = toColour(((hue + 60) % 256) / 256, 0.55);
  const data = new Uint8Array(width * height * 3);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Stripes are 18 to 41 pixels wide and slanted, as x + y is constant along a diagonal.
      const isStripe = Math.floor((x + y) / (18 + (stripes % 24))) % 2 === 0;
      const light = isStripe ? 1.12 : 1;
      for (const [channel, from] of top.entries()) {
        const mixed = from + ((bottom[channel] ?? 0) - from) * (y / height);
        data[(y * width + x) * 3 + channel] = Math.min(255, mixed * light);
      }
    }
  }
  for (const [line, text] of breakLines(title).entries()) {
    for (const [place, letter] of [...text].entries()) {
      drawLetter(data, letter, margin + place * letterWidth, margin + line * lineHeight);
    }
  }
  return encode({ channels: 3, data, height, width });
}

function drawLetter(data: Uint8Array, letter: string, left: number, top: number): void {
  const place = letters.indexOf(letter);
  // A space or a character without dots leaves its place empty.
  if (place < 0) return;
  const dots = Number.parseInt(letterDots.slice(place * 4, place * 4 + 4), 16);
  for (let y = 0; y < 5 * dot; y++) {
    for (let x = 0; x < 3 * dot; x++) {
      // Bit 14 is the top left dot and bit 0 the bottom right. At x 15, y 8 the dot is column 2 of
      // row 1, so 14 - 5 = bit 9.
      const bit = 14 - (Math.floor(y / dot) * 3 + Math.floor(x / dot));
      const start = ((top + y) * width + left + x) * 3;
      if ((dots >> bit) & 1) data.fill(255, start, start + 3);
    }
  }
}

function breakLines(title: string): string[] {
  const lines = [""];
  for (const word of title.toUpperCase().split(/\s+/)) {
    // "Game Boy Advance" becomes "GAME BOY" and "ADVANCE", since all of it would exceed 9 letters.
    // A word that is too long is cut, not continued.
    const line = `${lines.at(-1)} ${word}`.trim();
    if (line.length <= lettersInLine) lines[lines.length - 1] = line;
    else lines.push(word.slice(0, lettersInLine));
  }
  // The first line stays empty when the first word is too long. Four lines end at 24 + 4 * 49 =
  // 220, well inside the picture.
  return lines.filter(Boolean).slice(0, 4);
}

function toColour(hue: number, light: number): number[] {
  return [0, 1 / 3, 2 / 3].map((shift) => {
    // Runs from 1 down to 0 and back as the hue goes round. Hue 0 gives red its full share and the
    // other two a third of the way.
    const distance = Math.abs(((hue + shift) % 1) * 2 - 1);
    return 255 * light * (0.35 + 0.65 * distance);
  });
}
