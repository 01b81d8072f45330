import { createContext, type ReactNode, useContext, useState } from "react";
import { createPortal } from "react-dom";
import styles from "./pause-menu.module.css";

const AnnouncedRegion = createContext<HTMLElement | null>(null);

/** Tells screen readers what is highlighted in the menu, as the focus doesn't follow it. */
export function HighlightAnnouncer({ children }: { children: ReactNode }) {
  const [region, setRegion] = useState<HTMLElement | null>(null);
  return (
    <AnnouncedRegion value={region}>
      {children}
      <div ref={setRegion} role="status" aria-label="Highlighted" className={styles.announced} />
    </AnnouncedRegion>
  );
}

/** To be drawn by what is highlighted, for as long as it is. */
export function Highlighted({ text }: { text: string | undefined }) {
  const region = useContext(AnnouncedRegion);
  return region && text && createPortal(text, region);
}
