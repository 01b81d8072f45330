/*
 * Lists the saved states from which a multiplayer room can start, as three groups of tiles: solo
 * slots, multiplayer slots and library entries. Each source is turned into the same kind of
 * option, which carries the starting point itself along with its texts. The id is derived from
 * that starting point, so a chosen point can be matched to its option without comparing objects.
 */
import type { SaveStateLibraryEntry, SaveStateSlot } from "@retrovane/shared/emulation";
import type { DesktopNetplayStartingPoint } from "@retrovane/shared/netplay";
import { formatDateTime } from "../format-date.ts";
import { describeSaveStateSlot } from "../session/save-states.ts";

export const defaultDesktopNetplayStartingPoint: DesktopNetplayStartingPoint = { kind: "fresh" };
export const freshStartLabel = "Start fresh";

/** The saved states of one game, from which a room can start. */
export interface SavedStartingPoints {
  libraryEntries: readonly SaveStateLibraryEntry[];
  netplaySlots: readonly SaveStateSlot[];
  singlePlayerSlots: readonly SaveStateSlot[];
}

export interface NetplayStartingPointOption {
  badge: string;
  /** What stands in the corner of its tile. */
  chip: string;
  description: string;
  /** There is no state in this slot. */
  empty: boolean;
  id: string;
  label: string;
  previewImageUrl: string | null;
  /**
   * What the tile stands for; the id is made from this very value.
   */
  startingPoint: DesktopNetplayStartingPoint;
}

export interface NetplayStartingPointGroup {
  emptyMessage: string;
  id: "singlePlayer" | "netplay" | "library";
  label: string;
  options: readonly NetplayStartingPointOption[];
}

/**
 * Equal points give equal ids. The mode is part of a slot's id because solo and multiplayer slots
 * can share a slot id: "autosave" gives "slot:singlePlayer:autosave" and "slot:netplay:autosave".
 */
export function createNetplayStartingPointId(point: DesktopNetplayStartingPoint): string {
  if (point.kind === "fresh") return "fresh";
  if (point.kind === "libraryEntry") return `library:${point.gameId}:${point.entryId}`;
  // A multiplayer slot carries no mode of its own, so its kind supplies one.
  const mode = point.kind === "netplaySlot" ? "netplay" : point.saveDataMode;
  return `slot:${mode}:${point.slotId}`;
}

/**
 * Gives all three groups in a fixed order, even when one has no options; each brings its own
 * message for that case. Only the library is filtered by core, the slots are taken as they come.
 */
export function createNetplayStartingPointGroups(
  coreId: string,
  { libraryEntries, netplaySlots, singlePlayerSlots }: SavedStartingPoints,
): NetplayStartingPointGroup[] {
  return [
    {
      emptyMessage: "No solo save slots have been created for this game.",
      id: "singlePlayer",
      label: "Single Player",
      options: singlePlayerSlots.map((slot) =>
        createSlotOption(slot, "Solo", {
          kind: "saveStateSlot",
          saveDataMode: "singlePlayer",
          slotId: slot.slotId,
        }),
      ),
    },
    {
      emptyMessage: "No multiplayer save slots have been created for this game.",
      id: "netplay",
      label: "Multiplayer",
      options: netplaySlots.map((slot) =>
        createSlotOption(slot, "Multiplayer", { kind: "netplaySlot", slotId: slot.slotId }),
      ),
    },
    {
      emptyMessage: "No managed save states have been archived for this game.",
      id: "library",
      label: "Managed Library",
      options: createLibraryEntryOptions(coreId, libraryEntries),
    },
  ];
}

export function countAvailableOptions({ options }: NetplayStartingPointGroup): number {
  // The length of the options would be too high, since empty slots are among them.
  return options.filter(({ empty }) => !empty).length;
}

function createSlotOption(
  { exists, previewImageUrl, slotId, updatedAt }: SaveStateSlot,
  badge: "Multiplayer" | "Solo",
  startingPoint: DesktopNetplayStartingPoint,
): NetplayStartingPointOption {
  const name = describeSaveStateSlot(slotId);
  // Both modes have an autosave, and only the multiplayer one gets a label of its own.
  const isOfRooms = badge === "Multiplayer" && slotId === "autosave";
  // The chip is "A" for the autosave, otherwise the first number in the slot's name, so a name
  // with "12" in it gives "12". A name without digits gives "S". An existing slot without a date
  // is still described as empty, though its flag says otherwise.
  return {
    badge,
    chip: slotId === "autosave" ? "A" : (/\d+/.exec(name)?.[0] ?? "S"),
    description: exists && updatedAt ? formatDateTime(updatedAt) : "Empty slot",
    empty: !exists,
    id: createNetplayStartingPointId(startingPoint),
    label: isOfRooms ? "Multiplayer Autosave" : name,
    previewImageUrl,
    startingPoint,
  };
}

/** A state of another core couldn't be loaded. */
function createLibraryEntryOptions(
  coreId: string,
  entries: readonly SaveStateLibraryEntry[],
): NetplayStartingPointOption[] {
  // Entries that name no core are kept, as nothing speaks against them. The newest come first, by
  // parsed time rather than by text, and the sorting works on a copy, so the caller's list keeps
  // its order.
  return entries
    .filter((entry) => entry.coreId === null || entry.coreId === coreId)
    .toSorted((one, other) => Date.parse(other.updatedAt) - Date.parse(one.updatedAt))
    .map(({ gameId, id: entryId, previewImageUrl, tags, title, updatedAt }) => {
      // The entry's own id is renamed, because the option's id is a different one that also
      // contains the game: "library:", the game's id, then the entry's.
      const startingPoint = { entryId, gameId, kind: "libraryEntry" } as const;
      const date = formatDateTime(updatedAt);
      return {
        badge: tags.includes("netplay") ? "Multiplayer" : "Managed",
        chip: "LIB",
        description: tags.length > 0 ? `${date} / ${tags.join(", ")}` : date,
        empty: false,
        id: createNetplayStartingPointId(startingPoint),
        label: title,
        previewImageUrl,
        startingPoint,
      };
    });
}
