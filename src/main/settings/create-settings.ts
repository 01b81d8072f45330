/*
 * Builds the settings services once around a single settings file and hands them out together with
 * that file.
 */
import { DesktopAppSettingsService } from "./app-settings.ts";
import { DesktopAudioVideoSettingsService } from "./audio-video-settings.ts";
import { DesktopControllerSettingsService } from "./controller-settings.ts";
import { DesktopDisplayModeService } from "./display-mode.ts";
import { DesktopInputMappingProfileService } from "./input-mapping-profile.ts";
import { DesktopSettingsFile } from "./settings-file.ts";

/** The settings file and everybody who keeps a part of it. */
export function createDesktopSettings() {
  // The services that store something must share this object, because its queue puts their updates
  // in order. With a second one, two saves could each start from the same record and one would be
  // lost.
  const desktopSettingsFile = new DesktopSettingsFile();
  return {
    desktopAppSettingsService: new DesktopAppSettingsService(desktopSettingsFile),
    desktopAudioVideoSettingsService: new DesktopAudioVideoSettingsService(desktopSettingsFile),
    desktopControllerSettingsService: new DesktopControllerSettingsService(desktopSettingsFile),
    desktopDisplayModeService: new DesktopDisplayModeService(),
    desktopInputMappingProfileService: new DesktopInputMappingProfileService(desktopSettingsFile),
    desktopSettingsFile,
  };
}
