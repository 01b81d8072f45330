/*
 * Draws a div with the strip class; content and attributes come from the caller.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./PixelStrip.module.css";

export function PixelStrip({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <div className={classNames(styles.strip, className)} {...rest} />;
}
