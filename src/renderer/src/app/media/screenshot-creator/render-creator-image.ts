/*
 * Draws a screenshot onto a new canvas and gives the result as a PNG blob. The natural size of the
 * image and the layout determine the canvas size. The thumbnail layout is fitted as "cover" and
 * gets the metadata overlay on top; the other layouts are fitted as "contain" without it.
 */
import {
  resolveObjectFitRect,
  resolveScreenshotCreatorCanvasSize,
  type ScreenshotCreatorLayout,
} from "./creator-layout.ts";
import type { ScreenshotCreatorMetadata } from "./creator-metadata.ts";
import { drawCreatorMetadataOverlay } from "./draw-metadata-strip.ts";

const canvasFailure = "Screenshot creator image could not be rendered.";

export async function renderScreenshotCreatorImageToPng(
  imageUrl: string,
  layout: ScreenshotCreatorLayout,
  metadata: ScreenshotCreatorMetadata,
): Promise<Blob> {
  const image = new Image();
  image.crossOrigin = "anonymous"; // or the canvas can't be read
  image.src = imageUrl;
  await image.decode().catch((cause) => {
    throw new Error("Screenshot image could not be loaded.", { cause });
  });
  const source = { height: image.naturalHeight, width: image.naturalWidth };
  const size = resolveScreenshotCreatorCanvasSize(source, layout);
  const canvas = Object.assign(document.createElement("canvas"), size);
  const context = canvas.getContext("2d");
  if (!context) throw new Error(canvasFailure);
  // Scaled pixels keep their hard edges. This is set after the canvas has its size, because
  // resizing a canvas resets its context.
  context.imageSmoothingEnabled = false;
  context.fillStyle = "#05050a";
  context.fillRect(0, 0, size.width, size.height);
  const fit = layout === "thumbnail" ? "cover" : "contain";
  const { height, width, x, y } = resolveObjectFitRect(source, size, fit);
  context.drawImage(image, x, y, width, height);
  if (layout === "thumbnail") drawCreatorMetadataOverlay(context, size, metadata);
  // toBlob reports a failed encoding by passing null, which becomes a rejection here.
  return new Promise((resolve, reject) =>
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error(canvasFailure))), "image/png"),
  );
}
