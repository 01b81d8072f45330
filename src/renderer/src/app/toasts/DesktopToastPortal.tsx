import { Gamepad2, RefreshCw, Unplug } from "lucide-react";
import type { SyntheticEvent } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { Toast } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./DesktopToastPortal.module.css";
import type { DesktopToast } from "./toast-queue.ts";

/** The newest messages, above everything else. */
export function DesktopToastPortal() {
  const { dismissToast, holdToast, store } = useApplication().toasts;
  const toasts = useStore(store, (state) => state.toasts);
  if (toasts.length === 0) return null;
  const holdWhileRead = (id: number) => {
    const update = ({ currentTarget }: SyntheticEvent) =>
      holdToast(id, currentTarget.matches(":hover, :focus-within"));
    return { onBlur: update, onFocus: update, onMouseEnter: update, onMouseLeave: update };
  };
  return createPortal(
    <div className={styles.region}>
      {toasts.map((toast) => (
        <Toast
          key={toast.id}
          icon={renderToastIcon(toast)}
          message={toast.message}
          title={toast.title}
          tone={toast.tone}
          onClose={() => dismissToast(toast.id)}
          {...holdWhileRead(toast.id)}
        />
      ))}
    </div>,
    document.body,
  );
}

function renderToastIcon({ icon, loading }: DesktopToast) {
  if (loading) return <RefreshCw size={14} className={styles.spinner} aria-hidden="true" />;
  if (icon === "controllerConnected") return <Gamepad2 size={14} aria-hidden="true" />;
  if (icon === "controllerDisconnected") return <Unplug size={14} aria-hidden="true" />;
  return undefined;
}
