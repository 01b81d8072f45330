import type { RefObject } from "react";
import { useInsertionEffect, useLayoutEffect, useRef } from "react";

/** The dialog takes the focus, unless something in it already did, and gives it back at its end. */
export function useDialogFocus(): RefObject<HTMLDivElement | null> {
  const dialogRef = useRef<HTMLDivElement>(null);
  const focusedBefore = useRef<Element>(null);

  // A layout effect would come too late: by then a field in the dialog can have taken the focus.
  useInsertionEffect(() => {
    focusedBefore.current = document.activeElement;
  }, []);

  useLayoutEffect(() => {
    const dialog = dialogRef.current;
    if (!dialog) return;
    if (!dialog.contains(document.activeElement)) dialog.focus({ preventScroll: true });
    return () => {
      const focused = document.activeElement;
      const focusWouldBeLost = focused === document.body || dialog.contains(focused);
      if (focusWouldBeLost && focusedBefore.current instanceof HTMLElement) {
        focusedBefore.current.focus({ preventScroll: true });
      }
    };
  }, []);

  return dialogRef;
}
