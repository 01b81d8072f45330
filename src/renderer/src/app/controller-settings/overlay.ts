import { createContext, type ReactElement, useContext } from "react";

interface Overlay {
  close(): void;
  /** Shows an editor over the page, in place of the one that is open. */
  open(overlay: ReactElement): void;
}

export const OverlayContext = createContext<Overlay | null>(null);

export function useOverlay(): Overlay {
  const overlay = useContext(OverlayContext);
  if (!overlay) throw new Error("Editors open only on the controllers page.");
  return overlay;
}
