import {
  type DesktopControllerSettingsSnapshot,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import type { DesktopServices } from "../services/desktop-services.ts";

export type ControllerSettingsChange = (
  settings: DesktopControllerSettingsSnapshot,
) => DesktopControllerSettingsSnapshot;

/** Stores a change and gives the settings as they are then. */
export type ChangeControllerSettings = (
  change: ControllerSettingsChange,
) => Promise<DesktopControllerSettingsSnapshot>;

interface Dependencies
  extends Pick<DesktopServices, "loadControllerSettings" | "saveControllerSettings"> {
  /** Makes the running game and the menus follow. */
  refresh(): Promise<unknown>;
}

/** The record is stored whole: each change starts from what the one before has left. */
export function createControllerSettingsChanger({
  loadControllerSettings,
  refresh,
  saveControllerSettings,
}: Dependencies): ChangeControllerSettings {
  let lastChange: Promise<unknown> = Promise.resolve();
  return (change) => {
    const changing = lastChange.then(async () => {
      const settings = change(
        (await loadControllerSettings()) ?? migrateDesktopControllerSettingsSnapshot({}),
      );
      const stored = await saveControllerSettings(settings);
      await refresh();
      return stored ?? settings;
    });
    lastChange = changing.catch(() => {});
    return changing;
  };
}
