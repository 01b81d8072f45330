import type { DesktopInputMappingProfile } from "@retrovane/shared/input";
import type { DesktopSettingsFile } from "./settings-file.ts";

export class DesktopInputMappingProfileService {
  constructor(private readonly settingsFile: DesktopSettingsFile) {}

  async getProfile(): Promise<DesktopInputMappingProfile | null> {
    return (await this.settingsFile.read()).inputMappingProfile;
  }

  async saveProfile(profile: DesktopInputMappingProfile): Promise<DesktopInputMappingProfile> {
    await this.settingsFile.update((record) => ({ ...record, inputMappingProfile: profile }));
    return profile;
  }
}
