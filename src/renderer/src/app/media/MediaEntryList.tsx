/*
 * Draws library entries as a list of buttons, one per entry in the order given. The caller turns
 * an entry into texts and a picture through describe, so the list works for any kind of entry. A
 * press goes to browser.select, and the list learns of the new selection through the selected
 * prop.
 */
import type { ReactNode } from "react";
import { ListView, SectionLabel } from "../../ui-kit/index.ts";
import type { MediaBrowser } from "./media-browser.ts";
import { createMediaEntryKey, type MediaEntry } from "./media-entries.ts";
import styles from "./media-library.module.css";

interface MediaEntryListProps<Entry extends MediaEntry> {
  browser: MediaBrowser<Entry>;
  entries: readonly Entry[];
  /**
   * Compared by identity, so it must be the very object found in entries.
   */
  selected: Entry | undefined;
  title: string;
  /**
   * Runs for each entry on every draw, so it should stay cheap. A null or empty imageUrl shows the
   * icon instead.
   */
  describe: (entry: Entry) => {
    details: string;
    gameTitle: string;
    icon: ReactNode;
    imageUrl: string | null;
    title: string;
  };
}

export function MediaEntryList<Entry extends MediaEntry>({
  browser,
  entries,
  selected,
  title,
  describe,
}: MediaEntryListProps<Entry>) {
  return (
    <section aria-label={title} className={styles.browser}>
      <SectionLabel withLine>{title}</SectionLabel>
      <ListView>
        {entries.map((entry) => {
          const { details, gameTitle, icon, imageUrl, title: name } = describe(entry);
          return (
            <button
              key={createMediaEntryKey(entry)}
              type="button"
              aria-pressed={entry === selected}
              className={styles.entry}
              onClick={() => browser.select(entry)}
            >
              <span className={styles.thumbnail}>
                {imageUrl ? <img src={imageUrl} alt="" loading="lazy" /> : icon}
              </span>
              <span className={styles.entryText}>
                <strong>{name}</strong>
                <span>{gameTitle}</span>
                <span>{details}</span>
              </span>
            </button>
          );
        })}
      </ListView>
    </section>
  );
}
