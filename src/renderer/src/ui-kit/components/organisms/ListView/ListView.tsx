/*
 * Draws a list as a WindowedGrid with the list's style, and the parts of a head row for it. Head
 * and list share no state, so the caller has to match their column widths.
 */
import type { ComponentPropsWithoutRef, CSSProperties } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { WindowedGrid, type WindowedGridProps } from "../WindowedGrid/WindowedGrid.tsx";
import styles from "./ListView.module.css";

export function ListView({ className, ...rest }: WindowedGridProps) {
  return <WindowedGrid className={classNames(styles.list, className)} {...rest} />;
}

export function ListHead({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <div className={classNames(styles.head, className)} {...rest} />;
}

interface ListHeadCellProps extends ComponentPropsWithoutRef<"div"> {
  width?: number | string;
  flex?: boolean;
  align?: CSSProperties["textAlign"];
}

/**
 * The caller's style is spread after width and align and so wins over them. React reads a numeric
 * width as pixels.
 */
export function ListHeadCell({
  width,
  flex = false,
  align,
  className,
  style,
  ...rest
}: ListHeadCellProps) {
  return (
    <div
      className={classNames(styles.cell, flex && styles.flex, className)}
      style={{ width, textAlign: align, ...style }}
      {...rest}
    />
  );
}
