/*
 * Pure functions that turn a snapshot or phase into the next one, from heartbeat health, a lost
 * connection or a regained one, and that translate a phase for the heartbeat. None changes its
 * argument.
 */
import type { NetplayHeartbeatHealth, NetplayHeartbeatRuntimeState } from "@retrovane/netplay-sdk";
import {
  type DesktopNetplayPhase,
  type DesktopNetplayStateSnapshot,
  isActiveDesktopNetplayPhase,
} from "@retrovane/shared/netplay";

// What the connection's fate makes of the phase. A room's own records set it otherwise.

export function resolveDesktopNetplayHealthPhase(
  snapshot: DesktopNetplayStateSnapshot,
  health: NetplayHeartbeatHealth,
): DesktopNetplayStateSnapshot {
  if (health === "stale" && snapshot.phase === "playing") return { ...snapshot, phase: "stalled" };
  if (health === "fresh" && snapshot.phase === "stalled") return { ...snapshot, phase: "playing" };
  // The very same object comes back, so an update of the state store with it tells no listener.
  return snapshot;
}

export function resolveDesktopNetplayRecoveryPhase(
  snapshot: DesktopNetplayStateSnapshot,
  errorMessage = snapshot.errorMessage,
): DesktopNetplayStateSnapshot {
  // A room that isn't active can't be recovered, so its snapshot stays as it is. Without a given
  // message the earlier one is kept.
  return isActiveDesktopNetplayPhase(snapshot.phase)
    ? { ...snapshot, errorMessage, phase: "recovering" }
    : snapshot;
}

/** What the relay has told since keeps its phase, also that it waits for the other player. */
export function resolveDesktopNetplayReconnectedPhase(
  snapshot: DesktopNetplayStateSnapshot,
): DesktopNetplayStateSnapshot {
  const { phase, room } = snapshot;
  // "recovering" with a room that is "playing", or with no room, becomes "checkingCompatibility";
  // with a room that is itself "recovering" it stays.
  const isOver = phase === "recovering" && room?.status !== "recovering";
  return { ...snapshot, errorMessage: null, phase: isOver ? "checkingCompatibility" : phase };
}

/**
 * The Record type demands an entry for each phase, so a new phase doesn't compile until it is
 * given one here.
 */
const runtimeStates: Record<DesktopNetplayPhase, NetplayHeartbeatRuntimeState> = {
  checkingCompatibility: "checkingCompatibility",
  closed: "disconnected",
  connecting: "connected",
  creatingRoom: "connected",
  error: "disconnected",
  idle: "connected",
  paused: "paused",
  playing: "playing",
  ready: "ready",
  recovering: "reconnecting",
  stalled: "playing",
  syncingState: "syncing",
  waitingForGuest: "connected",
};

export function resolveDesktopNetplayHeartbeatRuntimeState(
  phase: DesktopNetplayPhase,
): NetplayHeartbeatRuntimeState {
  return runtimeStates[phase];
}
