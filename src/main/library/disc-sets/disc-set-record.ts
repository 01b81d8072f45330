import { type PlatformId, supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { isRecord } from "../../settings/members.ts";

/** Several games, one per disc, that the library shows as their parent alone. */
export interface LibraryGameDiscSetEntry {
  /** Under which the set was found; null when the user made it. */
  autoGroupKey: string | null;
  /** The disc that the playlist starts with. */
  bootDiscLibraryGameId: string;
  discLibraryGameIds: string[];
  /** Always the parent's id. */
  id: string;
  parentLibraryGameId: string;
  systemId: PlatformId;
  title: string;
}

export interface DesktopLibraryGameDiscSetRecord {
  /** They never join a set by themselves again. Absent in records of earlier versions. */
  detachedLibraryGameIds?: string[];
  discSetsById: Record<string, LibraryGameDiscSetEntry>;
  /** What they have saved is worth keeping, for however short a time they were played since. */
  keptSavesLibraryGameIds?: string[];
  /** Groups that the user dissolved: they never form by themselves again. */
  suppressedAutoGroupKeys: string[];
}

export function normalizeDiscSetRecord(stored: unknown): DesktopLibraryGameDiscSetRecord {
  if (!isRecord(stored) || !isRecord(stored.discSetsById)) {
    return { detachedLibraryGameIds: [], discSetsById: {}, suppressedAutoGroupKeys: [] };
  }
  return {
    ...(stored.detachedLibraryGameIds !== undefined && {
      detachedLibraryGameIds: distinctTexts(stored.detachedLibraryGameIds),
    }),
    discSetsById: Object.fromEntries(
      Object.entries(stored.discSetsById).flatMap(([id, entry]) => {
        const discSet = normalizeDiscSetEntry(entry, id);
        return discSet ? [[id, discSet]] : [];
      }),
    ),
    ...(stored.keptSavesLibraryGameIds !== undefined && {
      keptSavesLibraryGameIds: distinctTexts(stored.keptSavesLibraryGameIds),
    }),
    suppressedAutoGroupKeys: distinctTexts(stored.suppressedAutoGroupKeys),
  };
}

export function normalizeDiscSetEntry(stored: unknown, id: string): LibraryGameDiscSetEntry | null {
  if (!isRecord(stored)) return null;
  const bootDiscLibraryGameId = trimmedText(stored.bootDiscLibraryGameId);
  const discLibraryGameIds = distinctTexts(stored.discLibraryGameIds);
  const parentLibraryGameId = trimmedText(stored.parentLibraryGameId);
  const systemId = trimmedText(stored.systemId) as PlatformId;
  const title = trimmedText(stored.title);
  const isSound =
    bootDiscLibraryGameId &&
    discLibraryGameIds.length > 0 &&
    parentLibraryGameId &&
    supportsLibraryDiscSets(systemId) &&
    title;
  if (!isSound) return null;
  return {
    autoGroupKey: trimmedText(stored.autoGroupKey) || null,
    bootDiscLibraryGameId,
    discLibraryGameIds,
    id,
    parentLibraryGameId,
    systemId,
    title,
  };
}

function trimmedText(stored: unknown): string {
  return typeof stored === "string" ? stored.trim() : "";
}

function distinctTexts(stored: unknown): string[] {
  return Array.isArray(stored) ? [...new Set(stored.map(trimmedText).filter(Boolean))] : [];
}
