/*
 * Wraps the main content in a main element, adding the caller's className to its own style.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Content.module.css";

export function Content({ className, ...rest }: ComponentPropsWithoutRef<"main">) {
  return <main className={classNames(styles.content, className)} {...rest} />;
}
