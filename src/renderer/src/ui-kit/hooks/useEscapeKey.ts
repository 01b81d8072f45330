import { useEffect } from "react";

export function useEscapeKey(
  enabled: boolean,
  onEscape: ((event: KeyboardEvent) => void) | undefined,
): void {
  useEffect(() => {
    if (!enabled || !onEscape) return;
    const handleKeyDown = (event: KeyboardEvent) => {
      if (event.key === "Escape") onEscape(event);
    };
    window.addEventListener("keydown", handleKeyDown);
    return () => window.removeEventListener("keydown", handleKeyDown);
  }, [enabled, onEscape]);
}
