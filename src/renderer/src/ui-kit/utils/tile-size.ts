import type { CSSProperties } from "react";
import type { TileSize } from "../vocabulary.ts";

/** A word picks the size from the stylesheet; a number sets it in pixels. */
export function tileSize(size: TileSize | number, style: CSSProperties | undefined) {
  if (typeof size === "string") return { "data-size": size, style };
  return { style: { "--size": `${size}px`, ...style } as CSSProperties };
}
