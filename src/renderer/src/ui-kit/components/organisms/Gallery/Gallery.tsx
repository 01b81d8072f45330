import type { ComponentPropsWithoutRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { WindowedGrid } from "../WindowedGrid/WindowedGrid.tsx";
import styles from "./Gallery.module.css";

export function Gallery({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <WindowedGrid className={classNames(styles.gallery, className)} {...rest} />;
}
