/*
 * Puts the game settings dialog together: a preview, the sections and the footer, plus the dialogs
 * for attaching a disc and confirming a deletion. All of them get the same `settings` object and
 * read their state from it, so an edit made in one section shows in the others without props
 * passed between them.
 */
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { useStore } from "zustand";
import { Badge, Modal } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { DeleteRomConfirmationModal } from "./DeleteRomConfirmationModal.tsx";
import { RomSettingsAboutSection } from "./RomSettingsAboutSection.tsx";
import { RomSettingsArtworkSection } from "./RomSettingsArtworkSection.tsx";
import { RomSettingsDiscAttachModal } from "./RomSettingsDiscAttachModal.tsx";
import { RomSettingsDiscSection } from "./RomSettingsDiscSection.tsx";
import { RomSettingsFileSection } from "./RomSettingsFileSection.tsx";
import { RomSettingsFooter } from "./RomSettingsFooter.tsx";
import { RomSettingsGenreSection } from "./RomSettingsGenreSection.tsx";
import { RomSettingsLaunchSection } from "./RomSettingsLaunchSection.tsx";
import { RomSettingsMetadataSection } from "./RomSettingsMetadataSection.tsx";
import { RomSettingsPreviewPanel } from "./RomSettingsPreviewPanel.tsx";
import { RomSettingsSystemSection } from "./RomSettingsSystemSection.tsx";
import styles from "./rom-settings.module.css";
import {
  type RomSettingsProps,
  useDraftField,
  usePlatformLabel,
  useRomSettings,
} from "./useRomSettings.ts";

/** The settings of the game that `romSettings` has open. */
export function RomSettingsModal() {
  const { romSettings } = useApplication();
  const settings = useStore(romSettings.store, (state) => state.settings);
  // Without `settings` no game is open. The parts below read their state from it through hooks, so
  // they are mounted only once it exists.
  if (!settings) return null;
  // The attach and delete dialogs are mounted along with the main one and decide by their own
  // flags whether to show.
  return (
    <>
      <OpenRomSettingsModal settings={settings} />
      <RomSettingsDiscAttachModal settings={settings} />
      <DeleteRomConfirmationModal settings={settings} />
    </>
  );
}

function OpenRomSettingsModal({ settings }: RomSettingsProps) {
  // Counts the tags of the draft, so the badge moves with the genre chips before anything is
  // saved.
  const tagCount = useDraftField(settings, "genreTags").length;
  // Decides whether the disc section appears. It comes from the game itself, not from a console
  // change that is still pending.
  const systemId = useRomSettings(settings, ({ game }) => game.systemId);
  const platformLabel = usePlatformLabel(settings);
  return (
    <Modal
      open
      title="ROM Settings"
      width="min(860px, 92vw)"
      bodyClassName={styles.body}
      headerActions={
        <>
          <Badge>{platformLabel}</Badge>
          <Badge variant={tagCount > 0 ? "new" : "muted"}>{tagCount} tags</Badge>
        </>
      }
      onClose={settings.close}
    >
      <RomSettingsPreviewPanel settings={settings} />
      <div className={styles.column}>
        <div className={styles.sections}>
          <RomSettingsMetadataSection settings={settings} />
          <RomSettingsAboutSection settings={settings} />
          <RomSettingsArtworkSection settings={settings} />
          <RomSettingsGenreSection settings={settings} />
          <RomSettingsSystemSection settings={settings} />
          <RomSettingsLaunchSection settings={settings} />
          {supportsLibraryDiscSets(systemId) && <RomSettingsDiscSection settings={settings} />}
          <RomSettingsFileSection settings={settings} />
        </div>
        <RomSettingsFooter settings={settings} />
      </div>
    </Modal>
  );
}
