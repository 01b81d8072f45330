import type { MouseEvent } from "react";

/** For buttons beside a game: after a click its keys belong to it again; who came by Tab stays. */
export function giveUpFocusAfterClick(event: MouseEvent<HTMLButtonElement>): void {
  if (event.detail > 0) event.currentTarget.blur();
}

/** The window's own buttons would else get the keys that are meant for what is below them. */
export function leaveTitleBar(): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused.closest("[data-title-bar]")) focused.blur();
}
