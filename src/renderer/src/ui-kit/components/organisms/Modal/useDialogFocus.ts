import type { RefObject } from "react";
import { useEffect, useInsertionEffect, useLayoutEffect, useRef } from "react";
import { leaveTitleBar } from "../../../utils/give-up-focus.ts";
import { returnFocus } from "../../../utils/return-focus.ts";
import { keepTabInDialog } from "./dialog-tab-order.ts";

/** The dialog takes the focus, unless something in it already did, and gives it back at its end. */
export function useDialogFocus(): RefObject<HTMLDivElement | null> {
  const dialogRef = useRef<HTMLDivElement>(null);
  const returnTargets = useRef<(HTMLElement | null)[]>([]);

  // A layout effect would come too late: by then a field in the dialog can have taken the focus.
  useInsertionEffect(() => {
    const focused = document.activeElement as HTMLElement | null;
    returnTargets.current = [focused, findMenuButton(focused)];
  }, []);

  useLayoutEffect(() => {
    const dialog = dialogRef.current;
    if (!dialog) return;
    if (!dialog.contains(document.activeElement)) {
      // A dialog that this one replaces has just given the focus back.
      if (returnTargets.current[0] === document.body) {
        returnTargets.current = [document.activeElement as HTMLElement];
      }
      dialog.focus({ preventScroll: true });
    }
    return () => {
      leaveTitleBar();
      const focused = document.activeElement;
      const focusWouldBeLost =
        focused === document.body ||
        dialog.contains(focused) ||
        dialog.contains(findMenuButton(focused));
      if (!focusWouldBeLost) return;
      returnFocus(returnTargets.current.find((element) => element?.isConnected));
    };
  }, []);

  useEffect(() => {
    const handleKeyDown = (event: KeyboardEvent) => {
      if (dialogRef.current) keepTabInDialog(event, dialogRef.current);
    };
    window.addEventListener("keydown", handleKeyDown);
    return () => window.removeEventListener("keydown", handleKeyDown);
  }, []);

  return dialogRef;
}

/** A dialog is often opened from a menu that closes over the choice: its button is what remains. */
function findMenuButton(chosen: Element | null): HTMLElement | null {
  const menu = chosen?.closest("[role='dialog'][aria-labelledby]");
  return document.getElementById(menu?.getAttribute("aria-labelledby") ?? "");
}
