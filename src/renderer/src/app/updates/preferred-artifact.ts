/*
 * Picks the download for a computer and words its size. Artifacts for another known platform are
 * left out; the rest are ordered by arch, kind and file extension, then by name.
 */
import type { UpdateArtifact } from "@retrovane/shared/account";

/**
 * The place in a list is the rank, earlier being better. Entries are lower case because they are
 * compared with lowered text.
 */
const kindPreferenceByPlatform = {
  linux: ["deb", "appimage"],
  macos: ["dmg", "zip"],
  windows: ["installer", "portable", "exe"],
};
const globalPreferenceByExtension = [".deb", ".appimage", ".exe", ".dmg", ".zip"];

const platformByRuntimeName: Record<string, UpdateArtifact["platform"]> = {
  darwin: "macos",
  linux: "linux",
  macos: "macos",
  win32: "windows",
  windows: "windows",
};
const archByRuntimeName: Record<string, UpdateArtifact["arch"]> = {
  aarch64: "arm64",
  amd64: "x64",
  arm64: "arm64",
  x64: "x64",
  x86_64: "x64",
};

/** The download that fits this computer best. */
export function selectPreferredDesktopUpdateArtifact(
  artifacts: readonly UpdateArtifact[],
  { runtimeArch, runtimePlatform }: { runtimeArch: string; runtimePlatform: string },
): UpdateArtifact | undefined {
  // An unknown name gives undefined: then no platform is filtered out, and an unknown arch counts
  // against no artifact.
  const platform = platformByRuntimeName[runtimePlatform];
  const arch = archByRuntimeName[runtimeArch];
  // Lower is better, and an earlier entry outweighs all later ones. Another arch only ranks
  // behind, so an arm64 Mac can still get an x64 build.
  const rank = (artifact: UpdateArtifact) => [
    arch && artifact.arch !== arch ? 1 : 0,
    rankIn(
      kindPreferenceByPlatform[artifact.platform],
      (kind) => kind === artifact.kind.toLowerCase(),
    ),
    rankIn(globalPreferenceByExtension, (extension) =>
      artifact.fileName.toLowerCase().endsWith(extension),
    ),
  ];
  // filter makes a new array, so sorting leaves the caller's list alone. If nothing is left, the
  // result is undefined.
  return artifacts
    .filter((artifact) => !platform || artifact.platform === platform)
    .sort((one, other) => {
      const otherRanks = rank(other);
      const differences = rank(one).map((value, index) => value - (otherRanks[index] ?? 0));
      return (
        differences.find((difference) => difference !== 0) ??
        one.fileName.localeCompare(other.fileName)
      );
    })[0];
}

export function formatDesktopUpdateSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return "Unknown size";
  const megabytes = bytes / 1024 / 1024;
  // The limit is tested before rounding: 150 shows without a decimal, 50 as 50.0.
  return `${megabytes.toFixed(megabytes >= 100 ? 0 : 1)} MB`;
}

function rankIn(preferences: readonly string[], isMatch: (preference: string) => boolean): number {
  const index = preferences.findIndex(isMatch);
  // Ranks behind every place in the lists above, the longest of which has five.
  return index === -1 ? 99 : index;
}
