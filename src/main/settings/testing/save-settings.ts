import { defaultDesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import { DesktopAppSettingsService } from "../app-settings.ts";
import { DesktopSettingsFile } from "../settings-file.ts";

// Saves one number after another, as fast as it can, and tells of each that is saved.

const appSettings = new DesktopAppSettingsService(new DesktopSettingsFile());
const { gameplay } = defaultDesktopAppSettingsSnapshot;

for (let seconds = Number(process.argv[2]); ; seconds += 1) {
  await appSettings.saveGameplaySettings({ ...gameplay, autosaveIntervalSeconds: seconds });
  process.send?.(seconds);
}
