/*
 * Decides which graphics profiles can be offered and used for a platform on the current operating
 * system, and how they are worded. The limits themselves come from the shared settings module; the
 * functions here supply the operating system and pick the matching descriptors. Each takes the
 * operating system as an optional last argument that is otherwise read from the bridge at the time
 * of the call.
 */
import type { PlatformId } from "@retrovane/shared/platform";
import {
  type DesktopCoreGraphicsProfile,
  getNativeOnlyNotice,
  limitCoreGraphicsProfile,
  limitCoreGraphicsProfileForPlatform,
} from "@retrovane/shared/settings";

export interface CoreGraphicsProfileDescriptor {
  value: DesktopCoreGraphicsProfile;
  label: string;
  description: string;
}

export const nativeCoreGraphicsProfileDescriptor: CoreGraphicsProfileDescriptor = {
  value: "native",
  label: "Native",
  description: "Original internal resolution and the lowest GPU cost.",
};

export const balancedCoreGraphicsProfileDescriptor: CoreGraphicsProfileDescriptor = {
  value: "balanced",
  label: "Balanced",
  description: "A modest internal resolution bump for 3D cores.",
};

/**
 * Has the same value as the balanced profile and differs only in wording, so a stored "balanced"
 * stays valid when settings move between systems. The two must not stand in one list, where a
 * lookup by value would find just the first.
 */
export const macImprovedCoreGraphicsProfileDescriptor: CoreGraphicsProfileDescriptor = {
  value: "balanced",
  label: "Improved",
  description: "The validated enhanced profile for macOS hardware rendering.",
};

/**
 * The Record type demands an entry for each profile, and the order written here is the order in
 * which the choices are listed.
 */
const descriptors: Record<DesktopCoreGraphicsProfile, CoreGraphicsProfileDescriptor> = {
  native: nativeCoreGraphicsProfileDescriptor,
  balanced: balancedCoreGraphicsProfileDescriptor,
  sharp: { value: "sharp", label: "Sharp", description: "Sharper 3D output for stronger systems." },
  ultra: {
    value: "ultra",
    label: "Ultra",
    description: "Highest internal resolution targets for high-end systems.",
  },
};
const coreGraphicsProfileDescriptors = Object.values(descriptors);

const macCoreGraphicsProfileDescriptors: readonly CoreGraphicsProfileDescriptor[] = [
  nativeCoreGraphicsProfileDescriptor,
  macImprovedCoreGraphicsProfileDescriptor,
];

/** The operating system as the bridge names it; null where the page runs without the bridge. */
export function resolveCurrentDesktopRuntimePlatform(): string | null {
  return window.retrovaneDesktop?.platform ?? null;
}

export function resolveCoreGraphicsProfileSupportNoticeForPlatform(
  platformId: PlatformId,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): string | null {
  return getNativeOnlyNotice(platformId, runtimePlatform);
}

export function isCoreGraphicsProfileNativeOnlyForPlatform(
  platformId: PlatformId,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): boolean {
  // Having a notice is what marks a platform as native only, so the notice and the restricted list
  // of choices can't disagree.
  return getNativeOnlyNotice(platformId, runtimePlatform) !== null;
}

export function resolveEffectiveCoreGraphicsProfileForRuntime(
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): DesktopCoreGraphicsProfile {
  return limitCoreGraphicsProfile(profile, runtimePlatform);
}

export function resolveEffectiveCoreGraphicsProfileForPlatform(
  platformId: PlatformId,
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): DesktopCoreGraphicsProfile {
  return limitCoreGraphicsProfileForPlatform(platformId, profile, runtimePlatform);
}

export function resolveCoreGraphicsProfileDescriptorsForRuntime(
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): readonly CoreGraphicsProfileDescriptor[] {
  // "darwin" is the name Node.js gives macOS.
  return runtimePlatform === "darwin"
    ? macCoreGraphicsProfileDescriptors
    : coreGraphicsProfileDescriptors;
}

export function resolveCoreGraphicsProfileDescriptorsForPlatform(
  platformId: PlatformId,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): readonly CoreGraphicsProfileDescriptor[] {
  // The platform's limit comes first and leaves a single choice; otherwise the operating system
  // alone decides.
  return isCoreGraphicsProfileNativeOnlyForPlatform(platformId, runtimePlatform)
    ? [nativeCoreGraphicsProfileDescriptor]
    : resolveCoreGraphicsProfileDescriptorsForRuntime(runtimePlatform);
}

export function resolveCoreGraphicsProfileDescriptor(
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): CoreGraphicsProfileDescriptor {
  const hasProfile = ({ value }: CoreGraphicsProfileDescriptor) => value === profile;
  // The system's own list is searched first, so "balanced" reads "Improved" on macOS and
  // "Balanced" elsewhere. A stored "sharp" is missing from the macOS list and is found in the full
  // one, which keeps its own label instead of passing for native. The last fallback covers a value
  // that no list knows.
  return (
    resolveCoreGraphicsProfileDescriptorsForRuntime(runtimePlatform).find(hasProfile) ??
    coreGraphicsProfileDescriptors.find(hasProfile) ??
    nativeCoreGraphicsProfileDescriptor
  );
}
