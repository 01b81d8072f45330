/*
 * Draws a span for a count, with an extra class while active; other span attributes pass through
 * to the element.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Count.module.css";

interface CountProps extends ComponentPropsWithoutRef<"span"> {
  active?: boolean;
}

export function Count({ active = false, className, ...rest }: CountProps) {
  return (
    <span className={classNames(styles.count, active && styles.active, className)} {...rest} />
  );
}
