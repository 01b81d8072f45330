/*
 * Draws a navigation entry as a button with icon, label and count. `active` marks it as the
 * current page for assistive technology and is handed on to the count.
 */
import type { ComponentPropsWithRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Count } from "../../atoms/Count/Count.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./NavItem.module.css";

interface NavItemProps extends ComponentPropsWithRef<"button"> {
  /**
   * Hidden from assistive technology beside a label, which already names the button; without one
   * it stays readable.
   */
  icon?: ReactNode;
  label?: ReactNode;
  count?: ReactNode;
  active?: boolean;
}

export function NavItem({ icon, label, count, active = false, className, ...rest }: NavItemProps) {
  return (
    <button
      type="button"
      className={classNames(styles.item, className)}
      aria-current={active ? "page" : undefined}
      {...rest}
    >
      {isGiven(icon) && (
        <span className={styles.icon} aria-hidden={isGiven(label)}>
          {icon}
        </span>
      )}
      <Slot className={styles.label}>{label}</Slot>
      {isGiven(count) && (
        <Count active={active} className={styles.count}>
          {count}
        </Count>
      )}
    </button>
  );
}
