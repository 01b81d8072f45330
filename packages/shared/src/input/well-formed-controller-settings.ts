import type { DesktopControllerSettingsSnapshot } from "./controller-settings.ts";
import { isRecord } from "./stored-values.ts";

type StoredRecord = Record<string, unknown>;

/** The settings without what nothing could be made of, so that a broken member costs only itself. */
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
    coreMappingProfiles: records(stored.coreMappingProfiles, "id", "systemId").map((profile) => ({
      ...profile,
      bindings: records(profile.bindings),
      title: typeof profile.title === "string" ? profile.title : profile.id,
    })),
    knownControllers: records(stored.knownControllers, "id", "label"),
    macros: records(stored.macros, "id").map((macro) => ({
      ...macro,
      steps: records(macro.steps),
    })),
    playerAssignments: records(stored.playerAssignments).map(dropMalformedControllerIds),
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
  return records(list).filter(
    ({ source }) =>
      isRecord(source) &&
      (source.kind !== "gamepadButtonChord" || Array.isArray(source.buttonIndexes)),
  );
}

/** A player whose one controller is unreadable keeps the other. */
function dropMalformedControllerIds(slot: StoredRecord): StoredRecord {
  const isSound = ([member, value]: [string, unknown]) =>
    !["backupControllerId", "primaryControllerId"].includes(member) ||
    typeof (value ?? "") === "string";
  return Object.fromEntries(Object.entries(slot).filter(isSound));
}
