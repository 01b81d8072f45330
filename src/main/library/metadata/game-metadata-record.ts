/*
 * Defines the record of stored game metadata and turns whatever JSON was read into a sound one.
 * normalizeGameMetadataRecord works from the outside in: the record, then its entries, then their
 * members, dropping an entry only when a member it can't do without is wrong and otherwise putting
 * null in place of the bad value. metadataPayloadTests is the stricter counterpart for changes
 * that come from the program itself. applyLibraryGameMetadataUpdate combines a stored entry with a
 * scanned game.
 */
import {
  defaultGameGenreDescriptors,
  type LibraryGame,
  type LibraryGameMetadataLookupState,
  type LibraryGameMetadataPayload,
  type RemoteLibraryGameMetadata,
  type RemoteLibraryGameMetadataCache,
} from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { isRecord, isText, isTextOrNull, type MemberTests } from "../../settings/members.ts";
import { normalizeDesktopArtworkAssetUrl } from "../artwork/artwork-asset-url.ts";

export interface StoredGameMetadata extends LibraryGameMetadataPayload {
  /** What an earlier look-up called the game, such as one for another console. */
  lookedUpTitle?: string;
}

export interface DesktopLibraryGameMetadataRecord {
  /** Games that the user deleted. Scans leave them out until something brings them back. */
  deletedLibraryGameIds: string[];
  /**
   * Both maps are keyed by game id. A game may have a lookup state without having metadata, for
   * example after a look-up that found nothing.
   */
  libraryGameLookupStateById: Record<string, LibraryGameMetadataLookupState>;
  libraryGameMetadataById: Record<string, StoredGameMetadata>;
}

/** What a change of a game's metadata must be. */
export const metadataPayloadTests: MemberTests<LibraryGameMetadataPayload> = {
  coverAssetUrl: isTextOrNull,
  description: isText,
  // Any texts will do here; tags that name no known genre are dropped when the record is
  // normalized.
  genreTags: (value) => Array.isArray(value) && value.every(isText),
  libraryGameId: isText,
  // Only the outer shape is tested. The members inside are put right one by one when the record is
  // normalized.
  remoteMetadata: (value) => value === null || isRecord(value),
  remoteMetadataCache: (value) => value === null || isRecord(value),
  // A missing console is allowed and means that the scanned one applies. Null isn't allowed.
  systemId: (value) =>
    value === undefined || defaultPlatformDescriptors.some(({ id }) => id === value),
  title: isText,
};

/**
 * Typed as a set of unknown so that unchecked values from the file can be looked up in it.
 */
const genreIds = new Set<unknown>(defaultGameGenreDescriptors.map(({ id }) => id));

/** Lays what is stored about a game over what the scan found out. */
export function applyLibraryGameMetadataUpdate(
  game: LibraryGame,
  payload: LibraryGameMetadataPayload | undefined,
): LibraryGame {
  // Also covers a missing payload, whose id is undefined. The game is returned as the same object,
  // so callers can tell that nothing was laid over it.
  if (payload?.libraryGameId !== game.id) return game;
  // A blank title or a missing console leaves the scanned value in place, but a blank cover
  // becomes null even if the scan found one. The scanned "nes" gives way to a stored "snes".
  return {
    ...game,
    coverAssetUrl: payload.coverAssetUrl?.trim() || null,
    description: payload.description.trim(),
    genreTags: payload.genreTags,
    remoteMetadata: payload.remoteMetadata,
    remoteMetadataCache: payload.remoteMetadataCache,
    systemId: payload.systemId ?? game.systemId,
    title: payload.title.trim() || game.title,
  };
}

export function normalizeGameMetadataRecord(stored: unknown): DesktopLibraryGameMetadataRecord {
  // Without a metadata object the rest isn't used either: deletion marks and lookup states are
  // given up with it.
  if (!isRecord(stored) || !isRecord(stored.libraryGameMetadataById)) {
    return {
      deletedLibraryGameIds: [],
      libraryGameLookupStateById: {},
      libraryGameMetadataById: {},
    };
  }
  return {
    deletedLibraryGameIds: [...new Set(texts(stored.deletedLibraryGameIds).filter(Boolean))],
    libraryGameLookupStateById: normalizeEntries(
      stored.libraryGameLookupStateById,
      normalizeLookupState,
    ),
    libraryGameMetadataById: normalizeEntries(stored.libraryGameMetadataById, normalizeMetadata),
  };
}

/** Entries for which `normalize` finds nothing sound are left out. */
function normalizeEntries<Entry>(
  stored: unknown,
  normalize: (entry: unknown, id: string) => Entry | null,
): Record<string, Entry> {
  const sound: Record<string, Entry> = {};
  // A value that is no object counts as having no entries, so a broken map of lookup states costs
  // only the states.
  for (const [id, entry] of isRecord(stored) ? Object.entries(stored) : []) {
    const normalized = normalize(entry, id);
    if (normalized) sound[id] = normalized;
  }
  return sound;
}

