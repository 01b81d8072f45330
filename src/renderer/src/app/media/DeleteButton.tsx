/*
 * Hands presses to the browser, and shows "Confirm Delete" while the browser's store marks this
 * entry as the armed one.
 */
import { Trash2 } from "lucide-react";
import { useStore } from "zustand";
import { Button } from "../../ui-kit/index.ts";
import type { MediaBrowser } from "./media-browser.ts";
import { createMediaEntryKey, type MediaEntry } from "./media-entries.ts";
import styles from "./media-library.module.css";

export function DeleteButton<Entry extends MediaEntry>({
  browser,
  entry,
}: {
  browser: MediaBrowser<Entry>;
  entry: Entry;
}) {
  // Compares keys rather than objects, so a reloaded entry with the same key stays armed. The
  // selector yields a boolean, which spares a redraw when other state changes.
  const isArmed = useStore(
    browser.store,
    ({ armedDeleteKey }) => armedDeleteKey === createMediaEntryKey(entry),
  );
  return (
    <Button
      size="md"
      className={isArmed ? styles.danger : undefined}
      onClick={(event) => {
        // The second press of a double click confirms nothing.
        if (event.detail <= 1) browser.pressDelete(entry);
      }}
    >
      <Trash2 size={14} aria-hidden="true" />
      {isArmed ? "Confirm Delete" : "Delete"}
    </Button>
  );
}
