import type { ReactNode } from "react";

export function isGiven(content: ReactNode): boolean {
  return content !== undefined && content !== null && content !== false;
}

interface SlotProps {
  as?: "span" | "div";
  className?: string | undefined;
  children: ReactNode;
}

/** A wrapper that is left out when there is nothing to wrap; 0 and the empty text count as given. */
export function Slot({ as: Element = "span", className, children }: SlotProps) {
  return isGiven(children) ? <Element className={className}>{children}</Element> : null;
}
