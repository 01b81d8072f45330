import type { AriaRole, KeyboardEvent, KeyboardEventHandler, MouseEventHandler } from "react";

interface PressableProps<Element extends HTMLElement> {
  onClick?: MouseEventHandler<Element> | undefined;
  onKeyDown?: KeyboardEventHandler<Element> | undefined;
  role?: AriaRole | undefined;
  tabIndex?: number | undefined;
}

/** Lets a block that holds further controls be pressed like a button, by mouse and by keyboard. */
export function pressable<Element extends HTMLElement>(
  { onClick, onKeyDown, role, tabIndex }: PressableProps<Element>,
  disabled = false,
): PressableProps<Element> {
  if (!onClick || disabled) return { onKeyDown, role, tabIndex };
  return {
    onClick(event) {
      // Menus and dialogs opened from inside are drawn elsewhere; clicks in them are not for it.
      if (event.currentTarget.contains(event.target as Node)) onClick(event);
    },
    role: role ?? "button",
    tabIndex: tabIndex ?? 0,
    onKeyDown(event: KeyboardEvent<Element>) {
      onKeyDown?.(event);
      const fromControlInside = event.target !== event.currentTarget;
      if (event.defaultPrevented || fromControlInside) return;
      if (event.key !== "Enter" && event.key !== " ") return;
      event.preventDefault();
      event.currentTarget.click();
    },
  };
}
