/*
 * Counts the characters in a label, summing arrays at any depth and giving 0 for elements.
 */
import type { ReactNode } from "react";

export function readTextLength(label: ReactNode): number {
  if (typeof label === "string" || typeof label === "number") return String(label).length;
  if (Array.isArray(label)) return label.reduce((sum, part) => sum + readTextLength(part), 0);
  return 0;
}
