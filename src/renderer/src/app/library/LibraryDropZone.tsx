/*
 * Turns files dropped anywhere on its children into an import, and shows an overlay while they
 * hover. Every drag event except leaving passes the same check, so text and other content is left
 * to the browser.
 */
import { Upload } from "lucide-react";
import { type DragEvent, type ReactNode, useState } from "react";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./library.module.css";
import { useKeptFocus } from "./useKeptFocus.ts";

/** Takes dropped files, wherever in the library they land. */
export function LibraryDropZone({ children }: { children: ReactNode }) {
  const { library } = useApplication();
  const [isDropActive, setIsDropActive] = useState(false);

  const accept = (event: DragEvent): boolean => {
    const holdsFiles = event.dataTransfer.types.includes("Files");
    // Preventing the default is what allows a drop here, and on the drop itself it keeps the
    // browser from opening the file.
    if (holdsFiles) event.preventDefault();
    return holdsFiles;
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it do the same by keyboard
    <div
      ref={useKeptFocus()}
      className={styles.library}
      onDragEnter={(event) => {
        if (accept(event)) setIsDropActive(true);
      }}
      onDragOver={accept}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // This event also comes when the pointer moves onto a child, which must not end the
        // overlay. Leaving the window gives null, which counts as outside.
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsDropActive(false);
      }}
      onDrop={(event) => {
        if (!accept(event)) return;
        // A drop sends no leave event, so the overlay has to be ended here.
        setIsDropActive(false);
        const files = [...event.dataTransfer.files];
        if (files.length > 0) library.importDroppedFiles(files);
      }}
    >
      {children}
      {isDropActive && (
        <div className={styles.dropOverlay}>
          <Upload size={36} aria-hidden="true" />
          Drop games to add them
        </div>
      )}
    </div>
  );
}
