/*
 * Offers three ways to change a game's cover: copy an image from a pasted URL, upload a local file
 * or clear the artwork. The URL text, the uploading flag and the error live in `settings`, and
 * that one flag turns off both import buttons, so neither import can be started from here during
 * the other.
 */
import { Upload } from "lucide-react";
import { type ChangeEvent, useRef } from "react";
import { Button, FormRow, Input, SettingsSection } from "../../ui-kit/index.ts";
import styles from "./rom-settings.module.css";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

export function RomSettingsArtworkSection({ settings }: RomSettingsProps) {
  const artworkUrl = useRomSettings(settings, (state) => state.artworkUrl);
  const errorMessage = useRomSettings(settings, (state) => state.artworkImportError);
  const uploading = useRomSettings(settings, (state) => state.uploadingArtwork);
  // The browser's file field is hidden; the Upload button opens its picker through this ref.
  const fileInput = useRef<HTMLInputElement>(null);

  const importFile = ({ target }: ChangeEvent<HTMLInputElement>) => {
    // The file must be taken before the reset below, since emptying the field's value empties its
    // file list as well.
    const file = target.files?.[0];
    target.value = ""; // the same file can be picked again
    // With no file picked there is nothing to import.
    if (file) settings.importArtworkFile(file);
  };
  return (
    <SettingsSection title="Artwork" description="Managed cover-art override">
      <FormRow
        stacked
        label="Artwork URL"
        hint="Paste a web image URL to copy it into the managed library."
        control={
          <Input
            aria-label="Remote artwork URL"
            placeholder="Paste an image URL..."
            value={artworkUrl}
            onChange={(event) => settings.setArtworkUrl(event.target.value)}
          />
        }
      />
      <div className={styles.buttons}>
        <input
          ref={fileInput}
          type="file"
          hidden
          accept="image/avif,image/jpeg,image/png,image/webp"
          onChange={importFile}
        />
        <Button disabled={uploading} onClick={settings.importArtworkUrl}>
          {uploading ? "Saving..." : "Use Image"}
        </Button>
        <Button disabled={uploading} onClick={() => fileInput.current?.click()}>
          <Upload size={13} aria-hidden="true" /> {uploading ? "Uploading..." : "Upload"}
        </Button>
        <Button onClick={settings.clearArtwork}>Clear</Button>
      </div>
      {errorMessage && <p className={styles.error}>{errorMessage}</p>}
    </SettingsSection>
  );
}
