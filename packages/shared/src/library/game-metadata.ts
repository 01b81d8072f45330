import type { PlatformId } from "../platform/index.ts";

/** What the metadata service said about a game. */
export interface RemoteLibraryGameMetadata {
  about: string | null;
  canonicalTitle: string | null;
  gameCode: string | null;
  genres: string[];
  genresLabel: string | null;
  headerTitle: string | null;
  makerCode: string | null;
  metadataVersion: number | null;
  remoteCheckedAt: number | null;
  remoteConfidence: number | null;
  remoteCoverUrl: string | null;
  remoteGameId: number | null;
  remoteGameUrl: string | null;
  remoteLookupStatus: string | null;
  remotePlatformId: number | null;
  remoteProvider: string | null;
  version: number | null;
}

/** What the service's last answer said about its own cache. */
export interface RemoteLibraryGameMetadataCache {
  artworkHit: boolean | null;
  metadataHit: boolean | null;
  stale: boolean | null;
}

/** What is stored about a game beyond its files, and a change to it. */
export interface LibraryGameMetadataPayload {
  coverAssetUrl: string | null;
  description: string;
  /** Ids of the genre catalog. */
  genreTags: string[];
  libraryGameId: string;
  remoteMetadata: RemoteLibraryGameMetadata | null;
  remoteMetadataCache: RemoteLibraryGameMetadataCache | null;
  /** Set when the user moved the game to another console than the one that its file names. */
  systemId?: PlatformId;
  title: string;
}

export interface LibraryGameSystemUpdatePayload {
  libraryGameId: string;
  systemId: PlatformId;
}
