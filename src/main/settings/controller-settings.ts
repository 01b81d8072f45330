import {
  composeRuntimeInputMappingProfile,
  type DesktopControllerSettingsSnapshot,
  migrateDesktopControllerSettingsSnapshot,
  type StoredControllerSettings,
} from "@retrovane/shared/input";
import { type DesktopSettingsFile, isDesktopControllerSettingsSnapshot } from "./settings-file.ts";

export class DesktopControllerSettingsService {
  constructor(private readonly settingsFile: DesktopSettingsFile) {}

  async getSettings(): Promise<DesktopControllerSettingsSnapshot | null> {
    return (await this.settingsFile.read()).controllerSettings;
  }

  /** As the saves asked for until now leave them. Fails when they can't be read for now. */
  async getSettingsInTurn(): Promise<DesktopControllerSettingsSnapshot | null> {
    return (await this.settingsFile.readInTurn()).controllerSettings;
  }

  /** The input mapping of no particular console follows the settings; null leaves it as it is. */
  async saveSettings(
    settings: StoredControllerSettings | null,
  ): Promise<DesktopControllerSettingsSnapshot | null> {
    // The migration would fill the gaps with defaults, over the mappings that are stored.
    if (settings !== null && !isDesktopControllerSettingsSnapshot(settings)) {
      throw new Error("The controller settings are incomplete.");
    }
    const controllerSettings = settings && migrateDesktopControllerSettingsSnapshot(settings);
    await this.settingsFile.update((record) => ({
      ...record,
      controllerSettings,
      inputMappingProfile: controllerSettings
        ? composeRuntimeInputMappingProfile(controllerSettings, null)
        : record.inputMappingProfile,
    }));
    return controllerSettings;
  }
}
