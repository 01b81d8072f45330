/*
 * Shows the library of recorded clips: a filtered list, a preview with a player, and a settings
 * modal for the clip being edited. useMediaEntries combines the clip listing with the filters and
 * selection in clipBrowser, and clipReader tells it where a clip keeps the values it needs.
 * Buttons change clipBrowser or call clips, and the components render again from their stores.
 * Selection, editing and deletion identify a clip by its media entry key.
 */
import { type ClipLibraryEntry, clipTextLimits } from "@retrovane/shared/emulation";
import { Clapperboard, Download, ExternalLink, FolderOpen, Pencil } from "lucide-react";
import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { Badge, Button, SectionLabel } from "../../ui-kit/index.ts";
import { formatDateTime } from "../format-date.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { openExternalLink } from "../services/open-external-link.ts";
import { DeleteButton } from "./DeleteButton.tsx";
import { EntrySettingsModal } from "./EntrySettingsModal.tsx";
import { MediaEntryList } from "./MediaEntryList.tsx";
import { MediaFilterBar, TextAndGameFilters } from "./MediaFilterBar.tsx";
import { MediaLibraryModal } from "./MediaLibraryModal.tsx";
import { createMediaEntryKey, formatMediaSize, type MediaEntryReader } from "./media-entries.ts";
import styles from "./media-library.module.css";
import { useMediaEntries } from "./useMediaEntries.ts";

/**
 * Kept outside the component, so that each render passes the same object to useMediaEntries. The
 * search texts also contain values the list doesn't show, such as the notes and the link.
 */
const clipReader: MediaEntryReader<ClipLibraryEntry> = {
  getGameTitle: ({ gameTitle }) => gameTitle,
  getSearchTexts: (clip) => [
    clip.coreId,
    clip.externalLink,
    clip.gameTitle,
    clip.mode,
    clip.notes,
    clip.platformId,
    ...clip.tags,
    clip.title,
  ],
  getSystem: ({ platformId }) => platformId,
  getTime: ({ createdAt }) => createdAt,
};

export function ClipLibraryModal() {
  const { clipBrowser, clips } = useApplication();
  const { entries, gameId, games, selected, visibleEntries } = useMediaEntries(
    clips.listing,
    clipBrowser,
    clipReader,
  );
  const editingKey = useStore(clipBrowser.store, (state) => state.editingKey);
  // Searched in all entries, not in the visible ones, so a filter that hides the clip doesn't
  // close its settings and lose what is typed. If the clip leaves the library, nothing is found
  // and the modal goes away.
  const edited = entries.find((clip) => createMediaEntryKey(clip) === editingKey);
  return (
    <>
      <MediaLibraryModal
        title="Clip Library"
        things="clips"
        listing={clips.listing}
        visibleCount={visibleEntries.length}
        headerActions={
          <>
            <Badge>{entries.length} clips</Badge>
            <Button onClick={clips.openStorageFolder}>
              <FolderOpen size={14} aria-hidden="true" />
              Folder
            </Button>
          </>
        }
        filters={
          <MediaFilterBar
            browser={clipBrowser}
            things="clips"
            totalCount={entries.length}
            visibleCount={visibleEntries.length}
          >
            <TextAndGameFilters
              browser={clipBrowser}
              gameId={gameId}
              games={games}
              placeholder="Title, notes, tags, mode, or game"
              things="clips"
              totalCount={entries.length}
            />
          </MediaFilterBar>
        }
        emptyIcon={<Clapperboard size={42} />}
        emptyMessage="No clips yet."
        emptyHint="Save a replay or stop a manual recording while a game is running."
        preview={selected && <ClipPreview key={createMediaEntryKey(selected)} clip={selected} />}
        browser={
          <MediaEntryList
            browser={clipBrowser}
            entries={visibleEntries}
            selected={selected}
            title="Managed Clips"
            describe={(clip) => ({
              details: `${formatDateTime(clip.createdAt)} / ${formatClipDuration(clip.durationSeconds)}`,
              gameTitle: clip.gameTitle,
              icon: <Clapperboard size={22} />,
              imageUrl: clip.thumbnailUrl,
              title: clip.title,
            })}
          />
        }
      />
      {edited && <ClipSettingsModal key={editingKey} clip={edited} />}
    </>
  );
}

/**
 * The preview is mounted with the clip's key, so selecting another clip builds it anew and no
 * playback state carries over.
 */
