/*
 * Builds the objects behind the settings dialog and ties them to a single SettingsDialog, so that
 * their failures end up in one place. Some get the whole dialog, while the feedback and the watch
 * folders need just its save function. The gamer tag reaches the application's settings through
 * two small callbacks and so doesn't depend on how they are stored.
 */
import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import { BiosFiles } from "./bios-files.ts";
import { Feedback } from "./feedback.ts";
import { GamerTag } from "./gamer-tag.ts";
import type { SavedSettings } from "./saved-settings.ts";
import { SettingsDialog } from "./settings-dialog.ts";
import { WatchFolders } from "./watch-folders.ts";

interface SettingsScreensDependencies {
  appSettings: SavedSettings<{
    [Section in keyof DesktopAppSettingsSnapshot]: DesktopAppSettingsSnapshot[Section];
  }>;
  refreshDesktopHomeModel(): Promise<void>;
  services: DesktopServices;
  showToast: ShowToast;
}

/** What the settings dialog shows beside the settings themselves. */
export function createSettingsScreens({
  appSettings,
  refreshDesktopHomeModel,
  services,
  showToast,
}: SettingsScreensDependencies) {
  // Spreading copies own properties only, so the functions of services must not sit on a class
  // prototype.
  const settingsDialog = new SettingsDialog({ ...services, showToast });
  // Handed on without its object, so it must not need the dialog as its caller.
  const { save } = settingsDialog;
  return {
    biosFiles: new BiosFiles({ ...services, dialog: settingsDialog }),
    feedback: new Feedback({ ...services, save }),
    gamerTag: new GamerTag({
      ...services,
      dialog: settingsDialog,
      loadLocalTag: async () => {
        // Without the refresh, the tag could come from settings that were read earlier.
        await appSettings.refresh();
        return appSettings.current.netplay.gamerTag;
      },
      saveLocalTag: (gamerTag) => appSettings.update("netplay", { gamerTag }),
    }),
    settingsDialog,
    watchFolders: new WatchFolders({ ...services, refreshDesktopHomeModel, save }),
  };
}
