/*
 * Draws the dialog shared by the media libraries and picks what its body shows. An error comes
 * first, then the top part, then one of three: a loading or empty message, the filters with a
 * no-match message, or the filters with preview and browser. Loading, errors and entries come from
 * the listing's store, while the caller does the filtering and passes the visible count with the
 * ready-made parts.
 */
import { ImageOff, RefreshCw, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { EmptyState, IconButton, Modal } from "../../ui-kit/index.ts";
import type { LibraryListing } from "./library-listing.ts";
import type { MediaEntry } from "./media-entries.ts";
import styles from "./media-library.module.css";

interface MediaLibraryModalProps<Entry extends MediaEntry> {
  title: string;
  /** In lower case, such as "clips". */
  things: string;
  listing: LibraryListing<Entry>;
  /**
   * Entries left after filtering. Zero with a non-empty library keeps the filters on screen, so
   * the user can undo them.
   */
  visibleCount: number;
  headerActions?: ReactNode;
  /** Above the filters, also when the library is empty. */
  top?: ReactNode;
  filters: ReactNode;
  emptyIcon: ReactNode;
  emptyMessage: string;
  emptyHint: string;
  preview: ReactNode;
  browser: ReactNode;
}

/** The frame of every library of what play has left behind. */
export function MediaLibraryModal<Entry extends MediaEntry>(props: MediaLibraryModalProps<Entry>) {
  const { listing, things, title, visibleCount } = props;
  // Entries decide before loading does: while the store holds entries, a refresh leaves them on
  // screen, and the loading message shows just when there are none. An error is drawn above either
  // and does not replace the list.
  const { entries, errorMessage, loading, open } = useStore(listing.store);
  return (
    <Modal
      open={open}
      onClose={listing.closeLibrary}
      title={title}
      width="min(1080px, calc(100vw - 32px))"
      className={styles.dialog}
      bodyClassName={styles.body}
      headerActions={
        <>
          {props.headerActions}
          <IconButton
            aria-label={`Refresh ${things}`}
            disabled={loading}
            onClick={listing.refreshLibrary}
          >
            <RefreshCw size={14} aria-hidden="true" />
          </IconButton>
        </>
      }
    >
      {errorMessage && (
        <p role="alert" className={styles.error}>
          <TriangleAlert size={16} aria-hidden="true" />
          {errorMessage}
        </p>
      )}
      {props.top}
      {entries.length === 0 ? (
        <EmptyState
          icon={loading ? <RefreshCw size={42} /> : props.emptyIcon}
          message={loading ? `Loading ${things}...` : props.emptyMessage}
          hint={props.emptyHint}
        />
      ) : (
        <>
          {props.filters}
          {visibleCount === 0 ? (
            <EmptyState
              icon={<ImageOff size={42} />}
              message={`No ${things} match.`}
              hint="Try another game, search, or sort option."
            />
          ) : (
            <div className={styles.columns}>
              {props.preview}
              {props.browser}
            </div>
          )}
        </>
      )}
    </Modal>
  );
}
