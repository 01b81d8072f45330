/*
 * Holds the current snapshot and tells the listeners of each replacement. All changes go through
 * update, which compares by identity, so the other methods return the old object where they want
 * silence. Snapshots are copied, not altered, and a listener may therefore keep one.
 */
import {
  type DesktopNetplayStateSnapshot,
  defaultDesktopNetplayStateSnapshot as idleState,
  type NetplayRoom,
  type NetplayTransferProgress,
  type NetplayVoiceGrantState,
} from "@retrovane/shared/netplay";
import { ListenerSet } from "../../listener-set.ts";

/** What the page sees of the room that this installation is in. */
export class DesktopNetplayStateStore {
  private snapshot = idleState;
  private readonly listeners = new ListenerSet<DesktopNetplayStateSnapshot>();

  getSnapshot(): DesktopNetplayStateSnapshot {
    return this.snapshot;
  }

  subscribe(listener: (snapshot: DesktopNetplayStateSnapshot) => void): () => void {
    return this.listeners.add(listener);
  }

  /** Tells nobody when the updater returns the snapshot that it got. */
  update(
    updater: (snapshot: DesktopNetplayStateSnapshot) => DesktopNetplayStateSnapshot,
  ): DesktopNetplayStateSnapshot {
    const snapshot = updater(this.snapshot);
    if (snapshot !== this.snapshot) {
      // Stored before the listeners run, so one that calls getSnapshot already gets the new state.
      this.snapshot = snapshot;
      this.listeners.notify(snapshot);
    }
    return snapshot;
  }

  reset(): DesktopNetplayStateSnapshot {
    // The shared idle object makes a second reset in a row silent.
    return this.update(() => idleState);
  }

  setError(errorMessage: string): DesktopNetplayStateSnapshot {
    // An error starts from the idle state, so the room, its invite code and the transfer progress
    // go. The same error again, with no room, isn't told twice.
    return this.update((snapshot) =>
      snapshot.phase === "error" && snapshot.errorMessage === errorMessage && !snapshot.room
        ? snapshot
        : { ...idleState, errorMessage, phase: "error" },
    );
  }

  updateRoom(
    room: NetplayRoom,
    localPlayerIndex = this.snapshot.localPlayerIndex,
  ): DesktopNetplayStateSnapshot {
    // This makes a new object each time, so listeners hear of it even if the room is the same. The
    // room's status replaces the phase, "stalled" too, while the error message is left alone.
    return this.update((snapshot) => ({
      ...snapshot,
      inviteCode: room.inviteCode,
      localPlayerIndex,
      phase: room.status,
      room,
      stateTransferProgress: isMovingState(room) ? snapshot.stateTransferProgress : null,
    }));
  }

  /** Progress that comes when no state is on its way any more is dropped. */
  updateStateTransferProgress(progress: NetplayTransferProgress): DesktopNetplayStateSnapshot {
    // The room's status decides, not the phase: a snapshot that is "recovering" still takes
    // progress if its room is "syncingState".
    return this.update((snapshot) =>
      snapshot.room && isMovingState(snapshot.room)
        ? { ...snapshot, stateTransferProgress: progress }
        : snapshot,
    );
  }

  updateVoice(voice: NetplayVoiceGrantState): DesktopNetplayStateSnapshot {
    return this.update((snapshot) =>
      isSameVoiceState(voice, snapshot.voice) ? snapshot : { ...snapshot, voice },
    );
  }
}

/**
 * "ready" counts too, so progress survives the step from "syncingState" to "ready" and is cleared
 * at "playing".
 */
function isMovingState({ status }: NetplayRoom): boolean {
  return status === "syncingState" || status === "ready";
}

/**
 * Compared field by field, because a new object with equal contents would otherwise notify the
 * listeners. A field added to the voice state must be added here, or its changes go unseen.
 */
function isSameVoiceState(one: NetplayVoiceGrantState, other: NetplayVoiceGrantState): boolean {
  return (
    one.privateGrant === other.privateGrant &&
    one.refreshedAtEventSeq === other.refreshedAtEventSeq &&
    one.requested === other.requested &&
    one.roomAvailable === other.roomAvailable &&
    one.unavailableReason === other.unavailableReason
  );
}
