import type { PlatformId } from "../platform/index.ts";
import type {
  LibraryGameMetadataPayload,
  RemoteLibraryGameMetadata,
  RemoteLibraryGameMetadataCache,
} from "./game-metadata.ts";
import type { LibraryGame } from "./library-game.ts";

/** When a game was last looked up, and when to try again. Times are epoch milliseconds. */
export interface LibraryGameMetadataLookupState {
  attemptCount: number;
  lastAttemptedAt: number;
  lastFailureReason: string | null;
  lastStatus: string;
  nextAttemptAfter: number | null;
}

export interface LibraryGameMetadataLookupStateUpdate {
  libraryGameId: string;
  /** Null forgets the state. */
  lookupState: LibraryGameMetadataLookupState | null;
}

/** What the metadata service is told about one game. */
export interface MetadataResolveRequestItem {
  fileName: string;
  forceRefresh: boolean;
  gameCode?: string;
  headerTitle?: string;
  makerCode?: string;
  rawDisplayName: string;
  romId: string;
  system: string;
  version?: number;
}

/** The outcome of a cover download; all null when none was tried. */
export interface RemoteArtworkImportResult {
  byteLength: number | null;
  contentType: string | null;
  coverAssetUrl: string | null;
  errorMessage: string | null;
  responseStatus: number | null;
}

export interface MetadataResolutionResult {
  libraryGameId: string;
  metadata: RemoteLibraryGameMetadata | null;
  metadataCache: RemoteLibraryGameMetadataCache | null;
  /** What to store for the game; null unless the service knew it. */
  metadataUpdate: LibraryGameMetadataPayload | null;
  rawResponse:
    | { desktop: { artworkImport: RemoteArtworkImportResult }; response: unknown }
    | { error: string; httpStatus: number; response: unknown }
    | { authRequired: true; message: string; publicMeta: unknown };
  requestItem: MetadataResolveRequestItem;
}

/** How far the background lookup of the library has come; retries do not raise the total. */
export interface LibraryMetadataProgressSnapshot {
  activeTitle: string | null;
  batchSize: number;
  completedCount: number;
  failedCount: number;
  phase: "idle" | "queued" | "resolving" | "retrying";
  queuedCount: number;
  retryCount: number;
  totalCount: number;
  updatedCount: number;
}

export const idleProgressSnapshot: LibraryMetadataProgressSnapshot = {
  activeTitle: null,
  batchSize: 0,
  completedCount: 0,
  failedCount: 0,
  phase: "idle",
  queuedCount: 0,
  retryCount: 0,
  totalCount: 0,
  updatedCount: 0,
};

/** By which the metadata service says that it doesn't know a game. */
export const noMatchStatuses: readonly string[] = [
  "lookup_not_found",
  "no-match",
  "no_match",
  "not-found",
  "not_found",
];

/** The console's id as the metadata service knows it. */
export function resolveMetadataServerSystemId(platformId: PlatformId): string {
  if (platformId === "ds") return "nds";
  if (platformId === "ps1") return "psx";
  return platformId;
}

/** True for a game that was never found, or whose cover is known but was not downloaded. */
export function shouldRefreshLibraryGameMetadata(
  { coverAssetUrl, remoteMetadata }: Pick<LibraryGame, "coverAssetUrl" | "remoteMetadata">,
  importsRemoteArtwork = true,
): boolean {
  if (!remoteMetadata) return true;
  return importsRemoteArtwork && !coverAssetUrl && remoteMetadata.remoteCoverUrl !== null;
}
