/*
 * Paints a band over the bottom of a finished picture, back to front: ground, squares, lines, then
 * words. Sizes follow the canvas but are clamped to stay readable. Date and badge are laid out
 * from the right, and what they leave over limits title and details. Both of these shorten their
 * text with the same search.
 */
import type { ScreenshotCreatorMetadata } from "./creator-metadata.ts";

const accentCyan = "#20d9ff";
const accentPink = "#ff2bbd";
const accentViolet = "#a75cff";
/**
 * The same colours as the hex accents above, as bare numbers so that each use can add its own
 * opacity.
 */
const cyan = "32, 217, 255";
const pink = "255, 43, 189";
const textFamily = "Inter, ui-sans-serif, system-ui, sans-serif";
const monoFamily = "JetBrains Mono, ui-monospace, SFMono-Regular, monospace";
const ellipsis = "...";

type Context = CanvasRenderingContext2D;

/** In pixels of the canvas. */
interface Strip {
  height: number;
  margin: number;
  middle: number;
  top: number;
  width: number;
}

/** Draws title, console and date over the bottom of the canvas. */
export function drawCreatorMetadataOverlay(
  context: Context,
  { height, width }: { height: number; width: number },
  metadata: ScreenshotCreatorMetadata,
): void {
  // A canvas 720 high gives 125 pixels, so the strip begins at 595.
  const stripHeight = Math.round(clamp(0.174 * height, 112, 190));
  const top = height - stripHeight;
  const strip: Strip = {
    height: stripHeight,
    margin: Math.round(0.054 * width),
    middle: top + 0.5 * stripHeight,
    top,
    width,
  };
  // Fonts, colours and alignment set below are undone by the restore at the end.
  context.save();
  drawGround(context, strip);
  drawCornerBlocks(context, strip);
  drawAccentLines(context, strip);
  // Must come before the texts: the badge's left edge depends on the measured date and sets their
  // width. It also leaves the alignment at "left", which they rely on.
  const badgeLeft = drawDateAndBadge(context, strip, metadata);
  const textWidth = Math.max(240, badgeLeft - strip.margin - Math.round(0.055 * width));
  drawTitle(context, strip, metadata.title, textWidth);
  drawDetails(context, strip, metadata.detailLabels, textWidth);
  context.restore();
}

function drawGround(context: Context, { height, top, width }: Strip): void {
  context.fillStyle = "rgba(2, 5, 11, 0.9)";
  context.fillRect(0, top, width, height);
  context.fillStyle = "rgba(255, 255, 255, 0.055)";
  for (let y = 8; y < height; y += 8) {
    for (let x = 8; x < width; x += 8) {
      // Keeps every third point of an 8-pixel grid, shifted from row to row, so the dots form
      // diagonals: x 16, 40 and so on at y 8, then x 8, 32 at y 16.
      if ((x + y) % 24 === 0) context.fillRect(x, top + y, 1, 1);
    }
  }
  const glowWidth = 0.22 * width;
  for (const [edge, inner, colour] of [
    [0, glowWidth, cyan],
    [width, width - glowWidth, pink],
  ] as const) {
    // Runs from the edge inwards, so on the right it goes from 1280 back to 998.4. The smaller of
    // the two is then the rectangle's left side.
    const glow = context.createLinearGradient(edge, 0, inner, 0);
    glow.addColorStop(0, `rgba(${colour}, 0.12)`);
    glow.addColorStop(1, `rgba(${colour}, 0)`);
    context.fillStyle = glow;
    context.fillRect(Math.min(edge, inner), top, glowWidth, height);
  }
}

/** Two grids of squares, which fade towards the edges of the canvas. */
function drawCornerBlocks(context: Context, { height, top, width }: Strip): void {
  const [rows, columns] = [6, 7];
  // On a strip 125 high, a block is 7 pixels and a step 10, which leaves gaps of 3.
  const block = Math.round(clamp(0.055 * height, 6, 9));
  const step = block + Math.round(0.42 * block);
  const left = Math.round(0.006 * width);
  // Mirrors the left margin: at width 1280 the grid begins at 1205 and its last block ends at
  // 1272, 8 pixels from the edge.
  const right = width - left - block - (columns - 1) * step;
  for (let row = 0; row < rows; row++) {
    const y = top + Math.round(0.22 * height) + row * step;
    const dimming = row === 0 || row === rows - 1 ? 0.55 : 1;
    for (let column = 0; column < columns; column++) {
      // Rises from 0.16 in the outermost column to 0.34 in the innermost. The right grid counts
      // its columns backwards, so both fade outwards.
      const opacity = (0.16 + (0.18 * column) / (columns - 1)) * dimming;
      context.fillStyle = `rgba(${cyan}, ${opacity})`;
      context.fillRect(left + column * step, y, block, block);
      context.fillStyle = `rgba(${pink}, ${opacity})`;
      context.fillRect(right + (columns - 1 - column) * step, y, block, block);
    }
  }
}

function drawAccentLines(context: Context, { height, top, width }: Strip): void {
  const line = context.createLinearGradient(0, 0, width, 0);
  line.addColorStop(0, accentCyan);
  line.addColorStop(0.52, accentViolet);
  line.addColorStop(1, accentPink);
  context.fillStyle = line;
  context.fillRect(0, top, width, 4);
  context.fillRect(0, top + height - 4, width, 4);
}

