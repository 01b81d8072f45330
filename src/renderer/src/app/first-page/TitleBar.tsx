/*
 * Draws the app's own window bar: the name and three buttons that pass minimize, maximize and
 * close requests to `services`. It keeps no window state and leaves it to `toggleMaximizeWindow`
 * which way the middle button goes.
 */
import { Minus, Square, X } from "lucide-react";
import { IconButton } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./first-page.module.css";

export function TitleBar() {
  const { services } = useApplication();
  return (
    <header className={styles.titleBar}>
      <span className={styles.name}>Retrovane Desktop</span>
      <IconButton size="sm" aria-label="Minimize window" onClick={() => services.minimizeWindow()}>
        <Minus size={14} aria-hidden="true" />
      </IconButton>
      <IconButton
        size="sm"
        aria-label="Maximize window"
        onClick={() => services.toggleMaximizeWindow()}
      >
        <Square size={11} aria-hidden="true" />
      </IconButton>
      <IconButton size="sm" aria-label="Close window" onClick={() => services.closeWindow()}>
        <X size={14} aria-hidden="true" />
      </IconButton>
    </header>
  );
}
