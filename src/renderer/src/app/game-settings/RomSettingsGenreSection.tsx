/*
 * Draws a chip for each default genre, lit when the draft carries its tag; a click passes the
 * genre's id to `toggleGenre`.
 */
import { defaultGameGenreDescriptors } from "@retrovane/shared/library";
import { Chip, SettingsSection } from "../../ui-kit/index.ts";
import styles from "./rom-settings.module.css";
import { hasRomSettingsGenreTag } from "./rom-settings-draft.ts";
import { type RomSettingsProps, useDraftField } from "./useRomSettings.ts";

export function RomSettingsGenreSection({ settings }: RomSettingsProps) {
  // A tag that matches none of the default genres has no chip, so it can't be toggled from this
  // section.
  const genreTags = useDraftField(settings, "genreTags");
  return (
    <SettingsSection title="Genre Tags" description="Drives the library genre filter row">
      <div className={styles.chips}>
        {defaultGameGenreDescriptors.map(({ id, label }) => (
          <Chip
            key={id}
            active={hasRomSettingsGenreTag(genreTags, id)}
            onClick={() => settings.toggleGenre(id)}
          >
            {label}
          </Chip>
        ))}
      </div>
    </SettingsSection>
  );
}
