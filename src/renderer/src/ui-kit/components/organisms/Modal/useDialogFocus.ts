import type { RefObject } from "react";
import { useLayoutEffect, useRef } from "react";

/** The dialog takes the focus, unless something in it already did, and gives it back at its end. */
export function useDialogFocus(): RefObject<HTMLDivElement | null> {
  const dialogRef = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const dialog = dialogRef.current;
    const focusedBefore = document.activeElement;
    if (!dialog || dialog.contains(focusedBefore)) return;
    dialog.focus({ preventScroll: true });
    return () => {
      const hadFocus = dialog.contains(document.activeElement);
      if (hadFocus && focusedBefore instanceof HTMLElement) {
        focusedBefore.focus({ preventScroll: true });
      }
    };
  }, []);

  return dialogRef;
}
