/*
 * Decides from the core id alone whether a session's save states can be used. Only "panda3ds" is
 * refused, with a message for the user; any other core, and even no session at all, counts as
 * available.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";

const panda3dsSaveStateUnavailableMessage =
  "Nintendo 3DS quick saves are not available on Mac yet. The game's normal save system still works.";

export interface SaveStateAvailability {
  available: boolean;
  message?: string;
}

export function resolveSaveStateAvailabilityForSession(
  session: Pick<RunnerActiveSession, "coreId"> | undefined,
): SaveStateAvailability {
  return session?.coreId === "panda3ds"
    ? { available: false, message: panda3dsSaveStateUnavailableMessage }
    : { available: true };
}

export function areSaveStatesAvailableForSession(
  session: Pick<RunnerActiveSession, "coreId"> | undefined,
): boolean {
  return resolveSaveStateAvailabilityForSession(session).available;
}
