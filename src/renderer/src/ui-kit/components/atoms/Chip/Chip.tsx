/*
 * Draws a toggle button; its state goes to assistive technology as aria-pressed and to styles as
 * data-active, which is absent when off.
 */
import type { ComponentPropsWithRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Chip.module.css";

interface ChipProps extends ComponentPropsWithRef<"button"> {
  active?: boolean;
}

export function Chip({ active = false, className, ...rest }: ChipProps) {
  return (
    <button
      type="button"
      className={classNames(styles.chip, className)}
      aria-pressed={active}
      data-active={active ? "true" : undefined}
      {...rest}
    />
  );
}
