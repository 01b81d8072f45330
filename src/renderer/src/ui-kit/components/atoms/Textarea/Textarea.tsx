/*
 * Draws a multi-line field that borrows the class of Input and adds its own, so changes to Input's
 * stylesheet reach it.
 */
import type { ComponentPropsWithRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import fieldStyles from "../Input/Input.module.css";
import styles from "./Textarea.module.css";

export function Textarea({ className, ...rest }: ComponentPropsWithRef<"textarea">) {
  return (
    <textarea className={classNames(fieldStyles.field, styles.textarea, className)} {...rest} />
  );
}
