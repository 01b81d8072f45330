/*
 * Turns loosely shaped answers of a metadata service into the typed records that the library uses.
 * The readers at the end pick the first usable value among several names and give null when there
 * is none; the mapping, the cache flags and the match test build on that null. The update then
 * lays the remote values over a game, whose own values fill the gaps. Genres take two steps: they
 * are read as words first and translated into known ids later.
 */
import {
  defaultGameGenreDescriptors,
  type LibraryGame,
  type LibraryGameMetadataPayload,
  noMatchStatuses,
  type RemoteLibraryGameMetadata,
  type RemoteLibraryGameMetadataCache,
} from "@retrovane/shared/library";
import { isRecord } from "../settings/members.ts";

type Json = Record<string, unknown>;

/** Answers name the same thing in several ways; the first name that holds a usable value counts. */
export function createRemoteLibraryGameMetadata(payload: Json): RemoteLibraryGameMetadata {
  // The order of the names is their rank: with both "canonicalTitle" and "name" filled, the first
  // wins.
  const text = (...names: string[]) => getStringValue(payload, names);
  const number = (...names: string[]) => getNumberValue(payload, names);
  return {
    about: text("about", "description", "summary"),
    canonicalTitle: text("canonicalTitle", "canonical_title", "name"),
    gameCode: text("gameCode", "game_code"),
    genres: readMetadataGenreStrings(payload),
    genresLabel: text("genresLabel", "genres_label"),
    headerTitle: text("headerTitle", "header_title"),
    makerCode: text("makerCode", "maker_code"),
    metadataVersion: number("metadataVersion", "metadata_version"),
    remoteConfidence: number(
      "remoteConfidence",
      "remote_confidence",
      "confidence",
      "score",
      "similarity",
    ),
    remoteCoverUrl: text(
      "remoteCoverUrl",
      "remote_cover_url",
      "coverUrl",
      "cover_url",
      "artworkUrl",
      "artwork_url",
      "imageUrl",
      "image_url",
      "background_image",
    ),
    remoteCheckedAt: number("remoteCheckedAt", "remote_checked_at"),
    remoteGameId: number("remoteGameId", "remote_game_id", "gameId", "game_id", "id"),
    remoteGameUrl: text(
      "remoteGameUrl",
      "remote_game_url",
      "gameUrl",
      "game_url",
      "website",
      "url",
    ),
    remoteLookupStatus: text(
      "remoteLookupStatus",
      "remote_lookup_status",
      "lookupStatus",
      "lookup_status",
    ),
    remotePlatformId: number("remotePlatformId", "remote_platform_id", "platformId", "platform_id"),
    remoteProvider: text("remoteProvider", "remote_provider", "provider"),
    version: number("version"),
  };
}

/**
 * Null means that the answer had no cache part at all; a null inside the result means that this
 * one flag was not given.
 */
export function createRemoteLibraryGameMetadataCache({
  cache,
}: Json): RemoteLibraryGameMetadataCache | null {
  if (!isRecord(cache)) return null;
  // Looks for a boolean, not for a true value, so a false under the first name is kept and not
  // overridden by the second.
  const read = (...names: string[]) =>
    names.map((name) => cache[name]).find((value) => typeof value === "boolean") ?? null;
  return {
    artworkHit: read("artworkHit", "artwork_hit"),
    metadataHit: read("metadataHit", "metadata_hit"),
    stale: read("stale"),
  };
}

/**
 * In lower case, because the status is lowered before it is compared.
 */
const matchStatuses = ["found", "lookup_matched", "matched", "matched_no_art", "success"];

export function isResolvedMetadataMatch(metadata: RemoteLibraryGameMetadata): boolean {
  const status = metadata.remoteLookupStatus?.toLowerCase() ?? "";
  // A refusal outweighs everything else: with NOT_FOUND, even an answer that carries a name is no
  // match.
  if (noMatchStatuses.includes(status)) return false;
  if (matchStatuses.includes(status)) return true;
  // The status was in neither list or absent, so one identifying value is enough. The id is
  // compared with null, so 0 would count.
  const { canonicalTitle, remoteCoverUrl, remoteGameId } = metadata;
  return canonicalTitle !== null || remoteCoverUrl !== null || remoteGameId !== null;
}

/** Genres are added to those that the game has. */
export function createLibraryGameMetadataUpdate(
  game: LibraryGame,
  metadata: RemoteLibraryGameMetadata,
  cache: RemoteLibraryGameMetadataCache | null,
  coverAssetUrl: string | null,
): LibraryGameMetadataPayload {
  // Null falls through to the next source: without a canonical title the header title is used, and
  // then the game's present one. The set drops genres that the game already has and keeps its own
  // in front.
  return {
    coverAssetUrl,
    description: metadata.about ?? game.description,
    genreTags: [...new Set([...game.genreTags, ...resolveMetadataGenreTags(metadata.genres)])],
    libraryGameId: game.id,
    remoteMetadata: metadata,
    remoteMetadataCache: cache,
    systemId: game.systemId,
    title: metadata.canonicalTitle ?? metadata.headerTitle ?? game.title,
  };
}

export function readMetadataGenreStrings(payload: Json): string[] {
  // The label is a fallback for a missing or unusable list, not for an empty one: an empty array
  // gives no genres even if a label is there.
  const genres = payload.genres ?? payload.genreTags;
  if (!Array.isArray(genres)) {
    const label = getStringValue(payload, ["genresLabel", "genres_label"]) ?? "";
    return label
      .split(",")
      .map((word) => word.trim())
      .filter(Boolean);
  }
  // An empty array adds nothing to flatMap, which is how entries without usable text drop out:
  // "Action", { name: "RPG" } and 5 give two genres. Plain strings are kept untrimmed.
  return genres.flatMap((genre) => {
    if (typeof genre === "string") return genre;
    return (isRecord(genre) && getStringValue(genre, ["name", "slug", "id"])) || [];
  });
}

/**
 * Id, label and aliases all lead to the id. If two genres share a word, the later one in the list
 * gets it.
 */
const genreIdByWord = new Map(
  defaultGameGenreDescriptors.flatMap(({ id, label, metadataAliases }) =>
    [id, label, ...metadataAliases].map((word) => [word.toLowerCase(), id] as const),
  ),
);

/**
 * Two words for one genre give its id twice; createLibraryGameMetadataUpdate removes such repeats.
 */
export function resolveMetadataGenreTags(genres: readonly string[]): string[] {
  return genres.flatMap((genre) => genreIdByWord.get(genre.toLowerCase()) ?? []);
}

/**
 * Blank text counts as missing, so the search goes on to the next name. Numbers are not turned
 * into text.
 */
export function getStringValue(record: Json, names: readonly string[]): string | null {
  for (const name of names) {
    const value = record[name];
    const text = typeof value === "string" ? value.trim() : "";
    if (text) return text;
  }
  return null;
}

/** Numbers may come as text. */
function getNumberValue(record: Json, names: readonly string[]): number | null {
  // "42" gives 42, while "abc" becomes NaN, fails the finite check and leaves the turn to the next
  // name.
  for (const name of names) {
    const value = record[name];
    const number = typeof value === "string" ? Number(value) : value;
    if (typeof number === "number" && Number.isFinite(number)) return number;
  }
  return null;
}
