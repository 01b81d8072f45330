/*
 * Draws the label of a section; `withLine` adds a class, and the caller's class is joined to it
 * rather than replacing it.
 */
import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./SectionLabel.module.css";

interface SectionLabelProps extends ComponentPropsWithoutRef<"div"> {
  withLine?: boolean;
}

export function SectionLabel({ withLine = false, className, ...rest }: SectionLabelProps) {
  return (
    <div className={classNames(styles.label, withLine && styles.withLine, className)} {...rest} />
  );
}
