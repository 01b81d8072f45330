/*
 * Draws a dialog over a backdrop while open is true. Modal only decides whether OpenModal is
 * mounted; that one holds the hooks for focus and Escape and the handlers for the backdrop. Each
 * way of closing merely calls onClose, and the dialog stays until its owner sets open to false.
 */
import { X } from "lucide-react";
import type { ComponentPropsWithoutRef, MouseEvent, ReactNode } from "react";
import { useId, useRef } from "react";
import { useEscapeKey } from "../../../hooks/useEscapeKey.ts";
import { classNames } from "../../../utils/class-names.ts";
import { isTopLayer } from "../../../utils/open-layers.ts";
import { IconButton } from "../../atoms/IconButton/IconButton.tsx";
import { PixelStrip } from "../../atoms/PixelStrip/PixelStrip.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./Modal.module.css";
import { useDialogFocus } from "./useDialogFocus.ts";

interface ModalProps extends Omit<ComponentPropsWithoutRef<"div">, "title"> {
  open?: boolean;
  onClose?: (() => void) | undefined;
  title?: ReactNode;
  headerActions?: ReactNode;
  hideClose?: boolean;
  disableBackdropClose?: boolean;
  disableEscClose?: boolean;
  width?: number | string;
  pixelStrip?: boolean;
  bodyClassName?: string;
}

/**
 * The hooks live in a component of their own so that opening is its mount and closing its unmount.
 * useDialogFocus depends on this: it notes the focus once on mount and gives it back in its
 * cleanup.
 */
export function Modal({ open = false, ...rest }: ModalProps) {
  return open ? <OpenModal {...rest} /> : null;
}

function OpenModal({
  onClose,
  title,
  headerActions,
  hideClose = false,
  disableBackdropClose = false,
  disableEscClose = false,
  width = 460,
  pixelStrip = true,
  bodyClassName,
  className,
  style,
  children,
  ...rest
}: Omit<ModalProps, "open">) {
  const titleId = useId();
  const dialogRef = useDialogFocus();
  // Hooks must run on every render, so a disabled Escape is expressed by passing no handler, not
  // by skipping the call.
  useEscapeKey(true, disableEscClose ? undefined : () => onClose?.(), dialogRef);

  // A text selected with the mouse can end on the backdrop, and a press there first closes a list.
  const pressMeansClose = useRef(false);
  const closeFromBackdrop = (event: MouseEvent) => {
    // React events bubble through the component tree, so without this a click in the dialog would
    // also trigger an onClick on whatever the Modal is nested in.
    event.stopPropagation();
    // Both press and click must hit the backdrop itself, since those made in the dialog bubble up
    // to here as well.
    const isOutside = event.target === event.currentTarget && pressMeansClose.current;
    if (isOutside && !disableBackdropClose) onClose?.();
  };

  // The close button alone is reason enough for a header; with hideClose and neither title nor
  // actions there is none.
  const hasHeader = isGiven(title) || isGiven(headerActions) || !hideClose;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes with Escape
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard closes with Escape
    <div
      className={styles.backdrop}
      onMouseDown={(event) => {
        // Asked at the press, because by the time of the click an open list may have closed and
        // the dialog would already be on top. A press inside the dialog bubbles here and sets it
        // to false.
        pressMeansClose.current = event.target === event.currentTarget && isTopLayer(dialogRef);
      }}
      onClick={closeFromBackdrop}
    >
      <div
        ref={dialogRef}
        role="dialog"
        aria-modal="true"
        aria-labelledby={isGiven(title) ? titleId : undefined}
        tabIndex={-1}
        className={classNames(styles.dialog, className)}
        style={{ width, ...style }}
        {...rest}
      >
        {pixelStrip && <PixelStrip />}
        {hasHeader && (
          <div className={styles.header}>
            <div id={titleId} className={styles.title}>
              {title}
            </div>
            <Slot as="div" className={styles.actions}>
              {headerActions}
            </Slot>
            {!hideClose && (
              <IconButton aria-label="Close" onClick={() => onClose?.()}>
                <X size={14} aria-hidden="true" />
              </IconButton>
            )}
          </div>
        )}
        <div className={classNames(styles.body, bodyClassName)}>{children}</div>
      </div>
    </div>
  );
}
