/*
 * Draws the panel behind a list or menu, as a div or as the element or component given in `as`,
 * whose own props are accepted too.
 */
import type { ComponentPropsWithRef, CSSProperties, ElementType } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./DropdownCanvas.module.css";

interface OwnProps<As extends ElementType> {
  as?: As;
  /** Only "violet" glows. */
  tone?: string;
  padding?: "none" | "xs" | "sm";
  width?: number | string | undefined;
  maxHeight?: number | string | undefined;
}

type DropdownCanvasProps<As extends ElementType> = OwnProps<As> &
  Omit<ComponentPropsWithRef<As>, keyof OwnProps<As>>;

export function DropdownCanvas<As extends ElementType = "div">({
  as,
  tone = "violet",
  padding = "xs",
  width,
  maxHeight,
  className,
  style,
  ...rest
}: DropdownCanvasProps<As>) {
  const Element: ElementType = as ?? "div";
  // An unset size adds no key, so a width in the caller's `style` survives; a set one wins, as
  // `sizes` is spread last.
  const sizes: CSSProperties = {
    ...(width !== undefined && { width }),
    ...(maxHeight !== undefined && { maxHeight }),
  };
  return (
    <Element
      className={classNames(styles.canvas, className)}
      data-padding={padding}
      data-tone={tone}
      style={{ ...style, ...sizes }}
      {...rest}
    />
  );
}
