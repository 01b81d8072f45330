/*
 * Draws a button row with icon, text, shortcut and room for more at the end. `size` and `tone`
 * reach the styles as data attributes and `selected` as a class; the caller's other props follow
 * and win over attributes of the same name.
 */
import type { ComponentPropsWithRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import { Slot } from "../../Slot.tsx";
import styles from "./MenuItem.module.css";

interface MenuItemProps extends ComponentPropsWithRef<"button"> {
  icon?: ReactNode;
  label?: ReactNode;
  description?: ReactNode;
  meta?: ReactNode;
  shortcut?: ReactNode;
  /**
   * Placed without a wrapper, just before `children`, so it brings its own element and styles.
   */
  right?: ReactNode;
  /**
   * Sets no ARIA state; that goes in through the button props, along with a fitting `role`.
   */
  selected?: boolean;
  size?: ControlSize;
  tone?: "default" | "danger" | "success" | "warning";
}

export function MenuItem({
  icon,
  label,
  description,
  meta,
  shortcut,
  right,
  selected = false,
  size = "md",
  tone = "default",
  type = "button",
  className,
  children,
  ...rest
}: MenuItemProps) {
  return (
    <button
      type={type}
      className={classNames(styles.item, selected && styles.selected, className)}
      data-size={size}
      data-tone={tone}
      {...rest}
    >
      <Slot className={styles.icon}>{icon}</Slot>
      <span className={styles.body}>
        <span className={styles.line}>
          <Slot className={styles.label}>{label}</Slot>
          <Slot className={styles.meta}>{meta}</Slot>
        </span>
        <Slot className={styles.description}>{description}</Slot>
      </span>
      <Slot className={styles.shortcut}>{shortcut}</Slot>
      {right}
      {children}
    </button>
  );
}
