/*
 * Decides whether this build can host or join a netplay room, and gives the user a reason if it
 * can't. Both questions first normalise the mode, then gather what the core and console support
 * from the controller policies and the link cable table. Hosting needs only some support for the
 * mode, while joining also compares the room's state format or link details with it. Either way
 * the result is built from the reason alone.
 */
import {
  controllerNetplayUnsupportedReason,
  createDesktopNetplayCorePolicyKey,
  type NetplayCoreIdentity,
  type NetplayStateFormat,
  resolveDesktopNetplayControllerRuntimePolicy,
} from "./core-policies.ts";
import {
  type NetplayLinkRuntime,
  type NetplaySessionDescriptor,
  type NetplaySessionMode,
  normalizeNetplaySessionMode,
} from "./session-descriptor.ts";

export interface NetplayModeSupport {
  mode: NetplaySessionMode;
  /** A sentence for the user; null when the mode is supported. */
  reason: string | null;
  supported: boolean;
}

export interface NetplayRuntimeSupport {
  controllerNetplay: boolean;
  controllerStateFormat: NetplayStateFormat | null;
  linkCable: readonly NetplayLinkRuntime[];
}

/** This build has no core that can join a link cable. */
const linkRuntimesByPolicyKey: ReadonlyMap<string, readonly NetplayLinkRuntime[]> = new Map();

/**
 * Never fails for an unknown pair: it yields false, null and an empty list, which the callers turn
 * into reasons.
 */
export function resolveNetplayRuntimeSupport(identity: NetplayCoreIdentity): NetplayRuntimeSupport {
  const policy = resolveDesktopNetplayControllerRuntimePolicy(identity);
  return {
    controllerNetplay: policy !== null,
    controllerStateFormat: policy?.stateFormat ?? null,
    linkCable: linkRuntimesByPolicyKey.get(createDesktopNetplayCorePolicyKey(identity)) ?? [],
  };
}

/** Whether this build can host a room of the mode. */
export function resolveCreateNetplayModeSupport(
  identity: NetplayCoreIdentity,
  requestedMode?: NetplaySessionMode | null,
): NetplayModeSupport {
  const mode = normalizeNetplaySessionMode(requestedMode);
  const { controllerNetplay, linkCable } = resolveNetplayRuntimeSupport(identity);
  if (mode === "controllerNetplay") {
    return answer(mode, controllerNetplay ? null : controllerNetplayUnsupportedReason);
  }
  return answer(
    mode,
    linkCable.length > 0
      ? null
      : "Link Cable netplay is not supported by this core in this Retrovane build.",
  );
}

/** Whether this build can join a room. */
export function resolveJoinNetplayModeSupport(
  identity: NetplayCoreIdentity,
  session: Pick<NetplaySessionDescriptor, "link" | "mode"> & {
    /**
     * Only the format matters here; the room's core and console are not compared with the
     * identity.
     */
    core: Pick<NetplaySessionDescriptor["core"], "stateFormat">;
  },
): NetplayModeSupport {
  const mode = normalizeNetplaySessionMode(session.mode);
  const support = resolveNetplayRuntimeSupport(identity);
  return answer(
    mode,
    mode === "controllerNetplay"
      ? findControllerObstacle(support, session.core.stateFormat)
      : findLinkObstacle(support, session.link),
  );
}

function findControllerObstacle(
  { controllerNetplay, controllerStateFormat }: NetplayRuntimeSupport,
  stateFormat: NetplayStateFormat | null | undefined,
): string | null {
  // Has to come before the format check: without a policy the own format is null, so a room
  // without a format would compare equal and pass.
  if (!controllerNetplay) return controllerNetplayUnsupportedReason;
  // Rooms of other clients may name no format.
  return (stateFormat ?? controllerStateFormat) === controllerStateFormat
    ? null
    : "This controller netplay state format is not supported by this Retrovane build.";
}

function findLinkObstacle(
  { linkCable }: NetplayRuntimeSupport,
  link: NetplayLinkRuntime | null | undefined,
): string | null {
  if (!link) return "Link Cable room is missing runtime details.";
  // All three names must match within one and the same runtime; the number of players is not
  // compared.
  const isSupported = linkCable.some(
    ({ linkProtocol, runtimeProfile, systemFamily }) =>
      linkProtocol === link.linkProtocol &&
      runtimeProfile === link.runtimeProfile &&
      systemFamily === link.systemFamily,
  );
  return isSupported ? null : "This Link Cable runtime is not supported by this Retrovane build.";
}

/**
 * Derives the flag from the reason, so the two can't contradict each other.
 */
function answer(mode: NetplaySessionMode, reason: string | null): NetplayModeSupport {
  return { mode, reason, supported: reason === null };
}
