/*
 * Draws a button in one of three variants, with a class for the active state.
 */
import type { ComponentPropsWithRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import styles from "./Button.module.css";

interface ButtonProps extends ComponentPropsWithRef<"button"> {
  variant?: "default" | "primary" | "icon";
  size?: ControlSize;
  active?: boolean;
}

/**
 * The type defaults to "button" because HTML's own default would submit a surrounding form.
 */
export function Button({
  variant = "default",
  size = "sm",
  active = false,
  type = "button",
  className,
  ...rest
}: ButtonProps) {
  return (
    <button
      type={type}
      className={classNames(styles.button, active && styles.active, className)}
      data-size={size}
      data-variant={variant}
      {...rest}
    />
  );
}
