/*
 * Draws the window's own title bar with its drag region and three buttons. State flows one way:
 * clicks call `controls`, and the bar renders again when the store of `controls` changes, so the
 * maximize button follows the reported state rather than the click.
 */
import { Maximize2, Minimize2, Minus, X } from "lucide-react";
import type { MouseEvent } from "react";
import { useStore } from "zustand";
import { Button, classNames, giveUpFocusAfterClick } from "../../ui-kit/index.ts";
import styles from "./DesktopTitleBar.module.css";
import type { BeforeClose, WindowControls } from "./window-controls.ts";

interface DesktopTitleBarProps {
  controls: WindowControls;
  /**
   * Handed to `controls.close` with the click; an answer of false keeps the window open.
   */
  onBeforeClose?: BeforeClose;
}

/**
 * Takes the action first and returns the click handler, so the three buttons treat focus alike.
 * Focus is given up before the action runs, and the action doesn't receive the event.
 */
const onPress = (act: () => void) => (event: MouseEvent<HTMLButtonElement>) => {
  giveUpFocusAfterClick(event);
  act();
};

export function DesktopTitleBar({ controls, onBeforeClose }: DesktopTitleBarProps) {
  const { isFocused, isMaximized } = useStore(controls.store);
  return (
    <header className={classNames(styles.bar, !isFocused && styles.inBackground)}>
      <div className={styles.dragRegion}>
        <span className={styles.mark} />
        <span className={styles.title}>Retrovane Desktop</span>
      </div>
      <Button
        variant="icon"
        className={styles.control}
        aria-label="Minimize window"
        onClick={onPress(() => controls.minimize())}
      >
        <Minus size={13} aria-hidden="true" />
      </Button>
      <Button
        variant="icon"
        className={styles.control}
        aria-label={isMaximized ? "Restore window" : "Maximize window"}
        onClick={onPress(() => controls.toggleMaximize())}
      >
        {isMaximized ? (
          <Minimize2 size={12} aria-hidden="true" />
        ) : (
          <Maximize2 size={12} aria-hidden="true" />
        )}
      </Button>
      <Button
        variant="icon"
        className={classNames(styles.control, styles.close)}
        aria-label="Close window"
        onClick={onPress(() => controls.close(onBeforeClose))}
      >
        <X size={14} aria-hidden="true" />
      </Button>
    </header>
  );
}
