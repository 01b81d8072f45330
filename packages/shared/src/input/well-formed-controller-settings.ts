/*
 * Brings stored settings into a shape that other code can walk: what should be a list becomes one,
 * unreadable elements are dropped and some missing members get a default. Each list goes through
 * records, which checks for objects with the required texts, or through bindings, which also
 * checks the input source. Members not named here pass through as they are, and the final cast
 * keeps the compiler from checking the result, so a new list needs its own line.
 */
import type {
  DesktopControllerSettingsSnapshot,
  StoredControllerSettings,
} from "./controller-settings.ts";
import { isRecord } from "./stored-values.ts";

type StoredRecord = Record<string, unknown>;

/** The settings without what nothing could be made of, so that a broken member costs only itself. */
export function dropMalformedElements(
  snapshot: StoredControllerSettings,
): DesktopControllerSettingsSnapshot {
  // As unknown values the members have to be tested before use, which the declared type would not
  // demand.
  const stored = snapshot as StoredRecord;
  return {
    ...stored,
    advanced: isRecord(stored.advanced) ? stored.advanced : {},
    controllerProfiles: records(stored.controllerProfiles, "id").map((profile) => ({
      ...profile,
      bindings: bindings(profile.bindings),
      title: titleOf(profile),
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
      title: titleOf(profile),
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
        // The filter before has established that this is a record, but its result does not narrow
        // the type for map.
        const mapping = profile.inputMappingProfile as StoredRecord;
        return {
          ...profile,
          inputMappingProfile: {
            ...mapping,
            gameplayBindings: bindings(mapping.gameplayBindings),
            menuBindings: bindings(mapping.menuBindings),
          },
          systemIds: Array.isArray(profile.systemIds) ? profile.systemIds : [],
          title: titleOf(profile),
        };
      }),
    schemaVersion: typeof stored.schemaVersion === "number" ? stored.schemaVersion : 0,
    shortcuts: records(stored.shortcuts, "id").map((shortcut) => ({
      ...shortcut,
      actionId: typeof shortcut.actionId === "string" ? shortcut.actionId : "custom",
      title: titleOf(shortcut),
    })),
    systemDefaults: records(stored.systemDefaults, "profileId", "systemId"),
    systemMappingDefaults: records(stored.systemMappingDefaults, "mappingProfileId", "systemId"),
  } as unknown as DesktopControllerSettingsSnapshot;
}

/**
 * Falls back on the id, which the callers have already required to be text through records.
 */
function titleOf({ id, title }: StoredRecord): unknown {
  return typeof title === "string" ? title : id;
}

/** The list's records whose named members are texts. */
function records(list: unknown, ...textMembers: string[]): StoredRecord[] {
  // Anything but an array counts as an empty list. With "id" required, a list of { id: "a" }, {
  // id: 3 } and null keeps just the first; with no member named, being a record is enough.
  return Array.isArray(list)
    ? list.filter(
        (item) => isRecord(item) && textMembers.every((member) => typeof item[member] === "string"),
      )
    : [];
}

function bindings(list: unknown): StoredRecord[] {
  // A chord must also have a list of button indexes; for other kinds of source a record is enough.
  return records(list).filter(
    ({ source }) =>
      isRecord(source) &&
      (source.kind !== "gamepadButtonChord" || Array.isArray(source.buttonIndexes)),
  );
}

/** A player whose one controller is unreadable keeps the other. */
function dropMalformedControllerIds(slot: StoredRecord): StoredRecord {
  // Only the two controller ids are tested. Null and undefined pass as unset, while a number is
  // removed: with 7 as primary and "keyboard" as backup, the slot keeps the keyboard and loses the
  // primary.
  const isSound = ([member, value]: [string, unknown]) =>
    !["backupControllerId", "primaryControllerId"].includes(member) ||
    typeof (value ?? "") === "string";
  return Object.fromEntries(Object.entries(slot).filter(isSound));
}
