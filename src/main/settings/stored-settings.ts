import type { DesktopSettingsRecord } from "@retrovane/shared/settings";
import { isRecord } from "./members.ts";
import type { DesktopSettingsFile } from "./settings-file.ts";

type Member = "appSettings" | "audioVideoSettings";

/** One snapshot of the settings file. What comes in is repaired as the file is when it is read. */
export class StoredSettings<Name extends Member> {
  constructor(
    private readonly settingsFile: DesktopSettingsFile,
    private readonly member: Name,
    private readonly normalize: (stored: unknown) => DesktopSettingsRecord[Name],
  ) {}

  async getSettings(): Promise<DesktopSettingsRecord[Name]> {
    return (await this.settingsFile.read())[this.member];
  }

  /** As the saves asked for until now leave them. Fails when they can't be read for now. */
  async getSettingsInTurn(): Promise<DesktopSettingsRecord[Name]> {
    return (await this.settingsFile.readInTurn())[this.member];
  }

  async saveSettings(settings: DesktopSettingsRecord[Name]): Promise<DesktopSettingsRecord[Name]> {
    const missing = Object.keys(this.normalize(undefined)).map((name) => [name, undefined]);
    return this.saveSection({ ...Object.fromEntries(missing), ...settings });
  }

  /** Built from what is stored at its turn, so that sections saved together all last. */
  protected async saveSection(
    sections: Partial<DesktopSettingsRecord[Name]>,
  ): Promise<DesktopSettingsRecord[Name]> {
    for (const [name, section] of Object.entries(sections)) {
      if (!isRecord(section)) throw new Error(`The ${name} settings are incomplete.`);
    }
    const saved = await this.settingsFile.update((record) => ({
      ...record,
      [this.member]: this.normalize({ ...record[this.member], ...sections }),
    }));
    return saved[this.member];
  }
}
