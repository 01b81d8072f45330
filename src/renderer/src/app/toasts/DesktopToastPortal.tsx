/*
 * Draws the queued toasts into document.body and passes what the user does with them back to the
 * queue. The queue's store decides what is drawn; hover and focus go back through holdToast,
 * closing through dismissToast. The region also remembers which element had the focus before it
 * came in, so that closing a toast can give it back.
 */
import { Gamepad2, RefreshCw, Unplug } from "lucide-react";
import { type SyntheticEvent, useRef } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { returnFocus, Toast } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./DesktopToastPortal.module.css";
import type { DesktopToast } from "./toast-queue.ts";

/** The newest messages, above everything else. */
export function DesktopToastPortal() {
  const { dismissToast, holdToast, store } = useApplication().toasts;
  const toasts = useStore(store, (state) => state.toasts);
  const focusedBefore = useRef<HTMLElement>(null);
  // Stands after the hooks, which must run on every render.
  if (toasts.length === 0) return null;
  const holdWhileRead = (id: number) => {
    // Asks the element itself at each event, so a toast the mouse has left stays held while the
    // focus is in it.
    const update = ({ currentTarget }: SyntheticEvent) =>
      holdToast(id, currentTarget.matches(":hover, :focus-within"));
    // A toast that appears under a resting mouse is entered by it, but not moved over.
    return { onBlur: update, onFocus: update, onMouseLeave: update, onMouseMove: update };
  };
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: only remembers where the focus came from
    <div
      className={styles.region}
      onFocus={({ currentTarget, relatedTarget }) => {
        // Moves between toasts are skipped, or the remembered element would be one inside the
        // region. Focus that comes from no element stores null.
        if (currentTarget.contains(relatedTarget)) return;
        focusedBefore.current = relatedTarget as HTMLElement | null;
      }}
    >
      {toasts.map((toast) => (
        <Toast
          key={toast.id}
          icon={renderToastIcon(toast)}
          message={toast.message}
          title={toast.title}
          tone={toast.tone}
          onClose={() => {
            dismissToast(toast.id);
            returnFocus(focusedBefore.current);
          }}
          {...holdWhileRead(toast.id)}
        />
      ))}
    </div>,
    document.body,
  );
}

function renderToastIcon({ icon, loading }: DesktopToast) {
  // Loading wins over an icon given with it.
  if (loading) return <RefreshCw size={14} className={styles.spinner} aria-hidden="true" />;
  if (icon === "controllerConnected") return <Gamepad2 size={14} aria-hidden="true" />;
  if (icon === "controllerDisconnected") return <Unplug size={14} aria-hidden="true" />;
  return undefined;
}