/** Gives where the badge begins. */
function drawDateAndBadge(
  context: Context,
  { height, margin, middle, width }: Strip,
  { badgeLabel, capturedAtLabel }: ScreenshotCreatorMetadata,
): number {
  const dateFont = `700 ${Math.round(clamp(0.14 * height, 13, 18))}px ${textFamily}`;
  // Set before measuring, because measureText uses the current font. The badge changes it, so it
  // is set again before the date is drawn.
  context.font = dateFont;
  const dateWidth = Math.ceil(context.measureText(capturedAtLabel).width);
  const dateLeft = width - margin - dateWidth;
  // Everything here hangs on the date's width: a longer date pushes divider and badge to the left.
  const divider = dateLeft - Math.round(0.024 * width);
  const badge = {
    height: Math.round(clamp(0.28 * height, 30, 38)),
    width: Math.round(clamp(0.112 * width, 132, 166)),
  };
  const badgeLeft = divider - Math.round(0.026 * width) - badge.width;
  const badgeTop = middle - badge.height / 2 - 1;

  context.beginPath();
  context.roundRect(badgeLeft, badgeTop, badge.width, badge.height, 7);
  context.fillStyle = `rgba(${cyan}, 0.09)`;
  context.fill();
  context.lineWidth = 2;
  context.strokeStyle = `rgba(${cyan}, 0.78)`;
  context.stroke();
  context.font = `800 ${Math.round(clamp(0.12 * height, 12, 16))}px ${monoFamily}`;
  context.fillStyle = accentCyan;
  context.textAlign = "center";
  context.textBaseline = "middle";
  // Leaves 11 pixels free on either side of the label.
  const label = ellipsizeText(context, badgeLabel, badge.width - 22);
  context.fillText(
    label,
    badgeLeft + badge.width / 2,
    badgeTop + badge.height / 2 + 1,
    badge.width - 22,
  );

  const halfDivider = Math.round(0.17 * height);
  // Starts a new path; otherwise the stroke would trace the badge's outline again.
  context.beginPath();
  context.moveTo(divider, middle - halfDivider);
  context.lineTo(divider, middle + halfDivider);
  context.strokeStyle = "rgba(245, 242, 255, 0.55)";
  context.stroke();

  context.font = dateFont;
  context.fillStyle = "rgba(250, 247, 255, 0.92)";
  context.textAlign = "left";
  context.fillText(capturedAtLabel, dateLeft, middle + 1, dateWidth + 2);
  return badgeLeft;
}

function drawTitle(
  context: Context,
  { height, margin, top }: Strip,
  title: string,
  width: number,
): void {
  context.font = `800 ${Math.round(clamp(0.34 * height, 30, 44))}px ${monoFamily}`;
  context.fillStyle = "#f7f3ff";
  context.textBaseline = "alphabetic";
  // Put into capitals before measuring, since those may be wider than the letters in the title.
  const text = ellipsizeText(context, title.toUpperCase(), width);
  context.fillText(text, margin, top + 0.52 * height, width);
}

function drawDetails(
  context: Context,
  strip: Strip,
  labels: readonly string[],
  width: number,
): void {
  const size = Math.round(clamp(0.15 * strip.height, 14, 19));
  const y = strip.top + 0.72 * strip.height;
  const dotColours = [accentCyan, accentPink, accentViolet];
  const end = strip.margin + width;
  let x = strip.margin;
  context.font = `800 ${size}px ${monoFamily}`;
  context.textBaseline = "middle";
  for (const [index, label] of labels.entries()) {
    // Once the labels have used up the width, the rest are left out.
    if (x >= end) return;
    const text = ellipsizeText(context, label, end - x);
    context.fillStyle = "rgba(245, 242, 255, 0.9)";
    context.fillText(text, x, y, end - x);
    // Moves on to the centre of the next dot, measured in the font the label was drawn with.
    x += context.measureText(text).width + Math.round(0.015 * strip.width);
    // Dots stand between labels, so none follows the last.
    if (index === labels.length - 1) return;
    context.beginPath();
    context.arc(x, y, Math.max(3, 0.22 * size), 0, 2 * Math.PI);
    context.fillStyle = dotColours[index % dotColours.length] ?? accentCyan;
    context.fill();
    x += Math.round(0.018 * strip.width);
  }
}

/** The longest beginning that fits with three dots after it. */
export function ellipsizeText(
  context: Pick<Context, "measureText">,
  text: string,
  width: number,
): string {
  const fits = (candidate: string) => context.measureText(candidate).width <= width;
  if (fits(text)) return text;
  let start = 0;
  let end = text.length;
  // Halves the range until start is one past the longest beginning that fits. For "HARBOR LIGHTS"
  // at width 4, with one pixel a letter, lengths 6 and 3 fail, 1 fits and 2 fails: start ends at 2
  // and gives "H...". This relies on a longer beginning never being narrower.
  while (start < end) {
    const middle = Math.floor((start + end) / 2);
    if (fits(text.slice(0, middle) + ellipsis)) start = middle + 1;
    else end = middle;
  }
  // If nothing fits, start is still 0, and the dots come back alone, even where they are too wide.
  return text.slice(0, Math.max(0, start - 1)) + ellipsis;
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
