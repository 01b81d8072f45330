/*
 * Binds a settings page to the shared app settings: values come straight from their store, while
 * reading and writing pass through the settings dialog, which reports failures.
 */
import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import { useEffect } from "react";
import { useStore } from "zustand";
import { useApplication } from "../root/ApplicationContext.ts";

/** One section of the settings: read anew when its page opens, and stored with each change. */
export function useAppSettingsSection<Section extends keyof DesktopAppSettingsSnapshot>(
  section: Section,
  subject: string,
) {
  const { appSettings, settingsDialog } = useApplication();
  const settings = useStore(appSettings.store, (state) => state.settings[section]);
  // Nothing waits for the refresh; until it ends, the page shows what the store already holds.
  useEffect(() => {
    settingsDialog.load(() => appSettings.refresh(), `${subject} could not be loaded.`);
  }, [appSettings, settingsDialog, subject]);

  // Resolves to false on failure.
  const change = (changes: Partial<DesktopAppSettingsSnapshot[Section]>) =>
    settingsDialog.save(
      () => appSettings.update(section, changes),
      () => `${subject} could not be saved.`,
    );
  return [settings, change] as const;
}
