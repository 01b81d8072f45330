/*
 * Works out how large a frame is shown inside its container. `calculateFramePresentationSize`
 * cleans the container's dimensions, picks an aspect ratio and then stretches, scales by whole
 * steps or fits. `stabilizeFramePresentationSize` is a separate second step: the caller keeps its
 * result and passes it back as `previous` next time. The functions hold no state of their own.
 */
import { type PlatformId, platformTraits } from "@retrovane/shared/platform";
import type { DesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";

type VideoSettings = DesktopAudioVideoSettingsSnapshot["video"];

/** In whole page pixels. */
export interface FramePresentationSize {
  width: number;
  height: number;
}

export interface FramePresentationSizeInput {
  containerWidth: number;
  containerHeight: number;
  frameWidth: number;
  frameHeight: number;
  platformId: PlatformId;
  videoSettings: Pick<VideoSettings, "aspectRatio" | "scaling">;
}

export interface StableFramePresentationSizeState {
  key: string;
  size: FramePresentationSize;
}

const widescreenAspectRatio = 16 / 9;
const fallbackAspectRatio = 4 / 3;
/**
 * Inclusive, and applied to width and height separately.
 */
const framePresentationJitterTolerancePixels = 4;

export function resolveFramePresentationAspectRatio(
  platformId: PlatformId,
  aspectRatioMode: VideoSettings["aspectRatio"],
  frameWidth: number,
  frameHeight: number,
): number {
  if (aspectRatioMode === "wide") return widescreenAspectRatio;
  // The console's own shape comes before the frame's, and 4 / 3 is used only when a frame
  // dimension is zero, negative or not finite.
  return (
    platformTraits[platformId].screenAspectRatio ??
    normalizeFrameAspectRatio(frameWidth, frameHeight)
  );
}

export function calculateFramePresentationSize(
  input: FramePresentationSizeInput,
): FramePresentationSize {
  const { frameHeight, frameWidth, platformId, videoSettings } = input;
  const containerWidth = normalizeDimension(input.containerWidth);
  const containerHeight = normalizeDimension(input.containerHeight);
  // Stretching ignores every aspect ratio, even "wide".
  if (videoSettings.scaling === "stretch") return floorSize(containerWidth, containerHeight);
  const aspectRatio = resolveFramePresentationAspectRatio(
    platformId,
    videoSettings.aspectRatio,
    frameWidth,
    frameHeight,
  );
  return videoSettings.scaling === "integer"
    ? calculateIntegerScaledSize(input, aspectRatio)
    : fitAspectRatioInsideContainer(containerWidth, containerHeight, aspectRatio);
}

/**
 * Keeps the size in force while a new one hardly differs, so that the picture doesn't tremble.
 * The key says for what it holds: session, console and settings.
 */
export function stabilizeFramePresentationSize(
  previous: StableFramePresentationSizeState | undefined,
  size: FramePresentationSize,
  key: string,
): StableFramePresentationSizeState {
  // Compares with the size in force, not the last one measured, so slow changes add up: from 100,
  // a width of 104 is still held back and 105 is taken.
  const isNear = (dimension: keyof FramePresentationSize) =>
    previous !== undefined &&
    Math.abs(previous.size[dimension] - size[dimension]) <= framePresentationJitterTolerancePixels;
  return previous?.key === key && isNear("height") && isNear("width") ? previous : { key, size };
}

/** The width follows the console's shape, so its pixels are whole only from top to bottom. */
function calculateIntegerScaledSize(
  input: FramePresentationSizeInput,
  aspectRatio: number,
): FramePresentationSize {
  const containerWidth = normalizeDimension(input.containerWidth);
  const containerHeight = normalizeDimension(input.containerHeight);
  const frameWidth = normalizeDimension(input.frameWidth);
  const frameHeight = normalizeDimension(input.frameHeight);
  // Frames with narrower pixels than the screen's shape would have don't make the picture smaller.
  const shownWidth = Math.min(frameWidth, frameHeight * aspectRatio);
  // For 256 x 224 at 8:7 in 1000 x 800 this is min(3.9, 3.57), so the height becomes 3 * 224 = 672
  // and the width 768.
  const largestScale = Math.min(containerWidth / shownWidth, containerHeight / frameHeight);
  // The scale never goes below 1. A container lower than the frame then caps the height, so the
  // rows are no longer whole there.
  const height = Math.min(containerHeight, frameHeight * Math.max(1, Math.floor(largestScale)));
  // The width is capped without lowering the height: at 16:9 a height of 672 asks for 1194 but
  // gets 1000 in a container that wide.
  return floorSize(Math.min(containerWidth, height * aspectRatio), height);
}

function fitAspectRatioInsideContainer(
  containerWidth: number,
  containerHeight: number,
  aspectRatio: number,
): FramePresentationSize {
  const widthFromHeight = containerHeight * aspectRatio;
  // Full height if the width allows it, else full width. In 1000 x 800, 16:9 would need a width of
  // 1422, so the result is 1000 x 562.
  return widthFromHeight <= containerWidth
    ? floorSize(widthFromHeight, containerHeight)
    : floorSize(containerWidth, containerWidth / aspectRatio);
}

function normalizeFrameAspectRatio(frameWidth: number, frameHeight: number): number {
  const isUsable = (dimension: number) => Number.isFinite(dimension) && dimension > 0;
  return isUsable(frameWidth) && isUsable(frameHeight)
    ? frameWidth / frameHeight
    : fallbackAspectRatio;
}

/**
 * Gives at least 1, also for NaN and infinity, so the divisions above never have a zero divisor.
 */
function normalizeDimension(dimension: number): number {
  return Number.isFinite(dimension) ? Math.max(1, dimension) : 1;
}

/**
 * Rounds down so that the picture doesn't outgrow its container.
 */
function floorSize(width: number, height: number): FramePresentationSize {
  return { width: Math.floor(width), height: Math.floor(height) };
}
