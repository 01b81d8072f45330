/** A picture of 16:9 with a strip of words, or the screenshot in its own shape. */
export type ScreenshotCreatorLayout = "image" | "thumbnail";

interface Size {
  height: number;
  width: number;
}

const thumbnailSize: Size = { height: 720, width: 1280 };
const smallestImageWidth = 1280;
const longestImageSide = 3840;

export function resolveScreenshotCreatorCanvasSize(
  image: Size,
  layout: ScreenshotCreatorLayout,
): Size {
  if (layout === "thumbnail") return thumbnailSize;
  // Keeps the divisions below from dividing by zero.
  const width = Math.max(1, image.width);
  const height = Math.max(1, image.height);
  const wantedWidth = Math.min(longestImageSide, Math.max(smallestImageWidth, width));
  // The smallest factor wins, so neither side passes 3840. For 100 x 1000 the factors are 12.8,
  // 38.4 and 3.84, which gives 384 x 3840, narrower than the usual least width.
  const scale = Math.min(
    Math.round(wantedWidth) / width,
    longestImageSide / width,
    longestImageSide / height,
  );
  return {
    height: Math.max(1, Math.round(height * scale)),
    width: Math.max(1, Math.round(width * scale)),
  };
}

/** Where a picture lies that fills the canvas, centred. */
export function resolveObjectFitRect(source: Size, canvas: Size, fit: "contain" | "cover") {
  const ratios = [
    canvas.width / Math.max(1, source.width),
    canvas.height / Math.max(1, source.height),
  ];
  // 160 x 144 on 1280 x 720 has the ratios 8 and 5. "contain" gives 800 x 720 at x 240; "cover"
  // gives 1280 x 1152 at y -216, cut off above and below.
  const scale = fit === "cover" ? Math.max(...ratios) : Math.min(...ratios);
  const width = Math.round(source.width * scale);
  const height = Math.round(source.height * scale);
  return {
    height,
    width,
    x: Math.round((canvas.width - width) / 2),
    y: Math.round((canvas.height - height) / 2),
  };
}