function ClipPreview({ clip }: { clip: ClipLibraryEntry }) {
  const { clipBrowser, clips } = useApplication();
  // The selector gives a boolean, so a change elsewhere in the browser's store doesn't render the
  // preview again. While this clip is being deleted the player is taken out, and the cleanup in
  // ClipVideo lets go of the file that is about to be removed.
  const isDeleting = useStore(
    clipBrowser.store,
    ({ deletingKey }) => deletingKey === createMediaEntryKey(clip),
  );
  return (
    <section aria-label="Selected clip" className={styles.preview}>
      <div className={styles.picture}>{!isDeleting && <ClipVideo clip={clip} />}</div>
      <SectionLabel>Selected Clip</SectionLabel>
      <h3>{clip.title}</h3>
      <p className={styles.details}>
        {clip.gameTitle} / {formatDateTime(clip.createdAt)}
      </p>
      {clip.notes && <p className={styles.notes}>{clip.notes}</p>}
      <div className={styles.badges}>
        <Badge>{formatClipDuration(clip.durationSeconds)}</Badge>
        <Badge>{formatMediaSize(clip.sizeBytes)}</Badge>
        <Badge>{describeMode(clip)}</Badge>
        {clip.tags.map((tag) => (
          <Badge key={tag} variant="new">
            {tag}
          </Badge>
        ))}
      </div>
      <div className={styles.actions}>
        <Button size="md" onClick={() => clipBrowser.edit(clip)}>
          <Pencil size={14} aria-hidden="true" />
          Edit Details
        </Button>
        <Button size="md" onClick={() => clips.revealEntry(clip)}>
          <FolderOpen size={14} aria-hidden="true" />
          Show File
        </Button>
        <Button size="md" onClick={() => clips.exportEntry(clip)}>
          <Download size={14} aria-hidden="true" />
          Export
        </Button>
        <OpenLinkButton clip={clip} />
        <DeleteButton browser={clipBrowser} entry={clip} />
      </div>
    </section>
  );
}

/** Loads nothing until it is played, and lets go of its file when it disappears. */
function ClipVideo({ clip }: { clip: ClipLibraryEntry }) {
  const videoRef = useRef<HTMLVideoElement>(null);
  // The source is set here instead of in the markup, so that setting and releasing it form a pair.
  // When the URL changes, the cleanup for the old one runs before the new one is set.
  useEffect(() => {
    const video = videoRef.current;
    if (!video) return;
    video.src = clip.clipUrl;
    return () => {
      // Removing the attribute alone doesn't make a media element drop what it has loaded; load()
      // makes it start over, now without a source.
      video.removeAttribute("src");
      video.load();
    };
  }, [clip.clipUrl]);
  return (
    // biome-ignore lint/a11y/useMediaCaption: nobody has written captions for it
    <video ref={videoRef} controls poster={clip.thumbnailUrl ?? undefined} preload="none" />
  );
}

/**
 * Fills the general entry settings with a clip's values. Text limits come from clipTextLimits, the
 * link's length among them. Closing means edit(null), which clears the editing key and thereby
 * unmounts this modal; saving passes the fields on with a copy of the tags, since the update takes
 * an array of its own.
 */
function ClipSettingsModal({ clip }: { clip: ClipLibraryEntry }) {
  const { clipBrowser, clips } = useApplication();
  return (
    <EntrySettingsModal
      title="Clip Settings"
      thing="Clip"
      badge={describeMode(clip)}
      badges={[
        describeMode(clip),
        formatClipDuration(clip.durationSeconds),
        formatMediaSize(clip.sizeBytes),
      ]}
      facts={[
        ["Game", clip.gameTitle],
        ["Mode", describeMode(clip)],
        ["Captured", formatDateTime(clip.createdAt)],
        ["File", clip.videoFileName],
      ]}
      gameTitle={clip.gameTitle}
      libraryName="clip library"
      limits={clipTextLimits}
      link={{ hint: "Optional post, upload, or project URL", longest: clipTextLimits.externalLink }}
      notesDescription="What makes this clip useful later"
      notesPlaceholder="Routes, highlights, edits, upload notes..."
      picture={
        clip.thumbnailUrl ? (
          <img src={clip.thumbnailUrl} alt="" />
        ) : (
          <span>
            <Clapperboard size={46} aria-hidden="true" />
          </span>
        )
      }
      stored={clip}
      tagsPlaceholder="boss, route, highlight"
      actions={
        <>
          <Button size="md" onClick={() => clips.revealEntry(clip)}>
            <FolderOpen size={14} aria-hidden="true" />
            Show File
          </Button>
          <OpenLinkButton clip={clip} />
          <DeleteButton browser={clipBrowser} entry={clip} />
        </>
      }
      onClose={() => clipBrowser.edit(null)}
      onSave={(fields) => clips.updateEntryMetadata(clip, { ...fields, tags: [...fields.tags] })}
    />
  );
}

/**
 * Used by both the preview and the settings; a clip with an empty link gets no button at all.
 */
function OpenLinkButton({ clip: { externalLink } }: { clip: ClipLibraryEntry }) {
  if (!externalLink) return null;
  return (
    <Button size="md" onClick={() => openExternalLink(externalLink)}>
      <ExternalLink size={14} aria-hidden="true" />
      Open Link
    </Button>
  );
}

/**
 * A mode other than "replay" is shown as "Manual".
 */
function describeMode({ mode }: ClipLibraryEntry): string {
  return mode === "replay" ? "Replay" : "Manual";
}

/**
 * Rounds to whole seconds before splitting: 59.6 becomes 60 and gives "1:00", where rounding the
 * remainder afterwards would give "0:60". Minutes aren't turned into hours, so 3,725 seconds give
 * "62:05", and a negative duration gives "0:00".
 */
export function formatClipDuration(durationSeconds: number): string {
  const seconds = Math.max(0, Math.round(durationSeconds));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}
