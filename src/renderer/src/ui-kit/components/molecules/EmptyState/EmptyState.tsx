/*
 * Shows an icon, a message and a hint, in that order, as plain content without state; other div
 * props, such as `role`, pass through to the outer element.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Slot } from "../../Slot.tsx";
import styles from "./EmptyState.module.css";

interface EmptyStateProps extends ComponentPropsWithoutRef<"div"> {
  icon?: ReactNode;
  message?: ReactNode;
  hint?: ReactNode;
}

export function EmptyState({ icon, message, hint, className, ...rest }: EmptyStateProps) {
  return (
    <div className={classNames(styles.empty, className)} {...rest}>
      <Slot className={styles.icon}>{icon}</Slot>
      <Slot className={styles.message}>{message}</Slot>
      <Slot className={styles.hint}>{hint}</Slot>
    </div>
  );
}
