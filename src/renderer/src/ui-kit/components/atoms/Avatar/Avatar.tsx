/*
 * Draws a tile with a picture or, without one, the children, followed by an optional status mark.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { tileSize } from "../../../utils/tile-size.ts";
import type { Shape, TileSize } from "../../../vocabulary.ts";
import { Slot } from "../../Slot.tsx";
import styles from "./Avatar.module.css";

export type AvatarTone = "violet" | "default" | "green" | "pink" | "blue";

export interface AvatarProps extends ComponentPropsWithoutRef<"div"> {
  size?: TileSize | number;
  shape?: Shape;
  tone?: AvatarTone;
  interactive?: boolean;
  /**
   * Without a source the children are drawn instead.
   */
  imageSrc?: string | null | undefined;
  imageAlt?: string | null | undefined;
  status?: ReactNode;
}

export function Avatar({
  size = "md",
  shape = "circle",
  tone = "violet",
  interactive = false,
  imageSrc,
  imageAlt,
  status,
  className,
  style,
  children,
  ...rest
}: AvatarProps) {
  // The caller's `style` goes through tileSize with the size, and `rest` comes last, so a data
  // attribute given by the caller wins over the one set here.
  return (
    <div
      className={classNames(styles.avatar, interactive && styles.interactive, className)}
      data-shape={shape}
      data-tone={tone}
      {...tileSize(size, style)}
      {...rest}
    >
      {imageSrc ? <img src={imageSrc} alt={imageAlt ?? ""} /> : children}
      <Slot className={styles.status}>{status}</Slot>
    </div>
  );
}
