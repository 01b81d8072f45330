/*
 * Sets a label and hint beside a form control; `stacked` only adds a class.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Slot } from "../../Slot.tsx";
import styles from "./FormRow.module.css";

interface FormRowProps extends ComponentPropsWithoutRef<"div"> {
  label?: ReactNode;
  hint?: ReactNode;
  control?: ReactNode;
  stacked?: boolean;
}

export function FormRow({
  label,
  hint,
  control,
  stacked = false,
  className,
  ...rest
}: FormRowProps) {
  // The `data-form-row` attribute gives selectors elsewhere a fixed name for the row, which the
  // scoped class names of a CSS module don't.
  return (
    <div
      className={classNames(styles.row, stacked && styles.stacked, className)}
      data-form-row=""
      {...rest}
    >
      <div className={styles.text}>
        <Slot className={styles.label}>{label}</Slot>
        <Slot className={styles.hint}>{hint}</Slot>
      </div>
      <Slot as="div" className={styles.control}>
        {control}
      </Slot>
    </div>
  );
}
