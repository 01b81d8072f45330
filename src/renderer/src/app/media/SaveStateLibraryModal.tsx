/*
 * Shows the managed save states: a list with filters, a preview of the selected one and a settings
 * dialog for the one being edited. useMediaEntries combines the listing, the browser's state and
 * the reader into the visible entries and the selection. Selection, editing and filters go through
 * saveStateBrowser, while importing, exporting, revealing and updating go to saveStateLibrary.
 * Edit Details in the preview hands the entry to the browser, and the settings dialog appears once
 * the editing key matches it.
 */
import { type SaveStateLibraryEntry, saveStateTextLimits } from "@retrovane/shared/emulation";
import { Archive, Download, FolderOpen, Pencil, Save, Upload } from "lucide-react";
import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { Badge, Button, SectionLabel } from "../../ui-kit/index.ts";
import { formatDateTime } from "../format-date.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { ActiveSlotsPanel } from "./ActiveSlotsPanel.tsx";
import { DeleteButton } from "./DeleteButton.tsx";
import { EntrySettingsModal } from "./EntrySettingsModal.tsx";
import { MediaEntryList } from "./MediaEntryList.tsx";
import { MediaFilterBar, TextAndGameFilters } from "./MediaFilterBar.tsx";
import { MediaLibraryModal } from "./MediaLibraryModal.tsx";
import {
  createMediaEntryKey,
  formatMediaSize,
  type GamesById,
  type MediaEntryReader,
} from "./media-entries.ts";
import styles from "./media-library.module.css";
import { isReservedTag } from "./tags.ts";
import { useMediaEntries } from "./useMediaEntries.ts";

/**
 * Kept outside the component so that its identity stays the same from draw to draw.
 */
const saveStateReader: MediaEntryReader<SaveStateLibraryEntry> = {
  getGameTitle: getSaveStateLibraryGameTitle,
  // The game title is resolved by the same function as on screen, so a search sees the name the
  // user sees. The slot id is included because the preview shows it too.
  getSearchTexts: (entry, gamesById) => [
    entry.title,
    entry.notes,
    ...entry.tags,
    entry.sourceSlotId,
    getSaveStateLibraryGameTitle(entry, gamesById),
  ],
  // The filter bar of this library leaves the system sort mode out, so an empty text is enough
  // here.
  getSystem: () => "",
  getTime: ({ updatedAt }) => updatedAt,
};

export function SaveStateLibraryModal() {
  const { saveStateBrowser, saveStateLibrary, slotSource } = useApplication();
  // The whole of entries feeds the totals and the lookup of the edited entry; visibleEntries feeds
  // the list.
  const { entries, gameId, games, gamesById, selected, visibleEntries } = useMediaEntries(
    saveStateLibrary.listing,
    saveStateBrowser,
    saveStateReader,
  );
  const isOpen = useStore(saveStateLibrary.listing.store, ({ open }) => open);
  // Opening the library opens the slot source too, also when the library is already open at mount.
  // Closing has no counterpart here.
  useEffect(() => {
    if (isOpen) slotSource.open();
  }, [isOpen, slotSource]);
  const editingKey = useStore(saveStateBrowser.store, (state) => state.editingKey);
  // Searched among all entries, not the visible ones, so a title edited out of the current search
  // does not close its dialog. An entry that leaves the library has no match, and the dialog goes
  // with it.
  const edited = entries.find((entry) => createMediaEntryKey(entry) === editingKey);
  const getTitle = (entry: SaveStateLibraryEntry) => getSaveStateLibraryGameTitle(entry, gamesById);
  // The settings dialog takes the editing key as its React key. Switching to another entry
  // therefore mounts it anew, which EntrySettingsModal needs, since its editor is made once per
  // mount.
  return (
    <>
      <MediaLibraryModal
        title="Save State Library"
        things="save states"
        listing={saveStateLibrary.listing}
        visibleCount={visibleEntries.length}
        headerActions={
          <>
            <Badge>
              {visibleEntries.length === entries.length
                ? `${entries.length} saved`
                : `${visibleEntries.length} of ${entries.length}`}
            </Badge>
            <Button onClick={saveStateLibrary.importEntry}>
              <Upload size={14} aria-hidden="true" />
              Import
            </Button>
            <Button
              disabled={!selected}
              onClick={() => selected && saveStateLibrary.revealEntry(selected)}
            >
              <FolderOpen size={14} aria-hidden="true" />
              Show Selected
            </Button>
          </>
        }
        top={<ActiveSlotsPanel />}
        filters={
          <MediaFilterBar
            browser={saveStateBrowser}
            things="save states"
            counted="states"
            totalCount={entries.length}
            visibleCount={visibleEntries.length}
            sortModes={["newest", "oldest", "game-title"]}
          >
            <TextAndGameFilters
              browser={saveStateBrowser}
              gameId={gameId}
              games={games}
              placeholder="Title, notes, tags, slot, or game"
              things="save states"
              totalCount={entries.length}
            />
          </MediaFilterBar>
        }
        emptyIcon={<Save size={42} />}
        emptyMessage="No managed save states yet."
        emptyHint="Choose a populated slot above and add it to the managed library."
        preview={selected && <SaveStatePreview entry={selected} gameTitle={getTitle(selected)} />}
        browser={
          <MediaEntryList
            browser={saveStateBrowser}
            entries={visibleEntries}
            selected={selected}
            title="Managed States"
            describe={(entry) => ({
              details: formatDateTime(entry.updatedAt),
              gameTitle: getTitle(entry),
              icon: <Archive size={22} />,
              imageUrl: entry.previewImageUrl,
              title: entry.title,
            })}
          />
        }
      />
      {edited && (
        <SaveStateSettingsModal key={editingKey} entry={edited} gameTitle={getTitle(edited)} />
      )}
    </>
  );
}

