/*
 * Shows the game's source file by name and kind, with a button that reveals it.
 */
import { Archive, File, FolderOpen } from "lucide-react";
import { Badge, Button, SettingsSection } from "../../ui-kit/index.ts";
import { createRomFileDisplayDescriptor } from "./rom-file-display.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsFileSection({ settings }: RomSettingsProps) {
  const game = useRomSettings(settings, (state) => state.game);
  const { fileName, sourceKind, sourceLabel } = createRomFileDisplayDescriptor(game);
  // Any kind other than "archive" gets the plain file icon.
  const Icon = sourceKind === "archive" ? Archive : File;
  // `revealSource` is wrapped in an arrow because it takes an optional game id, as the disc rows
  // pass; given directly, it would receive the click event instead.
  return (
    <SettingsSection title="ROM File" description="Managed library source">
      <div className={styles.row}>
        <Icon size={15} aria-hidden="true" />
        <span className={styles.fileName} title={fileName}>
          {fileName}
        </span>
        <Badge>{sourceLabel}</Badge>
        <Button onClick={() => settings.revealSource()}>
          <FolderOpen size={13} aria-hidden="true" /> Show File
        </Button>
      </div>
    </SettingsSection>
  );
}
