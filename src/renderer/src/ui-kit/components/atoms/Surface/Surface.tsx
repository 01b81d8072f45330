/*
 * Draws a box whose tone, padding and radius are data attributes.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import styles from "./Surface.module.css";

export interface SurfaceProps extends ComponentPropsWithoutRef<"div"> {
  tone?: "default" | "elevated" | "violet" | "danger";
  /**
   * Takes "none" besides the control sizes; the radius has no such value.
   */
  padding?: "none" | ControlSize;
  radius?: ControlSize;
  /**
   * Adds a class only; handlers and roles come from the caller.
   */
  interactive?: boolean;
}

export function Surface({
  tone = "default",
  padding = "md",
  radius = "md",
  interactive = false,
  className,
  ...rest
}: SurfaceProps) {
  return (
    <div
      className={classNames(styles.surface, interactive && styles.interactive, className)}
      data-padding={padding}
      data-radius={radius}
      data-tone={tone}
      {...rest}
    />
  );
}
