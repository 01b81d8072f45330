import type { DesktopControllerSettingsSnapshot } from "./controller-settings.ts";
import { isRecord } from "./stored-values.ts";

type StoredRecord = Record<string, unknown>;

/** The settings without list elements that nothing could be made of, so that one costs no others. */
export function dropMalformedElements(
  snapshot: DesktopControllerSettingsSnapshot,
): DesktopControllerSettingsSnapshot {
  const stored = snapshot as unknown as StoredRecord;
  return {
    ...stored,
    advanced: isRecord(stored.advanced) ? stored.advanced : {},
    controllerProfiles: records(stored.controllerProfiles, "id").map((profile) => ({
      ...profile,
      bindings: bindings(profile.bindings),
    })),
    controllerSystemMappingAssignments: records(
      stored.controllerSystemMappingAssignments,
      "controllerId",
      "mappingProfileId",
      "systemId",
    ),
    coreMappingProfiles: records(stored.coreMappingProfiles, "id", "systemId", "title").map(
      (profile) => ({ ...profile, bindings: records(profile.bindings) }),
    ),
    knownControllers: records(stored.knownControllers, "id", "label"),
    macros: records(stored.macros, "id").map((macro) => ({
      ...macro,
      steps: records(macro.steps),
    })),
    playerAssignments: records(stored.playerAssignments).filter(
      ({ backupControllerId, primaryControllerId }) =>
        [backupControllerId ?? "", primaryControllerId ?? ""].every((id) => typeof id === "string"),
    ),
    profiles: records(stored.profiles, "id")
      .filter(({ inputMappingProfile }) => isRecord(inputMappingProfile))
      .map((profile) => {
        const mapping = profile.inputMappingProfile as StoredRecord;
        const gameplayBindings = bindings(mapping.gameplayBindings);
        return { ...profile, inputMappingProfile: { ...mapping, gameplayBindings } };
      }),
    shortcuts: records(stored.shortcuts, "id"),
    systemDefaults: records(stored.systemDefaults, "profileId", "systemId"),
    systemMappingDefaults: records(stored.systemMappingDefaults, "mappingProfileId", "systemId"),
  } as unknown as DesktopControllerSettingsSnapshot;
}

/** The list's records whose named members are texts. */
function records(list: unknown, ...textMembers: string[]): StoredRecord[] {
  return Array.isArray(list)
    ? list.filter(
        (item) => isRecord(item) && textMembers.every((member) => typeof item[member] === "string"),
      )
    : [];
}

function bindings(list: unknown): StoredRecord[] {
  return records(list).filter(({ source }) => isRecord(source));
}
