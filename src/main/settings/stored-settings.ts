import type { DesktopSettingsRecord } from "@retrovane/shared/settings";
import type { DesktopSettingsFile } from "./settings-file.ts";

/** One snapshot of the settings file, cleaned whenever it is handed out or stored. */
export class StoredSettings<Member extends "appSettings" | "audioVideoSettings"> {
  constructor(
    private readonly settingsFile: DesktopSettingsFile,
    private readonly member: Member,
    private readonly normalize: (
      settings: DesktopSettingsRecord[Member],
    ) => DesktopSettingsRecord[Member],
  ) {}

  async getSettings(): Promise<DesktopSettingsRecord[Member]> {
    return this.normalize((await this.settingsFile.read())[this.member]);
  }

  /** As the saves asked for until now leave them. */
  async getSettingsInTurn(): Promise<DesktopSettingsRecord[Member]> {
    return this.normalize((await this.settingsFile.update((record) => record))[this.member]);
  }

  async saveSettings(
    settings: DesktopSettingsRecord[Member],
  ): Promise<DesktopSettingsRecord[Member]> {
    const normalized = this.normalize(settings);
    await this.settingsFile.update((record) => ({ ...record, [this.member]: normalized }));
    return normalized;
  }

  /** Built from what is stored at its turn, so that sections saved together all last. */
  protected async saveSection(
    section: Partial<DesktopSettingsRecord[Member]>,
  ): Promise<DesktopSettingsRecord[Member]> {
    const saved = await this.settingsFile.update((record) => ({
      ...record,
      [this.member]: this.normalize({ ...record[this.member], ...section }),
    }));
    return saved[this.member];
  }
}
