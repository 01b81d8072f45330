/*
 * Draws a small pill-shaped label whose variant is written to data-tone; `rest` comes last, so the
 * caller's data attributes win.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Pill.module.css";

interface PillProps extends ComponentPropsWithoutRef<"span"> {
  variant?: "default" | "violet" | "green" | "amber" | "red" | "pink";
  size?: "md" | "lg";
}

export function Pill({ variant = "default", size = "md", className, ...rest }: PillProps) {
  return (
    <span
      className={classNames(styles.pill, className)}
      data-size={size}
      data-tone={variant}
      {...rest}
    />
  );
}
