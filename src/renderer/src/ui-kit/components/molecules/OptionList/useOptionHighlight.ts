import { useState } from "react";
import { nextEnabledIndex } from "./next-enabled-index.ts";

export type OptionHighlight = ReturnType<typeof useOptionHighlight>;

/** The option that keys and mouse have come to, while the focus stays on the list's owner. */
export function useOptionHighlight(
  options: readonly { disabled?: boolean }[],
  idPrefix: string,
  initialIndex = 0,
) {
  const [index, setIndex] = useState(initialIndex);
  const optionId = (at: number) => `${idPrefix}-${at}`;
  const canChoose = (at: number) => options[at] !== undefined && !options[at].disabled;

  /** Passes over what can't be chosen, and keeps the option in view. */
  const moveTo = (next: number | undefined) => {
    if (next === undefined || !canChoose(next)) return;
    setIndex(next);
    document.getElementById(optionId(next))?.scrollIntoView({ block: "nearest" });
  };

  return {
    canChoose,
    first: options.findIndex((option) => !option.disabled),
    index,
    moveBy: (delta: 1 | -1) => moveTo(nextEnabledIndex(options, index, delta)),
    moveTo,
    optionId,
    /** Without scrolling, for the mouse. */
    setIndex,
  };
}
