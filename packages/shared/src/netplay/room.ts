import type { NetplaySessionDescriptor } from "./session-descriptor.ts";
import type { NetplayVoiceView } from "./voice.ts";

export const netplayRoomStatuses = [
  "waitingForGuest",
  "checkingCompatibility",
  "syncingState",
  "ready",
  "playing",
  "paused",
  "recovering",
  "closed",
] as const;

export type NetplayRoomStatus = (typeof netplayRoomStatuses)[number];

export interface NetplayRoomPlayer {
  /** From 1, as shown to players. */
  displayNumber: number;
  inputConnected: boolean;
  lastSeenAgeMs: number | null;
  occupied: boolean;
  /** From 0. */
  playerIndex: number;
  role: "host" | "guest";
  runtimeState: string;
  status: "connected" | "empty" | "disconnected" | "recoveryExpired";
  supportsStateFileRelay: boolean;
}

/** A pause that every player's game must reach at the same frame. */
export interface NetplayRoomPause {
  holders: { playerIndex: number; reason: string }[];
  pauseAtFrame: number;
  pausedAtFrame: number | null;
  reason: string;
  requestedByPlayerIndex: number;
  sequence: number;
  /** "pausing" while the frame lies ahead. */
  state: string;
}

export interface NetplayFrameClockView {
  canonicalFrame: number;
  nextReleaseFrame: number;
  releasedFrame?: number;
}

/** The relay's record of a room, kept as received. */
export interface NetplayRoom {
  eventSeq: number;
  frameClock: NetplayFrameClockView;
  inviteCode: string;
  maxPlayers: number;
  pause: NetplayRoomPause | null;
  players: NetplayRoomPlayer[];
  roomEpoch: number;
  roomId: string;
  session: NetplaySessionDescriptor;
  sessionEpoch: number;
  status: NetplayRoomStatus;
  voice?: NetplayVoiceView | null;
}
