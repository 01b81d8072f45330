import type {
  DesktopControllerSettingsSnapshot,
  DesktopInputMappingProfile,
} from "../input/index.ts";
import {
  type DesktopAppSettingsSnapshot,
  defaultDesktopAppSettingsSnapshot,
} from "./app-settings.ts";
import {
  type DesktopAudioVideoSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot,
} from "./audio-video-settings.ts";

/** All that the settings file holds. */
export interface DesktopSettingsRecord {
  appSettings: DesktopAppSettingsSnapshot;
  audioVideoSettings: DesktopAudioVideoSettingsSnapshot;
  /** Null until the user saves some. */
  controllerSettings: DesktopControllerSettingsSnapshot | null;
  importedSourcePaths: string[];
  /** Composed from the controller settings, for no particular console. */
  inputMappingProfile: DesktopInputMappingProfile | null;
  watchFolderPaths: string[];
}

export function createDefaultDesktopSettingsRecord(): DesktopSettingsRecord {
  return {
    appSettings: defaultDesktopAppSettingsSnapshot,
    audioVideoSettings: defaultDesktopAudioVideoSettingsSnapshot,
    controllerSettings: null,
    importedSourcePaths: [],
    inputMappingProfile: null,
    watchFolderPaths: [],
  };
}
