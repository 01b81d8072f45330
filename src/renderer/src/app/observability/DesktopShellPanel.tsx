import type { ReactNode } from "react";
import { SectionLabel } from "../../ui-kit/index.ts";
import styles from "./DesktopShellPanel.module.css";

interface DesktopShellPanelProps {
  heading: string;
  children?: ReactNode;
}

/** What the window says as long as it can show nothing else. */
export function DesktopShellPanel({ heading, children }: DesktopShellPanelProps) {
  return (
    <main className={styles.screen}>
      <div className={styles.panel}>
        <SectionLabel>Retrovane Desktop</SectionLabel>
        <h1 className={styles.heading}>{heading}</h1>
        {children}
      </div>
    </main>
  );
}

export function ShellErrorBox({ message }: { message: string }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a long message is scrolled by keyboard
    <pre role="alert" tabIndex={0} className={styles.error}>
      {message}
    </pre>
  );
}
