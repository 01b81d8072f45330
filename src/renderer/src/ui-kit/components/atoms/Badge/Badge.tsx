/*
 * Draws a small label whose variant sets both a data attribute of its own and a shared colour
 * tone.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import styles from "./Badge.module.css";

interface BadgeProps extends ComponentPropsWithoutRef<"span"> {
  variant?: "new" | "fav" | "pro" | "rank" | "muted";
  size?: ControlSize;
  iconOnly?: boolean;
}

/**
 * Several variants share a tone: "new" and "pro" give violet, "fav" and "rank" pink, and a badge
 * without a variant is muted, thus default.
 */
const toneByVariant = {
  new: "violet",
  fav: "pink",
  rank: "pink",
  pro: "violet",
  muted: "default",
};

export function Badge({
  variant = "muted",
  size = "sm",
  iconOnly = false,
  className,
  ...rest
}: BadgeProps) {
  return (
    <span
      className={classNames(styles.badge, iconOnly && styles.iconOnly, className)}
      data-size={size}
      data-tone={toneByVariant[variant]}
      data-variant={variant}
      {...rest}
    />
  );
}
