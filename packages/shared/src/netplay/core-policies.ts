import type { CoreId, PlatformId } from "../platform/index.ts";

/** A core playing a console: what two players must have in common. */
export interface NetplayCoreIdentity {
  coreId: CoreId;
  platformId: PlatformId;
}

/** How a core writes its save states; players exchange states only in the same format. */
export type NetplayStateFormat = string;

/** Players compare their states so often, where the core's policy has hashes. */
export const framesBetweenStateHashes = 600;

export interface DesktopNetplayControllerRuntimePolicy extends Readonly<NetplayCoreIdentity> {
  /** The largest save state that is sent, received or loaded. */
  readonly maxSnapshotBytes: number;
  /** Whether a guest saves a received state once more after loading it, to check its size. */
  readonly postLoadSnapshotValidation: boolean;
  readonly stateFormat: NetplayStateFormat;
  readonly stateHash: { readonly enabled: boolean; readonly firstReportFrame: number };
  /** A launch waits for this many frames before the synchronised start. */
  readonly startupWarmup: { readonly frameCount: number; readonly timeoutMs: number };
  /** Whether players must also have the same files in the core's system folder. */
  readonly systemDataHashRequired: boolean;
}

const mebibyte = 1024 * 1024;
export const defaultWarmupPolicy = { frameCount: 3, timeoutMs: 5_000 };
const initialisationWarmup = { frameCount: 60, timeoutMs: 8_000 };
const hashFromStart = { enabled: true, firstReportFrame: 0 };
const noHash = { enabled: false, firstReportFrame: 0 };

/** Every console that can be played together, each with the one core for it. */
export const desktopNetplayControllerRuntimePolicies: readonly DesktopNetplayControllerRuntimePolicy[] =
  [
    createPolicy("nes", "fceumm", 16, { startupWarmup: initialisationWarmup }),
    createPolicy("snes", "snes9x", 16, { stateHash: hashFromStart }),
    createPolicy("n64", "mupen64plus-next", 100, { startupWarmup: initialisationWarmup }),
    createPolicy("genesis", "genesis-plus-gx", 16, { startupWarmup: initialisationWarmup }),
    createPolicy("sms", "genesis-plus-gx", 16, { startupWarmup: initialisationWarmup }),
    createPolicy("ps1", "swanstation", 64, { systemDataHashRequired: true }),
    createPolicy("dreamcast", "flycast", 64, { systemDataHashRequired: true }),
    createPolicy("gamecube", "dolphin", 100, { systemDataHashRequired: true }),
  ];

function createPolicy(
  platformId: PlatformId,
  coreId: CoreId,
  maxSnapshotMebibytes: number,
  differences: Partial<DesktopNetplayControllerRuntimePolicy>,
): DesktopNetplayControllerRuntimePolicy {
  return {
    coreId,
    platformId,
    maxSnapshotBytes: maxSnapshotMebibytes * mebibyte,
    postLoadSnapshotValidation: true,
    stateFormat: resolveNetplayStateFormat({ coreId, platformId }),
    stateHash: noHash,
    startupWarmup: defaultWarmupPolicy,
    systemDataHashRequired: false,
    ...differences,
  };
}

export function resolveNetplayStateFormat({
  coreId,
  platformId,
}: NetplayCoreIdentity): NetplayStateFormat {
  const writer =
    coreId === "snes9x" && platformId === "snes" ? "s9x-freeze-stream" : "libretro-serialize";
  return `${coreId}:${platformId}:${writer}-v1`;
}

export function createDesktopNetplayCorePolicyKey(identity: NetplayCoreIdentity): string {
  return `${identity.platformId}:${identity.coreId}`;
}

const policyByKey = new Map(
  desktopNetplayControllerRuntimePolicies.map((policy) => [
    createDesktopNetplayCorePolicyKey(policy),
    policy,
  ]),
);

export function resolveDesktopNetplayControllerRuntimePolicy(
  identity: NetplayCoreIdentity,
): DesktopNetplayControllerRuntimePolicy | null {
  return policyByKey.get(createDesktopNetplayCorePolicyKey(identity)) ?? null;
}

export const controllerNetplayUnsupportedReason =
  "Controller netplay is not supported by this core.";

export function requireDesktopNetplayControllerRuntimePolicy(
  identity: NetplayCoreIdentity,
): DesktopNetplayControllerRuntimePolicy {
  const policy = resolveDesktopNetplayControllerRuntimePolicy(identity);
  if (!policy) throw new Error(controllerNetplayUnsupportedReason);
  return policy;
}
