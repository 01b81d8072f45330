/*
 * Asks the shared netplay rules whether a core can play in a mode, and turns a refusal into an
 * error. Joining has a check before that: a room hosted on Android needs a switch in the
 * environment, and with it on the shared rules still have their say.
 */
import {
  type NetplayCoreIdentity,
  type NetplayModeSupport,
  type NetplayRoom,
  type NetplaySessionMode,
  resolveCreateNetplayModeSupport,
  resolveJoinNetplayModeSupport,
} from "@retrovane/shared/netplay";

/** Refuses what this build can't play together. */
export class DesktopNetplayModeGuard {
  constructor(private readonly environment: NodeJS.ProcessEnv = process.env) {}

  assertCreateSupported({
    mode,
    ...identity
  }: NetplayCoreIdentity & { mode: NetplaySessionMode | null }): void {
    assertSupported(resolveCreateNetplayModeSupport(identity, mode));
  }

  assertJoinSupported({ room, ...identity }: NetplayCoreIdentity & { room: NetplayRoom }): void {
    if (room.session.hostClientKind === "android" && !this.isCrossPlatformEnabled()) {
      throw new Error(
        "Desktop cannot join Android-hosted netplay yet. Use Desktop-to-Desktop for now.",
      );
    }
    assertSupported(resolveJoinNetplayModeSupport(identity, room.session));
  }

  /**
   * Blanks and case don't matter, so " XPlat-Enable " turns it on, while "yes" doesn't.
   */
  private isCrossPlatformEnabled(): boolean {
    const { RETROVANE_DESKTOP_ENABLE_CROSS_PLATFORM_NETPLAY: value = "" } = this.environment;
    return value.trim().toLowerCase() === "xplat-enable";
  }
}

/**
 * The general sentence appears only when the rules give no reason.
 */
function assertSupported({ reason, supported }: NetplayModeSupport): void {
  if (!supported) throw new Error(reason ?? "This netplay mode is not supported.");
}