function normalizeMetadata(stored: unknown, id: string): StoredGameMetadata | null {
  if (!isRecord(stored)) return null;
  const { coverAssetUrl, description, genreTags, libraryGameId, lookedUpTitle, title } = stored;
  // These members can't be replaced by a sensible default, so an entry with a wrong one is
  // dropped. A cover may be null but not missing.
  if (
    !(coverAssetUrl === null || typeof coverAssetUrl === "string") ||
    typeof description !== "string" ||
    typeof libraryGameId !== "string" ||
    typeof title !== "string" ||
    !Array.isArray(genreTags)
  ) {
    return null;
  }
  // An unknown console is left out instead of voiding the entry, and the game then falls back to
  // the scanned one.
  const system = defaultPlatformDescriptors.find((platform) => platform.id === stored.systemId);
  // The id is taken from the key, so that an entry can't claim to belong to another game.
  // Spreading false adds nothing, which keeps the optional members absent instead of undefined.
  return {
    coverAssetUrl: normalizeDesktopArtworkAssetUrl(coverAssetUrl),
    description,
    genreTags: [...new Set(genreTags)].filter((tag) => genreIds.has(tag)),
    libraryGameId: id,
    ...(typeof lookedUpTitle === "string" && { lookedUpTitle }),
    remoteMetadata: normalizeRemoteMetadata(stored.remoteMetadata),
    remoteMetadataCache: normalizeRemoteMetadataCache(stored.remoteMetadataCache),
    ...(system && { systemId: system.id }),
    title,
  };
}

function normalizeRemoteMetadata(stored: unknown): RemoteLibraryGameMetadata | null {
  if (!isRecord(stored)) return null;
  // Each member is judged alone, so one bad value doesn't cost the rest of the look-up.
  return {
    about: textOrNull(stored.about),
    canonicalTitle: textOrNull(stored.canonicalTitle),
    gameCode: textOrNull(stored.gameCode),
    genres: texts(stored.genres),
    genresLabel: textOrNull(stored.genresLabel),
    headerTitle: textOrNull(stored.headerTitle),
    makerCode: textOrNull(stored.makerCode),
    metadataVersion: numberOrNull(stored.metadataVersion),
    remoteCheckedAt: numberOrNull(stored.remoteCheckedAt),
    remoteConfidence: numberOrNull(stored.remoteConfidence),
    remoteCoverUrl: textOrNull(stored.remoteCoverUrl),
    remoteGameId: numberOrNull(stored.remoteGameId),
    remoteGameUrl: textOrNull(stored.remoteGameUrl),
    remoteLookupStatus: textOrNull(stored.remoteLookupStatus),
    remotePlatformId: numberOrNull(stored.remotePlatformId),
    remoteProvider: textOrNull(stored.remoteProvider),
    version: numberOrNull(stored.version),
  };
}

function normalizeRemoteMetadataCache(stored: unknown): RemoteLibraryGameMetadataCache | null {
  if (!isRecord(stored)) return null;
  return {
    artworkHit: booleanOrNull(stored.artworkHit),
    metadataHit: booleanOrNull(stored.metadataHit),
    stale: booleanOrNull(stored.stale),
  };
}

function normalizeLookupState(stored: unknown): LibraryGameMetadataLookupState | null {
  if (!isRecord(stored)) return null;
  const lastAttemptedAt = numberOrNull(stored.lastAttemptedAt);
  // A state without a time or a status says nothing about an attempt, so the entry is dropped. The
  // other members have fallbacks.
  if (lastAttemptedAt === null || typeof stored.lastStatus !== "string") return null;
  // The count ends up as a whole number of at least 0: 2.9 gives 2, -3.7 gives 0, and a missing
  // count gives 0.
  return {
    attemptCount: Math.max(0, Math.trunc(numberOrNull(stored.attemptCount) ?? 0)),
    lastAttemptedAt,
    lastFailureReason: textOrNull(stored.lastFailureReason),
    lastStatus: stored.lastStatus,
    nextAttemptAfter: numberOrNull(stored.nextAttemptAfter),
  };
}

function texts(stored: unknown): string[] {
  // Anything but a list gives an empty one. Blank texts are kept, so callers that don't want them
  // filter again.
  return Array.isArray(stored) ? stored.filter((element) => typeof element === "string") : [];
}

function textOrNull(stored: unknown): string | null {
  // Blank means absent, but a text that counts is returned with its spaces, not trimmed.
  return typeof stored === "string" && stored.trim() !== "" ? stored : null;
}

function numberOrNull(stored: unknown): number | null {
  // Digits in a text aren't converted: "1" gives null. The finite check matters even for JSON,
  // where a number such as 1e999 is read as Infinity.
  return typeof stored === "number" && Number.isFinite(stored) ? stored : null;
}

function booleanOrNull(stored: unknown): boolean | null {
  // Null keeps "not known" apart from a stored false.
  return typeof stored === "boolean" ? stored : null;
}
