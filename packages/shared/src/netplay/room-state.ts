import type { SaveDataMode, SaveStateSlotId } from "../emulation/index.ts";
import type { NetplayRoom, NetplayRoomStatus } from "./room.ts";
import type { NetplaySessionMode } from "./session-descriptor.ts";
import type { NetplayTransferProgress } from "./transfer-progress.ts";
import { initialNetplayVoiceGrantState, type NetplayVoiceGrantState } from "./voice.ts";

/** Where this installation stands with its room: the room's status, and what only it can know. */
export type DesktopNetplayPhase =
  "idle" | "creatingRoom" | "connecting" | NetplayRoomStatus | "stalled" | "error";

export function isActiveDesktopNetplayPhase(phase: DesktopNetplayPhase): boolean {
  return phase !== "idle" && phase !== "closed" && phase !== "error";
}

/** Replaced whole on every change. */
export interface DesktopNetplayStateSnapshot {
  errorMessage: string | null;
  inviteCode: string | null;
  localPlayerIndex: number | null;
  phase: DesktopNetplayPhase;
  role: "host" | "guest" | null;
  room: NetplayRoom | null;
  stateTransferProgress: NetplayTransferProgress | null;
  voice: NetplayVoiceGrantState;
}

export const defaultDesktopNetplayStateSnapshot: DesktopNetplayStateSnapshot = {
  errorMessage: null,
  inviteCode: null,
  localPlayerIndex: null,
  phase: "idle",
  role: null,
  room: null,
  stateTransferProgress: null,
  voice: initialNetplayVoiceGrantState,
};

/** The state in which a hosted room's game starts. */
export type DesktopNetplayStartingPoint =
  | { kind: "fresh" }
  | { kind: "netplaySlot"; slotId: SaveStateSlotId }
  | { kind: "saveStateSlot"; saveDataMode: SaveDataMode; slotId: SaveStateSlotId }
  | { entryId: string; gameId: string; kind: "libraryEntry" };

/** How a room comes about; "direct" when left out. */
export type NetplayLaunchSource = "direct" | "lobby";

export interface DesktopNetplayCreateRoomRequest {
  launchSource?: NetplayLaunchSource;
  mode: NetplaySessionMode | null;
  /** The session that the page sees running; null accepts whatever runs. */
  sessionId: string | null;
  startingPoint?: DesktopNetplayStartingPoint;
}

export interface DesktopNetplayJoinRoomRequest {
  inviteCode: string;
  launchSource?: NetplayLaunchSource;
  libraryGameId: string;
  /** A ROM received through the lobby, used in place of the library game. */
  temporaryRomFilePath?: string | null;
}
