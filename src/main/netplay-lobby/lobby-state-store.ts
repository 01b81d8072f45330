/*
 * Holds the snapshot of the lobby that the page is shown, and works out what survives when a new
 * lobby state arrives. Each change goes through `update`, which replaces the snapshot and then
 * notifies the listeners. `applyLobbyState` merges the client's state into the previous snapshot
 * and drops local choices and transfers that no longer apply. The functions below the class decide
 * when a transfer is over and how two progress reports of it are combined.
 */
import type { NetplayLobbyClientState } from "@retrovane/netplay-sdk";
import {
  type DesktopNetplayLobbyPhase,
  type DesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayLobbyStateSnapshot,
  type NetplayLobby,
  type NetplayTransferProgress,
} from "@retrovane/shared/netplay";
import { ListenerSet } from "../listener-set.ts";

type Snapshot = DesktopNetplayLobbyStateSnapshot;

/** What the page sees of the lobby. Everybody who listens hears of each change. */
export class DesktopNetplayLobbyStateStore {
  /**
   * Starts as the shared default object, so an updater must return a new object and not alter the
   * one it gets.
   */
  private snapshot = defaultDesktopNetplayLobbyStateSnapshot;
  private readonly listeners = new ListenerSet<Snapshot>();

  getSnapshot(): Snapshot {
    return this.snapshot;
  }

  subscribe(listener: (snapshot: Snapshot) => void): () => void {
    return this.listeners.add(listener);
  }

  update(updater: (snapshot: Snapshot) => Snapshot): Snapshot {
    // Stored before the listeners are told, so that `getSnapshot` inside a listener already gives
    // the new one.
    this.snapshot = updater(this.snapshot);
    this.listeners.notify(this.snapshot);
    return this.snapshot;
  }

  /** As for a fresh lobby. */
  reset(phase: DesktopNetplayLobbyPhase, errorMessage: string | null = null): Snapshot {
    return this.update(() => ({ ...defaultDesktopNetplayLobbyStateSnapshot, errorMessage, phase }));
  }

  /** What only this installation knows of the selected game stays until another is selected. */
  applyLobbyState(state: NetplayLobbyClientState, phase: DesktopNetplayLobbyPhase): Snapshot {
    const { assignedPlayerIndex, chatMessages, connected, lobby, voice } = state;
    // Closing ends any transfer. Otherwise a complete one stays on show, and an unfinished one
    // goes as soon as its receivers have the game.
    const isOver = (transfer: NetplayTransferProgress) =>
      phase === "closed" || (transfer.phase !== "complete" && isGameReceived(transfer.role, state));
    // The order of the spreads matters: the resets must override `previous`, and the fields of the
    // new state come last. A condition that doesn't hold spreads null or false, which adds
    // nothing. A lobby that becomes null after a game was selected also counts as another
    // selection.
    return this.update((previous) => ({
      ...previous,
      ...(previous.transferProgress && isOver(previous.transferProgress) && nothingTransferred),
      ...(findProposalId(lobby) !== findProposalId(previous.lobby) && nothingSelected),
      assignedPlayerIndex,
      chatMessages,
      connected,
      errorMessage: state.lastError?.message ?? null,
      inviteCode: lobby?.inviteCode ?? previous.inviteCode,
      lobby,
      phase,
      reconnectTicketAvailable: state.reconnectTicket !== null,
      voice,
    }));
  }
}

const nothingTransferred = { transferProgress: null };

const nothingSelected = {
  ...nothingTransferred,
  selectedGameMetadata: null,
  selectedLocalLibraryGameId: null,
  selectedStartingPoint: defaultDesktopNetplayLobbyStateSnapshot.selectedStartingPoint,
  selectedTemporaryRomFilePath: null,
};

/** Everybody who should get the selected game has it, from wherever. */
export function isGameReceived(
  role: NetplayTransferProgress["role"],
  { assignedPlayerIndex, lobby }: NetplayLobbyClientState,
): boolean {
  if (!lobby) return true;
  // For a download the receiver is this player, for an upload everybody else. With player 0
  // uploading, players 1 and 2 are receivers and 0 is not.
  const isReceiver = (playerIndex: number) =>
    (playerIndex === assignedPlayerIndex) === (role === "download");
  // "notReady" counts too, so having the game is not the same as being ready. Readiness for an
  // earlier proposal doesn't count.
  const hasGame = (playerIndex: number) =>
    lobby.gameReadiness?.some(
      (it) =>
        it.playerIndex === playerIndex &&
        it.proposalId === lobby.selectedGame?.proposalId &&
        (it.status === "ready" || it.status === "notReady"),
    );
  // Empty seats are skipped, so with nobody to receive the game the answer is true.
  return lobby.players.every(
    ({ occupied, playerIndex }) => !occupied || !isReceiver(playerIndex) || hasGame(playerIndex),
  );
}

function findProposalId(lobby: NetplayLobby | null): string | undefined {
  return lobby?.selectedGame?.proposalId;
}

export function sameTransferProgressStream(
  previous: NetplayTransferProgress | null,
  next: NetplayTransferProgress,
): boolean {
  // Without a previous progress each name compares undefined with a value, which gives false.
  return (["transferId", "proposalId", "purpose", "role"] as const).every(
    (name) => previous?.[name] === next[name],
  );
}

/** The progress of one transfer never goes back, and a finished one stays finished. */
export function resolveStableTransferProgress(
  previous: NetplayTransferProgress | null,
  next: NetplayTransferProgress,
): NetplayTransferProgress {
  // A failure is let through before the checks below, so it replaces even a complete transfer.
  if (!previous || !sameTransferProgressStream(previous, next) || next.phase === "failed") {
    return next;
  }
  if (previous.phase === "complete") return previous;
  if (next.phase === "complete") {
    return { ...next, bytesComplete: next.bytesTotal, percentComplete: 1 };
  }
  // After 4 bytes a late report of 3 still shows 4, while the phase and the chunk are those of the
  // later report.
  return {
    ...next,
    bytesComplete: Math.max(previous.bytesComplete, next.bytesComplete),
    percentComplete: Math.max(previous.percentComplete, next.percentComplete),
  };
}
