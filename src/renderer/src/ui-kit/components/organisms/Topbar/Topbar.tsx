/*
 * Draws a bar and a spacer for use among its children; both only add the caller's className to
 * their own style.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Topbar.module.css";

export function Topbar({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <div className={classNames(styles.topbar, className)} {...rest} />;
}

export function TopbarSpacer({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <div className={classNames(styles.spacer, className)} {...rest} />;
}
