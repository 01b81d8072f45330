import type { PlatformId } from "@retrovane/shared/platform";
import type { DesktopCoreGraphicsProfile } from "@retrovane/shared/settings";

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

export const macImprovedCoreGraphicsProfileDescriptor: CoreGraphicsProfileDescriptor = {
  value: "balanced",
  label: "Improved",
  description: "The validated enhanced profile for macOS hardware rendering.",
};

export const coreGraphicsProfileDescriptors: readonly CoreGraphicsProfileDescriptor[] = [
  nativeCoreGraphicsProfileDescriptor,
  balancedCoreGraphicsProfileDescriptor,
  { value: "sharp", label: "Sharp", description: "Sharper 3D output for stronger systems." },
  {
    value: "ultra",
    label: "Ultra",
    description: "Highest internal resolution targets for high-end systems.",
  },
];

const macCoreGraphicsProfileDescriptors: readonly CoreGraphicsProfileDescriptor[] = [
  nativeCoreGraphicsProfileDescriptor,
  macImprovedCoreGraphicsProfileDescriptor,
];

const dolphinNotice = "Dolphin platforms use Native until enhanced profiles are validated.";

/** Why a console is held at the Native profile on every operating system. */
const nativeOnlyNotices: Partial<Record<PlatformId, string>> = {
  "3ds": "Nintendo 3DS uses Native until Azahar enhanced profiles are validated.",
  gamecube: dolphinNotice,
  ps1: "PlayStation uses Native until enhanced SwanStation profiles are validated.",
  saturn: "Sega Saturn uses Native for software-rendered output.",
  wii: dolphinNotice,
};

const macN64Notice =
  "Nintendo 64 uses Native on macOS until enhanced graphics profiles are validated.";

/** The operating system as the bridge names it; null where the page runs without the bridge. */
export function resolveCurrentDesktopRuntimePlatform(): string | null {
  return window.retrovaneDesktop?.platform ?? null;
}

export function resolveCoreGraphicsProfileSupportNoticeForPlatform(
  platformId: PlatformId,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): string | null {
  if (platformId === "n64" && runtimePlatform === "darwin") return macN64Notice;
  return nativeOnlyNotices[platformId] ?? null;
}

export function isCoreGraphicsProfileNativeOnlyForPlatform(
  platformId: PlatformId,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): boolean {
  return resolveCoreGraphicsProfileSupportNoticeForPlatform(platformId, runtimePlatform) !== null;
}

export function resolveEffectiveCoreGraphicsProfileForRuntime(
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): DesktopCoreGraphicsProfile {
  return runtimePlatform === "darwin" && profile !== "native" ? "balanced" : profile;
}

export function resolveEffectiveCoreGraphicsProfileForPlatform(
  platformId: PlatformId,
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): DesktopCoreGraphicsProfile {
  return isCoreGraphicsProfileNativeOnlyForPlatform(platformId, runtimePlatform)
    ? "native"
    : resolveEffectiveCoreGraphicsProfileForRuntime(profile, runtimePlatform);
}

export function resolveCoreGraphicsProfileDescriptorsForRuntime(
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): readonly CoreGraphicsProfileDescriptor[] {
  return runtimePlatform === "darwin"
    ? macCoreGraphicsProfileDescriptors
    : coreGraphicsProfileDescriptors;
}

export function resolveCoreGraphicsProfileDescriptorsForPlatform(
  platformId: PlatformId,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): readonly CoreGraphicsProfileDescriptor[] {
  return isCoreGraphicsProfileNativeOnlyForPlatform(platformId, runtimePlatform)
    ? [nativeCoreGraphicsProfileDescriptor]
    : resolveCoreGraphicsProfileDescriptorsForRuntime(runtimePlatform);
}

export function resolveCoreGraphicsProfileDescriptor(
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform = resolveCurrentDesktopRuntimePlatform(),
): CoreGraphicsProfileDescriptor {
  const hasProfile = ({ value }: CoreGraphicsProfileDescriptor) => value === profile;
  return (
    resolveCoreGraphicsProfileDescriptorsForRuntime(runtimePlatform).find(hasProfile) ??
    coreGraphicsProfileDescriptors.find(hasProfile) ??
    nativeCoreGraphicsProfileDescriptor
  );
}
