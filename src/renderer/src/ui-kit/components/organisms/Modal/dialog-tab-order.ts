import { findTabStops } from "../../../utils/tab-stops.ts";

/** Tab goes round through the dialog and the title bar above it, not to what the dialog covers. */
export function keepTabInDialog(event: KeyboardEvent, dialog: HTMLElement): void {
  if (event.key !== "Tab" || event.defaultPrevented) return;
  const isTopmost = [...document.querySelectorAll("[aria-modal='true']")].at(-1) === dialog;
  if (!isTopmost) return;

  const titleBar = document.querySelector("[data-title-bar]");
  const inTitleBar = titleBar ? findTabStops(titleBar) : [];
  const inDialog = findTabStops(dialog);
  const [start, end] = event.shiftKey ? [-1, 0] : [0, -1];

  const focused = document.activeElement;
  // Also a press on the backdrop leaves the focus on no control.
  const isOnNoControl = focused === dialog || focused === document.body;
  const leavesDialog = isOnNoControl
    ? event.shiftKey || inDialog.length === 0
    : focused === inDialog.at(end);
  if (!leavesDialog && focused !== inTitleBar.at(end)) return;

  event.preventDefault();
  const next = leavesDialog ? (inTitleBar.at(start) ?? inDialog.at(start)) : inDialog.at(start);
  (next ?? dialog).focus();
}
