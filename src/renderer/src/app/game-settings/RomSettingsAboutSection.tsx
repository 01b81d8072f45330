/*
 * Shows the game's description as the pending edits leave it, with a placeholder when there is
 * none.
 */
import { Button, classNames, SettingsSection } from "../../ui-kit/index.ts";
import { readWrittenDescription } from "../library/sort-and-filter-games.ts";
import styles from "./rom-settings.module.css";
import { createRomSettingsDraft } from "./rom-settings-draft.ts";
import { type RomSettingsProps, useRomSettings } from "./useRomSettings.ts";

/**
 * Counted in characters after trimming: 220 get no button, 221 do. The button follows this length,
 * not the lines the text takes up on screen.
 */
const longestShortDescription = 220;

export function RomSettingsAboutSection({ settings }: RomSettingsProps) {
  // Reads from the draft, the game plus its edits, so a changed description shows before it is
  // saved.
  const description = useRomSettings(settings, ({ edits, game }) =>
    readWrittenDescription(createRomSettingsDraft(game, edits)).trim(),
  );
  const expanded = useRomSettings(settings, (state) => state.aboutExpanded);
  return (
    <SettingsSection title="About">
      <div className={styles.content}>
        <p className={classNames(styles.about, expanded && styles.expanded)}>
          {description || "No about text has been fetched for this ROM yet."}
        </p>
        {description.length > longestShortDescription && (
          <Button aria-expanded={expanded} onClick={settings.toggleAbout}>
            {expanded ? "Show less" : "Read more"}
          </Button>
        )}
      </div>
    </SettingsSection>
  );
}
