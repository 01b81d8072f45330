import { parseInParts } from "@retrovane/node-kit/json-parts";
import { letOthersRun } from "@retrovane/node-kit/slices";
import type {
  BackupCategories,
  BackupRomScope,
  BackupSystemRecord,
} from "@retrovane/shared/backup";
import { isRecord } from "../../settings/members.ts";
import type { LibraryGameDiscSetEntry } from "../disc-sets/disc-set-record.ts";
import { normalizeBackupArchivePath } from "./archive-paths.ts";
import { countSystems } from "./system-records.ts";

export const desktopBackupFormatId = "retrovane-desktop-backup";
export const desktopBackupFormatVersion = 3;
/** Written by earlier versions, for libraries alone. */
const libraryBackupFormatId = "retrovane-desktop-library-backup";
export const desktopBackupManifestPath = "retrovane-backup.json";

export type BackupFormatId = typeof desktopBackupFormatId | typeof libraryBackupFormatId;

/** All that a backup can hold; clips and BIOS files are in none. */
export type BackupFileRole =
  | "artwork"
  | "cheatSet"
  | "gameSave"
  | "launchPreferences"
  | "metadata"
  | "playMetrics"
  | "rom"
  | "saveState"
  | "saveStateLibrary"
  | "screenshot"
  | "settings";

export interface BackupFileRecord {
  /** Only of save states; null for a slot that lies directly in the game's folder. */
  coreId?: string | null;
  /** The game's id in the library that was backed up; absent for the settings. */
  gameId?: string;
  path: string;
  role: BackupFileRole;
  saveStateFileKind?: "preview" | "state";
  slotId?: string;
  sha256: string;
  sizeBytes: number;
}

/** A set of discs that the user knows under one title; ids as in the library that was backed up. */
export type BackupDiscSetRecord = Pick<
  LibraryGameDiscSetEntry,
  "autoGroupKey" | "bootDiscLibraryGameId" | "discLibraryGameIds" | "title"
>;

export interface BackupGameRecord {
  /** Of the file that is played; null when it couldn't be read. */
  contentHashSha1: string | null;
  contentHashSha256: string | null;
  /** Of the game that stands for the set. */
  discSet?: BackupDiscSetRecord;
  fileName: string;
  id: string;
  /** Only its states and saves were left. */
  isDeleted?: true;
  platformId: string;
  romFilePaths: string[];
  romSizeBytes: number;
  title: string;
}

export interface BackupSettingsRecord {
  counts: {
    controllerProfiles: number;
    importedSourcePaths: number;
    knownControllers: number;
    macros: number;
    shortcuts: number;
    systemMappings: number;
    watchFolderPaths: number;
  };
  path: string;
  schemaVersions: { controllerSettings: number | null };
}

export interface BackupManifest {
  appVersion: string;
  createdAt: string;
  format: BackupFormatId;
  formatVersion: number;
  games: BackupGameRecord[];
  romScope: BackupRomScope;
  security: {
    includesCloudOAuthTokens: false;
    includesInstallIdentity: false;
    includesProtectedSession: false;
  } | null;
  selectedCategories: BackupCategories;
  settings: BackupSettingsRecord | null;
  systems: BackupSystemRecord[];
  files: BackupFileRecord[];
}

/** For games whose ROMs were left out. */
export function withoutRoms<Manifest extends Pick<BackupManifest, "games" | "systems">>(
  manifest: Manifest,
  gameIds: ReadonlySet<string>,
): Manifest {
  if (gameIds.size === 0) return manifest;
  const games = manifest.games.map((game) =>
    gameIds.has(game.id) ? { ...game, romFilePaths: [], romSizeBytes: 0 } : game,
  );
  return { ...manifest, games, systems: countSystems(games) };
}

export async function parseManifest(bytes: Buffer | undefined): Promise<BackupManifest> {
  if (!bytes) throw new Error("The backup archive is missing its Retrovane manifest.");
  const stored = await parseInParts(bytes);
  if (!isSupportedManifest(stored)) {
    throw new Error("The selected file is not a supported Retrovane backup.");
  }
  for (const file of stored.files as unknown[]) {
    await letOthersRun();
    if (!isFileRecord(file)) {
      throw new Error("The backup manifest contains an invalid file record.");
    }
    normalizeBackupArchivePath(file.path);
  }
  const isWhole = stored.format === desktopBackupFormatId;
  const { roms, saveStates, screenshots, settings } = stored.selectedCategories;
  return {
    ...stored,
    security: (isWhole && stored.security) || null,
    selectedCategories: {
      roms,
      saveStates,
      screenshots,
      settings: isWhole && settings === true,
    },
    settings: (isWhole && stored.settings) || null,
  };
}

function isSupportedManifest(stored: unknown): stored is BackupManifest {
  if (!isRecord(stored)) return false;
  const { format, formatVersion } = stored;
  return (
    ((format === desktopBackupFormatId && formatVersion === desktopBackupFormatVersion) ||
      (format === libraryBackupFormatId && formatVersion === 1)) &&
    typeof stored.appVersion === "string" &&
    typeof stored.createdAt === "string" &&
    Array.isArray(stored.files) &&
    Array.isArray(stored.systems) &&
    Array.isArray(stored.games) &&
    stored.games.every(isGameRecord) &&
    isRecord(stored.selectedCategories) &&
    isRecord(stored.romScope)
  );
}

function isGameRecord(stored: unknown): boolean {
  return (
    isRecord(stored) &&
    ["fileName", "id", "platformId", "title"].every((name) => typeof stored[name] === "string")
  );
}

function isFileRecord(stored: unknown): stored is BackupFileRecord {
  return (
    isRecord(stored) &&
    ["path", "role", "sha256"].every((name) => typeof stored[name] === "string") &&
    typeof stored.sizeBytes === "number"
  );
}
