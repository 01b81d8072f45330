import { Maximize2, Minus, X } from "lucide-react";
import { Button } from "../../src/ui-kit/index.ts";
import styles from "./TitleBar.module.css";

/** Stands in for the window's own title bar, which needs the desktop shell. */
export function TitleBar() {
  return (
    <header className={styles.bar}>
      <span className={styles.mark} />
      <span className={styles.title}>Retrovane Desktop</span>
      <Button variant="icon" className={styles.control} aria-label="Minimize window">
        <Minus size={13} />
      </Button>
      <Button variant="icon" className={styles.control} aria-label="Maximize window">
        <Maximize2 size={12} />
      </Button>
      <Button
        variant="icon"
        className={styles.control}
        aria-label="Close window"
        onClick={() => {
          location.hash = "";
        }}
      >
        <X size={14} />
      </Button>
    </header>
  );
}
