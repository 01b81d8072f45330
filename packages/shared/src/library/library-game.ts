import type { PlatformId } from "../platform/index.ts";
import type { DesktopCoreGraphicsProfile } from "../settings/index.ts";
import type { LibraryGameDiscSetSummary } from "./disc-sets.ts";
import type { RemoteLibraryGameMetadata, RemoteLibraryGameMetadataCache } from "./game-metadata.ts";
import type { RomSourceDescriptor } from "./rom-source.ts";

export interface LibraryGameLaunchPreferences {
  /** Null takes the profile of the video settings. */
  graphicsProfile: DesktopCoreGraphicsProfile | null;
}

export const defaultLibraryGameLaunchPreferences: LibraryGameLaunchPreferences = {
  graphicsProfile: null,
};

export interface LibraryGameLaunchPreferencesUpdatePayload {
  launchPreferences: LibraryGameLaunchPreferences;
  libraryGameId: string;
}

export interface LibraryGamePlayMetrics {
  /** When the last session started. */
  lastPlayedAt: string | null;
  playCount: number;
  secondsPlayed: number;
}

export interface LibraryGame {
  accentColor: string;
  coverAssetUrl: string | null;
  description: string;
  discSet: LibraryGameDiscSetSummary | null;
  fileName: string;
  /** Ids of the genre catalog. */
  genreTags: string[];
  /** 40 lower-case hexadecimal digits, made from the ROM's content where it can be read whole. */
  id: string;
  lastPlayedLabel: string;
  launchPreferences: LibraryGameLaunchPreferences;
  playMetrics: LibraryGamePlayMetrics;
  remoteMetadata: RemoteLibraryGameMetadata | null;
  remoteMetadataCache: RemoteLibraryGameMetadataCache | null;
  source: RomSourceDescriptor;
  systemId: PlatformId;
  title: string;
}
