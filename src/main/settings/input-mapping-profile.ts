/*
 * Reads and replaces the stored input mapping profile, checking a new one before it reaches the
 * settings file.
 */
import type { DesktopInputMappingProfile } from "@retrovane/shared/input";
import { requireMembers } from "./members.ts";
import { type DesktopSettingsFile, inputMappingProfileTests } from "./settings-file.ts";

export class DesktopInputMappingProfileService {
  constructor(private readonly settingsFile: DesktopSettingsFile) {}

  async getProfile(): Promise<DesktopInputMappingProfile | null> {
    // Waits its turn behind saves already asked for, so a profile just being saved is seen.
    return (await this.settingsFile.readInTurn()).inputMappingProfile;
  }

  async saveProfile(profile: DesktopInputMappingProfile): Promise<DesktopInputMappingProfile> {
    // Throws before the update is queued, which leaves the stored profile untouched.
    requireMembers("The input profile", profile, inputMappingProfileTests);
    await this.settingsFile.update((record) => ({ ...record, inputMappingProfile: profile }));
    return profile;
  }
}
