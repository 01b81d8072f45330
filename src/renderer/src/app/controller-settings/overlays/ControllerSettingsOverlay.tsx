import type { MouseEvent, ReactNode } from "react";
import { Modal } from "../../../ui-kit/index.ts";
import styles from "../controller-settings.module.css";

interface ControllerSettingsOverlayProps {
  badge?: ReactNode;
  children: ReactNode;
  onClose(): void;
  subtitle: string;
  title: string;
}

/** The frame of every editor. */
export function ControllerSettingsOverlay({
  badge,
  children,
  subtitle,
  title,
  ...rest
}: ControllerSettingsOverlayProps) {
  return (
    <Modal
      open
      width={760}
      title={
        <>
          {title}
          <small className={styles.subtitle}>{subtitle}</small>
        </>
      }
      headerActions={badge}
      {...rest}
    >
      {children}
    </Modal>
  );
}

/**
 * Pressed with the mouse they leave the focus to the dialog: a field that had it would keep keys that
 * are asked for, and what was typed in it.
 */
export function OverlayButtons({ children }: { children: ReactNode }) {
  const focusDialog = (event: MouseEvent) => {
    event.preventDefault();
    event.currentTarget.closest<HTMLElement>("[role=dialog]")?.focus();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only moves the focus
    <div className={styles.overlayButtons} onMouseDown={focusDialog}>
      {children}
    </div>
  );
}
