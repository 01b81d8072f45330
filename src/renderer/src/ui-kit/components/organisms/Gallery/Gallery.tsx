/*
 * Gives WindowedGrid the gallery's style; which rows are drawn is decided there, from children or
 * lazyItems.
 */
import { classNames } from "../../../utils/class-names.ts";
import { WindowedGrid, type WindowedGridProps } from "../WindowedGrid/WindowedGrid.tsx";
import styles from "./Gallery.module.css";

export function Gallery({ className, ...rest }: WindowedGridProps) {
  return <WindowedGrid className={classNames(styles.gallery, className)} {...rest} />;
}
