import {
  type CoreId,
  defaultPlatformDescriptors,
  type PlatformDescriptor,
  type PlatformId,
} from "./platform-catalog.ts";

/** A machine, by the ids that a Node process reports for it. */
export interface DesktopRuntimeTarget {
  arch: string;
  platform: string;
}

export function isMacArm64Runtime({ arch, platform }: DesktopRuntimeTarget): boolean {
  return platform === "darwin" && (arch === "arm64" || arch === "aarch64");
}

/** The place to withdraw a console from one kind of machine. */
export function resolveUnsupportedDesktopPlatformIdsForRuntime(
  _target: DesktopRuntimeTarget,
): ReadonlySet<PlatformId> {
  return new Set();
}

export function resolveDesktopDefaultCoreIdOverride(
  platformId: PlatformId,
  target: DesktopRuntimeTarget,
): CoreId | null {
  if (!isMacArm64Runtime(target)) return null;
  if (platformId === "3ds") return "panda3ds";
  if (platformId === "ps2") return "play";
  return null;
}

export function resolveDesktopPlatformDescriptorOverride(
  descriptor: PlatformDescriptor,
  target: DesktopRuntimeTarget,
): PlatformDescriptor {
  const defaultCoreId = resolveDesktopDefaultCoreIdOverride(descriptor.id, target);
  if (!defaultCoreId) return descriptor;
  const capabilities =
    defaultCoreId === "panda3ds"
      ? { ...descriptor.capabilities, supportsSaveStates: false }
      : descriptor.capabilities;
  return { ...descriptor, capabilities, defaultCoreId };
}

/** The consoles that a machine can play, each with the core that plays it there. */
export function resolveDesktopPlatformDescriptorsForRuntime(
  descriptors: readonly PlatformDescriptor[],
  target: DesktopRuntimeTarget,
): PlatformDescriptor[] {
  const unsupportedIds = resolveUnsupportedDesktopPlatformIdsForRuntime(target);
  return descriptors
    .filter(({ id }) => !unsupportedIds.has(id))
    .map((descriptor) => resolveDesktopPlatformDescriptorOverride(descriptor, target));
}

export const filterDesktopPlatformDescriptorsForRuntime =
  resolveDesktopPlatformDescriptorsForRuntime;

/** In the back end the process itself describes the machine; the page has none. */
const { process: ownRuntime } = globalThis as { process?: DesktopRuntimeTarget };

/** The core that a launch really uses, also when it still asks for the replaced one. */
export function resolveDesktopCoreIdForLaunch({
  coreId,
  platformId,
  target = ownRuntime,
}: {
  coreId: CoreId;
  platformId: PlatformId;
  target?: DesktopRuntimeTarget;
}): CoreId {
  const override = target && resolveDesktopDefaultCoreIdOverride(platformId, target);
  const replaced = defaultPlatformDescriptors.find(({ id }) => id === platformId)?.defaultCoreId;
  return override && coreId === replaced ? override : coreId;
}
