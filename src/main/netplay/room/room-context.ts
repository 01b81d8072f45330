import type { LibraryGame } from "@retrovane/shared/library";
import type { NetplayLaunchSource } from "@retrovane/shared/netplay";
import type { CoreId } from "@retrovane/shared/platform";

/** What one attempt at a room plays, and how far it has come. */
export interface DesktopNetplayRoomContext {
  readonly coreId: CoreId;
  readonly inviteCode: string;
  /** Lent for this room: nobody can go on with it later. */
  readonly isGameLent: boolean;
  readonly launchSource: NetplayLaunchSource;
  readonly libraryGame: LibraryGame;
  readonly relayBaseUrl: string;
  readonly role: "host" | "guest";
  /** Whether both have played: then the game's end keeps its last state. */
  hasPlayed: boolean;
  /** The runner's session that plays the room; null before its game is loaded. */
  netplaySessionId: string | null;
  /** Whether the players' inputs drive the game. */
  runtimeStarted: boolean;
  /** Whether the host has begun to send the state that both start from. */
  snapshotSent: boolean;
}

/** Until the relay gives out the places. */
export function resolveDesktopNetplayFallbackPlayerIndex(
  role: DesktopNetplayRoomContext["role"],
): number {
  return role === "host" ? 0 : 1;
}
