/*
 * Draws the library page from two sources. The import and metadata controls read the "library"
 * settings record and send single fields back through `change`. The watch folders aren't part of
 * that record here: their row reads two application stores and adds a folder through
 * watchFolders.choose. The rows for the library root and the genre tags show fixed content and
 * change nothing.
 */
import { Box, Database, FolderPlus } from "lucide-react";
import { useStore } from "zustand";
import { Button, FormRow, Input, Pill, SettingsSection } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { ChoiceRow, SwitchRow } from "../SettingRows.tsx";
import { useAppSettingsSection } from "../useAppSettingsSection.ts";
import styles from "./LibrarySettingsPage.module.css";

export function LibrarySettingsPage() {
  // The keys in the labels of the artwork row are the values of the setting itself, so
  // "retrovane-cloud" and "manual" must match the shared type. The texts beside them can be
  // changed freely.
  const [library, change] = useAppSettingsSection("library", "Library settings");
  return (
    <>
      <SettingsSection
        icon={<Box size={17} />}
        title="Managed Library"
        description="Managed desktop vault structure and import behavior."
      >
        <FormRow
          label="Library root"
          hint="ROMs, saves, artwork, cheats, and configs stay under the managed vault."
          control={<Input aria-label="Library root" readOnly value="Retrovane Library" />}
        />
        <WatchFoldersRow />
        <SwitchRow
          label="Archive imports"
          name="Archive import support"
          hint="Extract supported ROM entries from ZIP or 7z files into the managed library."
          value={library.zipArchivesEnabled}
          onChange={(zipArchivesEnabled) => change({ zipArchivesEnabled })}
        />
        <SwitchRow
          label="Delete originals after import"
          hint="Optional cleanup for source ROMs and archives after Retrovane has copied them into the managed library."
          value={library.deleteSourceFilesAfterImport}
          onChange={(deleteSourceFilesAfterImport) => change({ deleteSourceFilesAfterImport })}
        />
        <SwitchRow
          label="Duplicate detection"
          hint="Use stable hashes before adding a ROM to the library."
          value={library.duplicateDetectionEnabled}
          onChange={(duplicateDetectionEnabled) => change({ duplicateDetectionEnabled })}
        />
      </SettingsSection>
      <SettingsSection
        icon={<Database size={17} />}
        title="Metadata Defaults"
        description="Artwork, titles, genres, and search defaults."
      >
        <SwitchRow
          label="Auto-fetch metadata"
          value={library.autoFetchMetadata}
          onChange={(autoFetchMetadata) => change({ autoFetchMetadata })}
        />
        <ChoiceRow
          label="Artwork source"
          labels={{ "retrovane-cloud": "Retrovane Cloud", manual: "Manual only" }}
          value={library.artworkSource}
          onChange={(artworkSource) => change({ artworkSource })}
        />
        <FormRow
          label="Genre tags"
          hint="Fetched tags become filter chips in the main library view."
          control={<Pill variant="violet">Ready</Pill>}
        />
      </SettingsSection>
    </>
  );
}

/**
 * Choosing and listing are kept apart. The button only starts a choice, and nothing that comes
 * back from it is used here; a new folder appears once the home model holds it. `choose` is handed
 * over as the click handler itself, so it must work without being called on its object.
 */
function WatchFoldersRow() {
  const { home, watchFolders } = useApplication();
  // Undefined until there is a home model. That case and an empty list look the same: the button
  // alone, in a row that isn't stacked. From one folder on, the row is stacked and the list
  // appears, with the path as key, so a path may occur only once. Selecting just this list spares
  // the row a render when other parts of the home model change.
  const folders = useStore(home.store, ({ desktopHomeModel }) => desktopHomeModel?.watchFolders);
  // Disables the button while a choice is under way, so a second click can't start another.
  const isChoosing = useStore(watchFolders.store, (state) => state.isChoosing);
  return (
    <FormRow
      stacked={Boolean(folders?.length)}
      label="Watch folders"
      hint="Files placed in these folders are imported automatically."
      control={
        <>
          <Button disabled={isChoosing} size="md" onClick={watchFolders.choose}>
            <FolderPlus size={15} aria-hidden="true" />
            {isChoosing ? "Choosing..." : "Choose Folder"}
          </Button>
          {folders && folders.length > 0 && (
            <ul aria-label="Watch folders" className={styles.folders}>
              {folders.map(({ path }) => (
                <li key={path}>{path}</li>
              ))}
            </ul>
          )}
        </>
      }
    />
  );
}
