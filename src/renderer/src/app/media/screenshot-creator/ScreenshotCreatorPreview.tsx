/*
 * Renders a picture in an effect and shows it through an object URL, with a line of text while it
 * waits or when it fails. A result counts only for the key it was rendered for.
 */
import { useEffect, useState } from "react";
import type { ScreenshotCreatorMetadata } from "./creator-metadata.ts";
import { renderScreenshotCreatorImageToPng } from "./render-creator-image.ts";

interface ScreenshotCreatorPreviewProps {
  alt: string;
  imageUrl: string;
  metadata: ScreenshotCreatorMetadata;
}

/** The finished thumbnail, as an export would write it. */
export function ScreenshotCreatorPreview({
  alt,
  imageUrl,
  metadata,
}: ScreenshotCreatorPreviewProps) {
  const [rendering, setRendering] = useState<{ key: string; url: string | null }>();
  // Compared by content, so a new but equal metadata object doesn't render again.
  const key = JSON.stringify([imageUrl, metadata]);
  useEffect(() => {
    const [image, words] = JSON.parse(key) as [string, ScreenshotCreatorMetadata];
    let isWanted = true;
    let url: string | null = null;
    const show = (blob: Blob | null) => {
      // A result that comes after cleanup makes no URL, which nobody would revoke.
      if (!isWanted) return;
      url = blob && URL.createObjectURL(blob);
      setRendering({ key, url });
    };
    renderScreenshotCreatorImageToPng(image, "thumbnail", words).then(show, () => show(null));
    return () => {
      isWanted = false;
      if (url) URL.revokeObjectURL(url);
    };
  }, [key]);

  // After a change, the stored URL belongs to the old key and is already revoked.
  if (rendering?.key !== key) return <span>Rendering creator preview</span>;
  if (!rendering.url) return <span>Creator preview unavailable</span>;
  return <img src={rendering.url} alt={alt} />;
}
