/*
 * Types for imported BIOS files, grouped under the requirement that each is meant to meet.
 */
import type { DesktopBiosRequirement } from "./bios-requirements.ts";

export type BiosValidationStatus = "invalid" | "warning" | "plausible" | "known";

/** A BIOS file that the user imported. */
export interface ManagedBiosFileRecord {
  coreId: string | null;
  fileName: string;
  id: string;
  importedAt: string;
  knownLabel: string | null;
  platformId: string;
  region: string | null;
  requirementId: string;
  sha256: string;
  sizeBytes: number;
  storagePath: string;
  validationMessage: string | null;
  validationStatus: BiosValidationStatus;
}

/**
 * Rates a requirement as a whole, whereas `BiosValidationStatus` rates a single file. "missing"
 * exists only here, since without a file there is nothing to validate.
 */
export type BiosRequirementStatus = "missing" | "optional" | "invalid" | "warning" | "ready";

export interface BiosRequirementSnapshot {
  /** The file that the next launch will use. */
  activeRecord: ManagedBiosFileRecord | null;
  records: ManagedBiosFileRecord[];
  requirement: DesktopBiosRequirement;
  status: BiosRequirementStatus;
  statusMessage: string;
}

export interface DesktopBiosManagerSnapshot {
  systems: BiosRequirementSnapshot[];
}
