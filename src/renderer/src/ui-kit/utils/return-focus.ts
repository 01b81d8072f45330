/**
 * Gives the focus back to the control from which something was opened. A tooltip that shows with the
 * focus stays hidden: nobody went there to read it.
 */
export function returnFocus(control: HTMLElement | null | undefined): void {
  if (!control) return;
  control.setAttribute("data-focus-returned", "");
  control.addEventListener("blur", () => control.removeAttribute("data-focus-returned"), {
    once: true,
  });
  control.focus({ preventScroll: true });
}
