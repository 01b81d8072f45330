/*
 * Computes the settings that an import leaves behind, without touching a file. App and audio/video
 * settings come from the backup in either mode, with device choices reset. The modes differ for
 * the paths, the mapping profile and the controller settings: replacing takes the backup's, even
 * where it has none, while merging keeps the current ones and adds to them. Controller lists all
 * end in `mergeByKey`, which decides who wins a clash.
 */
import type { BackupSettingsMode } from "@retrovane/shared/backup";
import {
  type ControllerSystemMappingAssignment,
  type DesktopControllerSettingsSnapshot,
  type DesktopInputMappingProfile,
  migrateDesktopControllerSettingsSnapshot,
  type StoredControllerSettings,
} from "@retrovane/shared/input";
import {
  type DesktopAppSettingsSnapshot,
  type DesktopAudioVideoSettingsSnapshot,
  type DesktopSettingsRecord,
  defaultDesktopAudioVideoSettingsSnapshot as defaults,
} from "@retrovane/shared/settings";

/**
 * `controllerSettings` may still have an older stored form, and null in it or in
 * `inputMappingProfile` means that the backup brings none. What null leads to depends on the mode.
 */
export interface BackupSettingsPayload {
  appSettings: DesktopAppSettingsSnapshot;
  audioVideoSettings: DesktopAudioVideoSettingsSnapshot;
  controllerSettings: StoredControllerSettings | null;
  inputMappingProfile: DesktopInputMappingProfile | null;
  pathMetadata: { importedSourcePaths: string[]; watchFolderPaths: string[] };
}

/** The current settings with what the backup brings. */
export function mergeDesktopBackupSettingsRecord(
  current: DesktopSettingsRecord,
  payload: BackupSettingsPayload,
  mode: BackupSettingsMode,
  restorePathMetadata: boolean,
): DesktopSettingsRecord {
  // Any other mode counts as merging. Paths need both this and the caller's consent; otherwise
  // spreading `false` adds nothing and the current paths stay.
  const isReplaced = mode === "replace";
  return {
    ...current,
    ...(isReplaced && restorePathMetadata && payload.pathMetadata),
    appSettings: payload.appSettings,
    audioVideoSettings: sanitizeImportedAudioVideoSettings(payload.audioVideoSettings),
    controllerSettings: mergeImportedControllerSettings(
      current.controllerSettings,
      payload.controllerSettings,
      mode,
    ),
    inputMappingProfile: isReplaced
      ? payload.inputMappingProfile
      : (payload.inputMappingProfile ?? current.inputMappingProfile),
  };
}

/** On a clash the current entry stays, and so does who holds which pad. */
export function mergeImportedControllerSettings(
  current: DesktopControllerSettingsSnapshot | null,
  stored: StoredControllerSettings | null,
  mode: BackupSettingsMode,
): DesktopControllerSettingsSnapshot | null {
  // Nothing to bring in clears the settings when replacing and leaves them alone when merging.
  if (!stored) return mode === "replace" ? null : current;
  const imported = migrateDesktopControllerSettingsSnapshot(stored);
  if (mode === "replace" || !current) return imported;
  // Both sides are migrated first, so that entries are compared in the same form.
  const own = migrateDesktopControllerSettingsSnapshot(current);
  // The backup's settings are the base, so a member not listed below comes from there even when
  // merging. The combined result is migrated once more.
  return migrateDesktopControllerSettingsSnapshot({
    ...imported,
    controllerProfiles: mergeById(own.controllerProfiles, imported.controllerProfiles),
    controllerSystemMappingAssignments: mergeByKey(
      own.controllerSystemMappingAssignments,
      imported.controllerSystemMappingAssignments,
      createAssignmentKey,
    ),
    coreMappingProfiles: mergeById(own.coreMappingProfiles, imported.coreMappingProfiles),
    knownControllers: mergeById(own.knownControllers, imported.knownControllers),
    macros: mergeById(own.macros, imported.macros),
    playerAssignments: own.playerAssignments,
    profiles: mergeById(own.profiles, imported.profiles),
    shortcuts: mergeById(own.shortcuts, imported.shortcuts),
    systemDefaults: mergeBySystem(own.systemDefaults, imported.systemDefaults),
    systemMappingDefaults: mergeBySystem(own.systemMappingDefaults, imported.systemMappingDefaults),
  });
}

/** Another computer has other devices. */
export function sanitizeImportedAudioVideoSettings(
  settings: DesktopAudioVideoSettingsSnapshot,
): DesktopAudioVideoSettingsSnapshot {
  // A device id other than the default is reset together with its label, so that the label can't
  // name a device that is no longer chosen. Where the id is the default already, the label stays
  // as it came. The other audio and voice settings are kept.
  const { audio, voice } = settings;
  const { outputDeviceId } = defaults.audio;
  return {
    ...settings,
    audio: {
      ...audio,
      ...(audio.outputDeviceId !== outputDeviceId && { outputDeviceId, outputDeviceLabel: null }),
    },
    voice: {
      ...voice,
      ...(voice.inputDeviceId !== defaults.voice.inputDeviceId && {
        inputDeviceId: defaults.voice.inputDeviceId,
        inputDeviceLabel: null,
      }),
      ...(voice.outputDeviceId !== defaults.voice.outputDeviceId && {
        outputDeviceId: defaults.voice.outputDeviceId,
        outputDeviceLabel: null,
      }),
    },
  };
}

/**
 * As JSON the pairs ("a:b", "c") and ("a", "b:c") stay distinct; joined by a colon they would be
 * the same key.
 */
function createAssignmentKey({ controllerId, systemId }: ControllerSystemMappingAssignment) {
  return JSON.stringify([controllerId, systemId]);
}

function mergeById<Entry extends { id: string }>(own?: Entry[], imported?: Entry[]): Entry[] {
  return mergeByKey(own, imported, ({ id }) => id);
}

function mergeBySystem<Entry extends { systemId: string }>(
  own?: Entry[],
  imported?: Entry[],
): Entry[] {
  return mergeByKey(own, imported, ({ systemId }) => systemId);
}

function mergeByKey<Entry>(
  own: Entry[] = [],
  imported: Entry[] = [],
  getKey: (entry: Entry) => string,
): Entry[] {
  // Own [a, b] and imported [b, c] give [a, b, c], with the own b. Only own keys are known, so two
  // imported entries that share a new key are both added. An absent list counts as empty.
  const known = new Set(own.map(getKey));
  return [...own, ...imported.filter((entry) => !known.has(getKey(entry)))];
}
