/*
 * Draws a tile with a picture, or the children when there is no source.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { tileSize } from "../../../utils/tile-size.ts";
import type { Shape, TileSize, Tone } from "../../../vocabulary.ts";
import styles from "./Thumbnail.module.css";

interface ThumbnailProps extends ComponentPropsWithoutRef<"div"> {
  size?: TileSize | number;
  shape?: Shape;
  tone?: Tone;
  imageSrc?: string | null | undefined;
  imageAlt?: string | null | undefined;
}

export function Thumbnail({
  size = "md",
  shape = "square",
  tone = "default",
  imageSrc,
  imageAlt,
  className,
  style,
  children,
  ...rest
}: ThumbnailProps) {
  // `style` is passed to tileSize and left out of `rest`, so the later spread cannot put the
  // caller's bare style in place of the combined one.
  return (
    <div
      className={classNames(styles.thumbnail, className)}
      data-shape={shape}
      data-tone={tone}
      {...tileSize(size, style)}
      {...rest}
    >
      {imageSrc ? <img src={imageSrc} alt={imageAlt ?? ""} /> : children}
    </div>
  );
}
