import { returnFocus } from "./return-focus.ts";

/**
 * A control that is disabled while its owner works loses the focus. It gets it back with its next use,
 * unless the user has gone elsewhere, so that the keyboard goes on from there.
 */
let lastFocused: EventTarget | null = null;

const isDisabled = (target: EventTarget | null) =>
  target instanceof Element && target.matches(":disabled");

document.addEventListener("focusin", ({ target }) => {
  lastFocused = target;
});
document.addEventListener("focusout", ({ target }) => {
  if (!isDisabled(target)) lastFocused = null;
});
new MutationObserver((changes) => {
  const control = changes.find(({ target }) => target === lastFocused)?.target;
  if (!(control instanceof HTMLElement) || isDisabled(control)) return;
  if (document.activeElement === document.body) returnFocus(control);
}).observe(document, { attributeFilter: ["disabled"], subtree: true });
