/*
 * Looks a platform id up in the asset map and draws the image found there, or else a box whose
 * pixel size follows from the size name. The accessible name comes from the label, then the asset,
 * then the id in capitals.
 */
import { Package2 } from "lucide-react";
import { classNames } from "../../ui-kit/index.ts";
import styles from "./PlatformIcon.module.css";
import { platformIconAssetsById } from "./platform-icon-assets.ts";

export type PlatformIconSize = "card" | "detail" | "list" | "nav" | "inline" | "indicator";

interface PlatformIconProps {
  platformId: string;
  size?: PlatformIconSize;
  label?: string | undefined;
  className?: string | undefined;
}

/** The picture of a console, or a box for one that has none. */
export function PlatformIcon({ platformId, size = "inline", label, className }: PlatformIconProps) {
  const asset = platformIconAssetsById.get(platformId);
  // Only the span carries a name: the image's empty alt and the box's aria-hidden keep it from
  // being announced twice.
  return (
    <span
      role="img"
      aria-label={label ?? asset?.alt ?? platformId.toUpperCase()}
      className={classNames(styles.icon, className)}
      data-size={size}
    >
      {asset ? (
        <img src={asset.src} alt="" draggable={false} />
      ) : (
        <Package2 className={styles.fallback} size={getFallbackSize(size)} aria-hidden="true" />
      )}
    </span>
  );
}

function getFallbackSize(size: PlatformIconSize): number {
  // A new size needs an entry here, or the lookup fails type checking.
  return { card: 54, detail: 46, indicator: 11, inline: 15, list: 24, nav: 15 }[size];
}
