import { Minus, Square, X } from "lucide-react";
import { desktop } from "../../desktop.ts";
import { IconButton } from "../../ui-kit/index.ts";
import styles from "./first-page.module.css";

export function TitleBar() {
  return (
    <header className={styles.titleBar}>
      <span className={styles.name}>Retrovane Desktop</span>
      <IconButton size="sm" aria-label="Minimize window" onClick={() => desktop.minimizeWindow()}>
        <Minus size={14} aria-hidden="true" />
      </IconButton>
      <IconButton
        size="sm"
        aria-label="Maximize window"
        onClick={() => desktop.toggleMaximizeWindow()}
      >
        <Square size={11} aria-hidden="true" />
      </IconButton>
      <IconButton size="sm" aria-label="Close window" onClick={() => desktop.closeWindow()}>
        <X size={14} aria-hidden="true" />
      </IconButton>
    </header>
  );
}
