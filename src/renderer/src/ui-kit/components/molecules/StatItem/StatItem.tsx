/*
 * Shows a value with its label and puts the remaining props on the outer div.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { Tone } from "../../../vocabulary.ts";
import styles from "./StatItem.module.css";

interface StatItemProps extends ComponentPropsWithoutRef<"div"> {
  value?: ReactNode;
  label?: ReactNode;
  /**
   * Becomes the data-tone attribute; when it is missing, React leaves the attribute out.
   */
  accent?: Exclude<Tone, "default" | "red">;
}

export function StatItem({ value, label, accent, className, ...rest }: StatItemProps) {
  return (
    <div className={classNames(styles.stat, className)} data-tone={accent} {...rest}>
      <span className={styles.value}>{value}</span>
      <span className={styles.label}>{label}</span>
    </div>
  );
}
