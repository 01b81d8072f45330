/*
 * Draws the outer frame of the app: an optional title bar, a pixel strip unless it is turned off,
 * then the children.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { PixelStrip } from "../../atoms/PixelStrip/PixelStrip.tsx";
import { isGiven } from "../../Slot.tsx";
import styles from "./AppShell.module.css";

interface AppShellProps extends ComponentPropsWithoutRef<"div"> {
  titleBar?: ReactNode;
  pixelStrip?: boolean;
}

/**
 * The data-title-bar attribute is how keepTabInDialog finds the title bar, to keep its controls
 * within reach of Tab while a dialog is open.
 */
export function AppShell({
  titleBar,
  pixelStrip = true,
  className,
  children,
  ...rest
}: AppShellProps) {
  return (
    <div className={classNames(styles.shell, className)} {...rest}>
      {isGiven(titleBar) && (
        <div className={styles.titleBar} data-title-bar="">
          {titleBar}
        </div>
      )}
      {pixelStrip && <PixelStrip />}
      {children}
    </div>
  );
}

export function AppBody({ className, ...rest }: ComponentPropsWithoutRef<"div">) {
  return <div className={classNames(styles.body, className)} {...rest} />;
}
