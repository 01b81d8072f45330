import type { CoreId, PlatformDescriptor, PlatformId } from "../platform/index.ts";

/** A firmware file that a console needs and that the user supplies. */
export interface DesktopBiosRequirement {
  /** Lower case, without the dot. */
  readonly acceptedExtensions: readonly string[];
  /** Regular expressions, or plain parts of the name; case doesn't matter. None accepts any name. */
  readonly acceptedFileNamePatterns: readonly string[];
  /** Null when every core of the console needs the file. */
  readonly coreId: CoreId | null;
  readonly description: string;
  readonly id: string;
  readonly knownSha256: readonly { label: string; region?: string; sha256: string }[];
  readonly label: string;
  readonly platformId: PlatformId;
  readonly platformName: string;
  readonly plausibleSizeBytes?: { readonly max: number; readonly min: number };
  /** Games refuse to launch without the file. */
  readonly required: boolean;
  /** The folder inside the core's system folder into which the file is copied. */
  readonly targetSystemDirectory?: string;
  readonly targetSystemFileName?: string;
  readonly targetSystemFileNameByRegion?: Readonly<Record<string, string>>;
}

const kibibyte = 1024;

export const defaultDesktopBiosRequirements: readonly DesktopBiosRequirement[] = [
  {
    id: "ps2-pcsx2-bios",
    label: "PlayStation 2 BIOS",
    description: "Required for PlayStation 2 games through the LRPS2/PCSX2 core.",
    platformId: "ps2",
    platformName: "PlayStation 2",
    coreId: "pcsx2",
    acceptedExtensions: ["bin", "rom"],
    acceptedFileNamePatterns: ["scph", "ps2", "bios"],
    plausibleSizeBytes: { min: 512 * kibibyte, max: 8192 * kibibyte },
    knownSha256: [],
    required: true,
    targetSystemDirectory: "pcsx2/bios",
  },
  {
    id: "saturn-mednafen-bios",
    label: "Sega Saturn BIOS",
    description: "Required for Sega Saturn games through the Beetle/Mednafen Saturn core.",
    platformId: "saturn",
    platformName: "Sega Saturn",
    coreId: "mednafen-saturn",
    acceptedExtensions: ["bin"],
    acceptedFileNamePatterns: ["^(sega_101|mpr-17933)\\.bin$", "saturn", "bios"],
    plausibleSizeBytes: { min: 256 * kibibyte, max: 2048 * kibibyte },
    knownSha256: [],
    required: true,
    targetSystemFileNameByRegion: {
      "All-region": "mpr-17933.bin",
      Europe: "mpr-17933.bin",
      Japan: "sega_101.bin",
      Other: "mpr-17933.bin",
      US: "mpr-17933.bin",
    },
  },
];

/** Leaves out what only other cores than those of the given consoles need. */
export function filterDesktopBiosRequirementsForPlatforms(
  requirements: readonly DesktopBiosRequirement[],
  platforms: readonly PlatformDescriptor[],
): DesktopBiosRequirement[] {
  return requirements.filter(({ coreId, platformId }) =>
    platforms.some(
      ({ defaultCoreId, id }) => id === platformId && (coreId === null || coreId === defaultCoreId),
    ),
  );
}
