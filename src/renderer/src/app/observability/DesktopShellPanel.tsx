import type { ComponentPropsWithoutRef } from "react";
import { classNames, SectionLabel } from "../../ui-kit/index.ts";
import styles from "./DesktopShellPanel.module.css";

/** What the window says as long as it can show nothing else. */
export function DesktopShellPanel({
  className,
  children,
  ...rest
}: ComponentPropsWithoutRef<"section">) {
  return (
    <div className={styles.screen}>
      <section className={classNames(styles.panel, className)} {...rest}>
        <SectionLabel>Retrovane Desktop</SectionLabel>
        {children}
      </section>
    </div>
  );
}

export function ShellErrorBox({ children }: { children?: string }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a long message is scrolled by keyboard
    <pre tabIndex={0} className={styles.error}>
      {children}
    </pre>
  );
}
