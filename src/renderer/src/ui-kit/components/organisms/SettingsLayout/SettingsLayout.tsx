/*
 * Lays out settings as a sidebar beside a main column with header, content and footer.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Slot } from "../../Slot.tsx";
import styles from "./SettingsLayout.module.css";

interface SettingsLayoutProps extends ComponentPropsWithoutRef<"div"> {
  sidebar?: ReactNode;
  header?: ReactNode;
  footer?: ReactNode;
  /** Names what is shown: something else begins at its top. */
  contentKey?: string;
}

export function SettingsLayout({
  sidebar,
  header,
  footer,
  contentKey,
  className,
  children,
  ...rest
}: SettingsLayoutProps) {
  // A changed contentKey makes React replace the content's element, which resets its scroll
  // position but also drops the state of the children in it. Without a key the element is kept.
  return (
    <div className={classNames(styles.layout, className)} {...rest}>
      <div className={styles.sidebar}>{sidebar}</div>
      <div className={styles.main}>
        <Slot as="div" className={styles.header}>
          {header}
        </Slot>
        <div key={contentKey} className={styles.content}>
          {children}
        </div>
        <Slot as="div" className={styles.footer}>
          {footer}
        </Slot>
      </div>
    </div>
  );
}
