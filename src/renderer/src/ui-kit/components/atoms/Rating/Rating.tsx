/*
 * Draws a span with the rating class; the caller supplies the content.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Rating.module.css";

export function Rating({ className, ...rest }: ComponentPropsWithoutRef<"span">) {
  return <span className={classNames(styles.rating, className)} {...rest} />;
}
