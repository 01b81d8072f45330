/*
 * Judges whether a file can serve as the BIOS of a requirement, from its name, size and checksum.
 * The checks run in a fixed order and the first that applies decides: extension, known checksum,
 * size, then name. Only a wrong extension makes a file invalid; an odd size or name merely gives a
 * warning.
 */
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import type { BiosValidationStatus, DesktopBiosRequirement } from "@retrovane/shared/bios";

export interface BiosFileDescription {
  fileName: string;
  /** In lower case. */
  sha256: string;
  sizeBytes: number;
}

export interface BiosValidationResult {
  knownLabel: string | null;
  region: string | null;
  validationMessage: string | null;
  validationStatus: BiosValidationStatus;
}

/**
 * A higher number is a better verdict, so that candidates can be compared.
 */
export const validationRankByStatus: Record<BiosValidationStatus, number> = {
  invalid: 0,
  warning: 1,
  plausible: 2,
  known: 3,
};

export function validateDesktopBiosFile(
  requirement: DesktopBiosRequirement,
  file: BiosFileDescription,
): BiosValidationResult {
  const { acceptedExtensions, acceptedFileNamePatterns, plausibleSizeBytes } = requirement;
  const judge = (validationStatus: BiosValidationStatus, validationMessage: string) => ({
    knownLabel: null,
    region: null,
    validationMessage,
    validationStatus,
  });

  if (!hasAcceptedBiosExtension(requirement, file.fileName)) {
    return judge("invalid", `Expected one of: ${acceptedExtensions.join(", ")}.`);
  }
  // Only the listed checksum is put in lower case, so the file's own must already be. A match ends
  // the checks, whatever the size and name.
  const known = requirement.knownSha256.find(({ sha256 }) => sha256.toLowerCase() === file.sha256);
  if (known) {
    return {
      knownLabel: known.label,
      region: known.region ?? null,
      validationMessage: null,
      validationStatus: "known",
    };
  }
  // A missing bound sets no limit, and both bounds are themselves accepted: with min and max at
  // 100, a file of 100 bytes passes and one of 101 gets a warning.
  const { min = 0, max = Number.POSITIVE_INFINITY } = plausibleSizeBytes ?? {};
  if (file.sizeBytes < min || file.sizeBytes > max) {
    return judge(
      "warning",
      "The extension is accepted, but the file size is unusual for this BIOS.",
    );
  }
  // A requirement without patterns accepts any name. A pattern may match anywhere in the name
  // unless it is anchored, and case is ignored.
  const hasUsualName =
    acceptedFileNamePatterns.length === 0 ||
    acceptedFileNamePatterns.some((pattern) => new RegExp(pattern, "i").test(file.fileName));
  return hasUsualName
    ? judge("plausible", "Checksum is not in Retrovane's known list.")
    : judge(
        "warning",
        "The file looks usable, but the name does not match the usual BIOS naming pattern.",
      );
}

export function hasAcceptedBiosExtension(
  { acceptedExtensions }: DesktopBiosRequirement,
  fileName: string,
): boolean {
  return acceptedExtensions.includes(normalizeFileExtension(fileName));
}
