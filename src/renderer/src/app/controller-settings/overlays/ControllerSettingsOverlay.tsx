import type { ReactNode } from "react";
import { Modal } from "../../../ui-kit/index.ts";
import styles from "../controller-settings.module.css";

interface ControllerSettingsOverlayProps {
  badge?: ReactNode;
  children: ReactNode;
  /** Where Escape is a key like any other. */
  disableEscClose?: boolean;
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

/** Pressed with the mouse they leave the focus where it is, so that keys can go on being asked for. */
export function OverlayButtons({ children }: { children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the focus
    <div className={styles.overlayButtons} onMouseDown={(event) => event.preventDefault()}>
      {children}
    </div>
  );
}
