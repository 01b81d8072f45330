/*
 * Draws a button meant for an icon, with a class while active.
 */
import type { ComponentPropsWithRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import styles from "./IconButton.module.css";

interface IconButtonProps extends ComponentPropsWithRef<"button"> {
  size?: ControlSize;
  active?: boolean;
}

/**
 * Inside a form it does not submit unless the caller gives another type; the size falls back to
 * "md".
 */
export function IconButton({
  size = "md",
  active = false,
  type = "button",
  className,
  ...rest
}: IconButtonProps) {
  return (
    <button
      type={type}
      className={classNames(styles.iconButton, active && styles.active, className)}
      data-size={size}
      {...rest}
    />
  );
}