interface SaveStateProps {
  entry: SaveStateLibraryEntry;
  gameTitle: string;
}

/**
 * Reads the stored entry alone, so text still being typed in the settings dialog does not appear
 * here until it is saved.
 */
function SaveStatePreview({ entry, gameTitle }: SaveStateProps) {
  const { saveStateBrowser, saveStateLibrary } = useApplication();
  return (
    <section aria-label="Selected state" className={styles.preview}>
      <div className={styles.picture}>
        {entry.previewImageUrl ? (
          <img src={entry.previewImageUrl} alt="" />
        ) : (
          <Archive size={46} aria-hidden="true" />
        )}
      </div>
      <SectionLabel>Selected State</SectionLabel>
      <h3>{entry.title}</h3>
      <p className={styles.details}>
        {gameTitle} / {entry.sourceSlotId} / {formatDateTime(entry.updatedAt)}
      </p>
      {entry.notes && <p className={styles.notes}>{entry.notes}</p>}
      <div className={styles.badges}>
        <Badge>{formatMediaSize(entry.stateSizeBytes)}</Badge>
        {createVisibleTags(entry.tags).map((tag) => (
          <Badge key={tag} variant="new">
            {tag}
          </Badge>
        ))}
      </div>
      <div className={styles.actions}>
        <Button size="md" onClick={() => saveStateBrowser.edit(entry)}>
          <Pencil size={14} aria-hidden="true" />
          Edit Details
        </Button>
        <Button size="md" onClick={() => saveStateLibrary.exportEntry(entry, gameTitle)}>
          <Download size={14} aria-hidden="true" />
          Export
        </Button>
        <ShowFileButton entry={entry} />
        <DeleteButton browser={saveStateBrowser} entry={entry} />
      </div>
    </section>
  );
}

/**
 * Fits a save state to the general settings dialog: it supplies the texts, hides reserved tags and
 * maps the fields back on saving. Closing asks the browser to edit nothing.
 */
function SaveStateSettingsModal({ entry, gameTitle }: SaveStateProps) {
  const { saveStateBrowser, saveStateLibrary } = useApplication();
  const { coreId, notes, previewImageUrl, sourceSlotId, stateSizeBytes, tags, title } = entry;
  // A new version of the entry, not each drawing, brings new fields.
  const stored = useMemo(
    () => ({ externalLink: "", notes, tags: createVisibleTags(tags), title }),
    [notes, tags, title],
  );
  // The badge turns "slot-3" into "Slot 3"; an id without "slot-" stays as it is. No link is
  // passed, so the external link row is absent, and onSave takes that field out before the update.
  // The tags go along as a fresh array.
  return (
    <EntrySettingsModal
      title="Save State Settings"
      thing="Save state"
      badge={sourceSlotId.replace("slot-", "Slot ")}
      badges={[sourceSlotId, coreId ?? "default core", formatMediaSize(stateSizeBytes)]}
      facts={[
        ["Game", gameTitle],
        ["Slot", sourceSlotId],
        ["Updated", formatDateTime(entry.updatedAt)],
      ]}
      gameTitle={gameTitle}
      libraryName="save-state library"
      limits={saveStateTextLimits}
      notesDescription="What makes this save state useful later"
      notesPlaceholder="Routes, bosses, clip setup, testing context..."
      picture={
        previewImageUrl ? (
          <img src={previewImageUrl} alt="" />
        ) : (
          <span>
            <Save size={46} aria-hidden="true" />
          </span>
        )
      }
      stored={stored}
      tagsPlaceholder="boss, route, clip setup"
      actions={
        <>
          <ShowFileButton entry={entry} />
          <DeleteButton browser={saveStateBrowser} entry={entry} />
        </>
      }
      onClose={() => saveStateBrowser.edit(null)}
      onSave={({ externalLink: _none, ...fields }) =>
        saveStateLibrary.updateEntryMetadata(entry, { ...fields, tags: [...fields.tags] })
      }
    />
  );
}

/**
 * Shared by the preview and the settings dialog; Show Selected in the header makes the same call
 * for the selected entry.
 */
function ShowFileButton({ entry }: { entry: SaveStateLibraryEntry }) {
  const { saveStateLibrary } = useApplication();
  return (
    <Button size="md" onClick={() => saveStateLibrary.revealEntry(entry)}>
      <FolderOpen size={14} aria-hidden="true" />
      Show File
    </Button>
  );
}

/**
 * Prefers the title of the game found by id, then the title stored in the entry. Because ?? skips
 * null and undefined alone, an empty title is returned as it is.
 */
function getSaveStateLibraryGameTitle(
  { gameId, gameTitle }: SaveStateLibraryEntry,
  gamesById: GamesById,
): string {
  return gamesById.get(gameId)?.title ?? gameTitle ?? "Unknown game";
}

/**
 * Gives a new array on each call, which is why the settings dialog memoises the result; a fresh
 * object per draw would make the editor follow it again each time.
 */
function createVisibleTags(tags: readonly string[]): string[] {
  return tags.filter((tag) => !isReservedTag(tag));
}
