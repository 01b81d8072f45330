/**
 * Whoever closes a room's socket for good gives up the place in it, except for one of these reasons:
 * then another socket takes over.
 */
export const roomReplacingReasons = ["reconnecting", "stale-connect"] as const;

/** In a lobby only these give up the place; whoever leaves otherwise is expected back. */
export const lobbyLeavingReasons = [
  "lobby-left",
  "new-lobby-session",
  "lobby-start-failed",
] as const;

export type RoomReplacingReason = (typeof roomReplacingReasons)[number];
export type LobbyLeavingReason = (typeof lobbyLeavingReasons)[number];
