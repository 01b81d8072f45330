/*
 * Draws an input with the shared field class, joined by the caller's own.
 */
import type { ComponentPropsWithRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Input.module.css";

export function Input({ className, ...rest }: ComponentPropsWithRef<"input">) {
  return <input className={classNames(styles.field, className)} {...rest} />;
}
