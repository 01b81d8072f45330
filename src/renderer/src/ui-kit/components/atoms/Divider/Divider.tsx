/*
 * Draws a divider as a plain div; `flush` adds a class, and attributes of the caller pass through.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Divider.module.css";

interface DividerProps extends ComponentPropsWithoutRef<"div"> {
  flush?: boolean;
}

export function Divider({ flush = false, className, ...rest }: DividerProps) {
  return <div className={classNames(styles.divider, flush && styles.flush, className)} {...rest} />;
}
