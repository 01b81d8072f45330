/*
 * Edits the game's title and shows the remote URL linked to it. The title goes through `setTitle`
 * and is read back from the draft, the URL is read-only, and Refresh starts `resolveMetadata`,
 * whose error or success message appears below the fields.
 */
import { Wand2 } from "lucide-react";
import { Button, FormRow, Input, SettingsSection } from "../../ui-kit/index.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useDraftField, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsMetadataSection({ settings }: RomSettingsProps) {
  const title = useDraftField(settings, "title");
  // A game without remote metadata gives an empty string, which keeps the input controlled instead
  // of handing it undefined.
  const remoteGameUrl = useDraftField(settings, "remoteMetadata")?.remoteGameUrl ?? "";
  const errorMessage = useRomSettings(settings, (state) => state.metadataResolveError);
  const appliedMessage = useRomSettings(settings, (state) => state.metadataApplyMessage);
  return (
    <SettingsSection
      title="Metadata"
      description="Editable local ROM identity"
      actions={<RefreshButton settings={settings} />}
    >
      <FormRow
        stacked
        label="Title"
        hint="Used in the vault, search, and player header"
        control={
          <Input
            aria-label="ROM title"
            value={title}
            onChange={(event) => settings.setTitle(event.target.value)}
          />
        }
      />
      <FormRow
        stacked
        label="Remote"
        hint="Canonical lookup details saved with this ROM"
        control={<Input aria-label="Remote metadata URL" readOnly value={remoteGameUrl} />}
      />
      {errorMessage && <p className={styles.error}>{errorMessage}</p>}
      {appliedMessage && <p className={styles.done}>{appliedMessage}</p>}
    </SettingsSection>
  );
}

function RefreshButton({ settings }: RomSettingsProps) {
  const isRefreshing = useRomSettings(settings, (state) => state.resolvingMetadata);
  // A pending console change blocks a refresh, just as the System section locks its select during
  // one, so a lookup and a console change aren't started over each other from this dialog.
  const isMoving = useRomSettings(settings, (state) => state.pendingSystemId !== undefined);
  return (
    <Button disabled={isRefreshing || isMoving} onClick={settings.resolveMetadata}>
      <Wand2 size={13} aria-hidden="true" /> {isRefreshing ? "Refreshing..." : "Refresh"}
    </Button>
  );
}
