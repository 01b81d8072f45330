/*
 * Draws a bar with the filters as children, an optional label before them and an optional group
 * after them.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { isGiven } from "../../Slot.tsx";
import styles from "./FilterBar.module.css";

interface FilterBarProps extends ComponentPropsWithoutRef<"div"> {
  label?: ReactNode;
  right?: ReactNode;
  /**
   * Shown only together with `right`; given alone it draws nothing.
   */
  rightLabel?: ReactNode;
}

export function FilterBar({
  label,
  right,
  rightLabel,
  className,
  children,
  ...rest
}: FilterBarProps) {
  return (
    <div className={classNames(styles.bar, className)} {...rest}>
      {isFilled(label) && <span className={styles.label}>{label}</span>}
      <div className={styles.filters}>{children}</div>
      {isFilled(right) && (
        <div className={styles.right}>
          {isFilled(rightLabel) && <span className={styles.label}>{rightLabel}</span>}
          {right}
        </div>
      )}
    </div>
  );
}

/**
 * Turns down the empty string besides what isGiven does, so `label=""` leaves no empty span.
 */
function isFilled(content: ReactNode): boolean {
  return isGiven(content) && content !== "";
}
