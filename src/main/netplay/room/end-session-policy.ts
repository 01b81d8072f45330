/*
 * Turns the ways a netplay room can end into one decision: whether the running game closes too,
 * what error the user sees, and which reason the socket is closed with. Endings that depend on the
 * room's context are functions, while the fixed ones are constants. Nothing is carried out here;
 * the room's teardown acts on the result.
 */
import type { DesktopNetplayRoomContext } from "./room-context.ts";

export type DesktopNetplaySocketCloseReason =
  | "leave-room"
  | "local-session-exited"
  | "peer-exited"
  | "reconnect-exhausted"
  | "server-error"
  | "socket-closed"
  | "socket-error"
  | "startup-failed";

/** How a room ends. */
export interface DesktopNetplayEndSessionDecision {
  /** Else the game stays, paused. */
  closeRunningSession: boolean;
  /** Null when the user wanted it so. */
  errorMessage: string | null;
  socketCloseReason: DesktopNetplaySocketCloseReason;
}

export function resolveDesktopNetplayTransportFailureDecision(
  context: DesktopNetplayRoomContext,
  errorMessage: string,
  socketCloseReason: DesktopNetplaySocketCloseReason,
): DesktopNetplayEndSessionDecision {
  return {
    closeRunningSession: shouldCloseRunningNetplaySession(context),
    errorMessage,
    socketCloseReason,
  };
}

export function resolveDesktopNetplayReconnectExhaustedDecision(
  context: DesktopNetplayRoomContext,
  errorMessage: string,
): DesktopNetplayEndSessionDecision {
  // A guest's game closes here even if play never started and it wasn't launched from the lobby.
  return {
    closeRunningSession: shouldCloseRunningNetplaySession(context) || context.role === "guest",
    errorMessage: `Netplay reconnect failed: ${errorMessage}`,
    socketCloseReason: "reconnect-exhausted",
  };
}

export function resolveDesktopNetplayPeerExitedDecision(
  playerIndex: number,
): DesktopNetplayEndSessionDecision {
  // Player indexes count from zero, so index 1 is shown as "Player 2".
  return {
    closeRunningSession: true,
    errorMessage: `Player ${playerIndex + 1} left netplay.`,
    socketCloseReason: "peer-exited",
  };
}

/**
 * The game is already gone, so there is nothing left to ask to close.
 */
export const localSessionExitedDecision: DesktopNetplayEndSessionDecision = {
  closeRunningSession: false,
  errorMessage: "Multiplayer ended because the game closed.",
  socketCloseReason: "local-session-exited",
};

export const leaveRoomDecision: DesktopNetplayEndSessionDecision = {
  closeRunningSession: true,
  errorMessage: null,
  socketCloseReason: "leave-room",
};

/** A host who waits for the first guest keeps the game that was running. */
function shouldCloseRunningNetplaySession(context: DesktopNetplayRoomContext): boolean {
  // Once play has started the game closes wherever it was launched from; before that, only one
  // launched from the lobby does.
  return context.runtimeStarted || context.launchSource === "lobby";
}
