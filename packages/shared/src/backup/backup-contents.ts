/*
 * Types for what a backup holds: the chosen categories, the consoles whose games go in, and the
 * totals of one console.
 */
import type { PlatformId } from "../platform/index.ts";

export interface BackupCategories {
  roms: boolean;
  saveStates: boolean;
  screenshots: boolean;
  settings: boolean;
}

export type BackupRomScope =
  { kind: "allSystems" } | { kind: "selectedSystems"; platformIds: PlatformId[] };

/** The games of one console in a backup. */
export interface BackupSystemRecord {
  gameCount: number;
  platformId: string;
  romSizeBytes: number;
  title: string;
}
