/*
 * Answers the page's settings requests: each one reads or saves through the settings service it
 * belongs to and returns that service's result. Some saves have consequences, which start only
 * once the save has succeeded: library settings set off a new look through the watch folders, the
 * gamer tag goes to presence, and video settings go to the runner and the window that asked. Those
 * consequences work from the saved snapshot, not from what the page sent, since saving may change
 * a value.
 */
import type {
  DesktopAppSettingsSnapshot,
  DesktopAudioVideoSettingsSnapshot,
} from "@retrovane/shared/settings";
import type { IpcMainInvokeEvent } from "electron";
import type { DesktopPresenceService } from "../account/presence-service.ts";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import type { DesktopAudioVideoSettingsService } from "../settings/audio-video-settings.ts";
import type { DesktopControllerSettingsService } from "../settings/controller-settings.ts";
import type { DesktopDisplayModeService } from "../settings/display-mode.ts";
import type { DesktopInputMappingProfileService } from "../settings/input-mapping-profile.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";
import { findIpcSenderWindow } from "./request-sender.ts";

interface SettingsServices {
  desktopAppSettingsService: DesktopAppSettingsService;
  desktopAudioVideoSettingsService: DesktopAudioVideoSettingsService;
  desktopControllerSettingsService: DesktopControllerSettingsService;
  desktopDisplayModeService: DesktopDisplayModeService;
  desktopInputMappingProfileService: DesktopInputMappingProfileService;
  desktopLibrarySnapshotService: DesktopLibrarySnapshotService;
  /**
   * Narrowed to the one method used here, so nothing else of the presence service is needed to
   * build these handlers.
   */
  desktopPresenceService: Pick<DesktopPresenceService, "syncWithGamerTag">;
  runnerProcessManager: RunnerProcessManager;
}

export function createSettingsHandlers(
  services: SettingsServices,
): PageRequestHandlers<"settings"> {
  const {
    desktopAppSettingsService: appSettings,
    desktopAudioVideoSettingsService: audioVideoSettings,
    desktopControllerSettingsService: controllerSettings,
    desktopInputMappingProfileService: inputMappingProfile,
  } = services;
  // Returns the snapshot it was given, so it can be wrapped round a save without changing the
  // answer.
  const showPresence = (saved: DesktopAppSettingsSnapshot) => {
    services.desktopPresenceService.syncWithGamerTag(saved.netplay.gamerTag);
    return saved;
  };

  return {
    getAppSettings: () => appSettings.getSettingsInTurn(),
    // This save covers all sections, so both consequences follow: first the library is looked
    // through, then presence gets the tag. If the save fails, neither happens.
    saveAppSettings: async (settings) =>
      showPresence(await saveAndUpdateLibrary(services, () => appSettings.saveSettings(settings))),
    saveClipSettings: (clips) => appSettings.saveClipSettings(clips),
    saveGameplaySettings: (gameplay) => appSettings.saveGameplaySettings(gameplay),
    saveLibrarySettings: (library) =>
      saveAndUpdateLibrary(services, () => appSettings.saveLibrarySettings(library)),
    saveNetplaySettings: async (netplay) =>
      showPresence(await appSettings.saveNetplaySettings(netplay)),
    saveServiceSettings: (section) => appSettings.saveServiceSettings(section),
    getAudioVideoSettings: () => audioVideoSettings.getSettingsInTurn(),
    saveAudioSettings: (audio) => audioVideoSettings.saveAudioSettings(audio),
    // Takes the event as well, because the display mode is applied to the window that sent the
    // request.
    saveAudioVideoSettings: (settings, event) =>
      saveAndApplyVideo(services, event, () => audioVideoSettings.saveSettings(settings)),
    saveVideoSettings: (video, event) =>
      saveAndApplyVideo(services, event, () => audioVideoSettings.saveVideoSettings(video)),
    saveVoiceSettings: (voice) => audioVideoSettings.saveVoiceSettings(voice),
    getControllerSettings: () => controllerSettings.getSettingsInTurn(),
    saveControllerSettings: (settings) => controllerSettings.saveSettings(settings),
    getInputMappingProfile: () => inputMappingProfile.getProfile(),
    saveInputMappingProfile: (profile) => inputMappingProfile.saveProfile(profile),
  };
}

/** Which games the library shows hangs on its settings. */
async function saveAndUpdateLibrary(
  { desktopLibrarySnapshotService }: SettingsServices,
  save: () => Promise<DesktopAppSettingsSnapshot>,
): Promise<DesktopAppSettingsSnapshot> {
  // Must finish first, so that the look through the folders finds the new settings. A failed save
  // throws here and leaves the library as it was.
  const saved = await save();
  desktopLibrarySnapshotService.lookThroughWatchFoldersLater();
  return saved;
}

/** The running game and the window that asked follow the saved settings at once. */
async function saveAndApplyVideo(
  services: SettingsServices,
  event: IpcMainInvokeEvent,
  save: () => Promise<DesktopAudioVideoSettingsSnapshot>,
): Promise<DesktopAudioVideoSettingsSnapshot> {
  // The read is asked for before the save, and the service takes them in turn, so `previous` holds
  // the settings from just before this save. Swapping the two would make both snapshots equal, and
  // the window would never change mode. With two saves at once, fullscreen and then back, the
  // second sees fullscreen as its previous mode and undoes it.
  const [previous, saved] = await Promise.all([
    services.desktopAudioVideoSettingsService.getSettingsInTurn(),
    save(),
  ]);
  const window = findIpcSenderWindow(event);
  applyToRunner(services.runnerProcessManager, saved.video);
  // A request needn't come from a window, and then only this step is left out. An unchanged mode
  // isn't applied again, so saving another video setting doesn't disturb the window.
  if (window && saved.video.displayMode !== previous.video.displayMode) {
    services.desktopDisplayModeService.applyDisplayMode(window, saved.video.displayMode);
  }
  return saved;
}

/**
 * Sends both values without waiting, so the page's answer doesn't hang on the runner. Each call
 * has its own `catch`: a rejection is only logged, the other value is still sent, and the settings
 * stay saved.
 */
function applyToRunner(
  runner: RunnerProcessManager,
  { hardwareRenderFrameRateLimit, performanceMode }: DesktopAudioVideoSettingsSnapshot["video"],
): void {
  runner
    .setHardwareRenderFrameRateLimit({ hardwareRenderFrameRateLimit, sessionId: null })
    .catch((error) => console.warn("Failed to apply hardware render frame-rate limit.", error));
  runner
    .setVideoPerformanceMode({ performanceMode, sessionId: null })
    .catch((error) => console.warn("Failed to apply video performance mode.", error));
}
