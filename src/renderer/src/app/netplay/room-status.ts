/*
 * Turns a netplay snapshot into what the pause menu shows of the room: one sentence with a title
 * and tone, and a row of short figures. For the sentence a pause comes first, then a broken
 * connection, then the room's own status. Both outputs count players by the same rule, occupied
 * and connected, and both take the transfer's progress from the same helper. Nothing is stored
 * here, so equal snapshots give equal texts.
 */
import type { DesktopNetplayStateSnapshot, NetplayRoom } from "@retrovane/shared/netplay";
import { isActiveDesktopNetplayPhase } from "@retrovane/shared/netplay";
import type { SharedRoomStatus } from "../pause-menu/shared-room.ts";
import type { DesktopVoiceControllerState } from "../voice/voice-state.ts";
import { describeStateTransfer } from "./state-transfer-texts.ts";

type Details = NonNullable<SharedRoomStatus["details"]>;
type Detail = Details[number];
type Snapshot = DesktopNetplayStateSnapshot;

type RoomVoice = Pick<DesktopVoiceControllerState, "connectionStatus" | "muted" | "roomAvailable">;

/** How the room is doing, in a sentence. */
export function resolvePauseMenuStatusStrip(snapshot: Snapshot): SharedRoomStatus | undefined {
  const { localPlayerIndex, phase, room, stateTransferProgress } = snapshot;
  if (!room || !isActiveDesktopNetplayPhase(phase)) return undefined;
  // Comes before the check for a lost connection, so a paused room names who paused even while the
  // line is recovering.
  if (room.pause) return describePause(room.pause, localPlayerIndex);
  // The local phase and the room's status can each report the interruption, and either is enough.
  if (phase === "recovering" || phase === "stalled" || room.status === "recovering") {
    return {
      message: "Connection interrupted. Trying to reconnect.",
      title: "Multiplayer recovering",
      tone: "warning",
    };
  }
  const players = describePlayers(room, localPlayerIndex);
  switch (room.status) {
    case "waitingForGuest":
      return {
        message: "Waiting for Player 2 to join.",
        title: "Multiplayer room open",
        tone: "neutral",
      };
    case "checkingCompatibility":
      return {
        message: "Checking ROM and core compatibility.",
        title: "Multiplayer setup",
        tone: "neutral",
      };
    case "syncingState":
      return {
        message: describeStateTransfer(stateTransferProgress).shortMessage,
        title: "Multiplayer setup",
        tone: "neutral",
      };
    case "ready":
      return { message: players, title: "Players ready", tone: "active" };
    case "playing":
      return { message: `${players} / Synced`, title: "Multiplayer active", tone: "active" };
    case "paused":
      return {
        message: "Waiting for both players to resume.",
        title: "Multiplayer paused",
        tone: "paused",
      };
    case "closed":
      return undefined;
  }
}

/** The figures below the sentence. */
export function describeRoomDetails(
  { room, stateTransferProgress }: Snapshot,
  voice: RoomVoice,
  averageFrameRate: number | undefined,
): Details | undefined {
  if (!room) return undefined;
  // Counts the local player too, unlike the sentence, which lists the others.
  const playerCount = listConnectedPlayers(room).length;
  return [
    {
      label: "Players",
      tone: playerCount >= room.maxPlayers ? "active" : "warning",
      value: `${playerCount}/${room.maxPlayers}`,
    },
    { label: "Voice", ...describeVoice(voice) },
    { label: "Sync", ...describeSync(room.status, stateTransferProgress) },
    ...(averageFrameRate === undefined ? [] : [describeFrameRate(averageFrameRate)]),
  ];
}

/**
 * Keyed by plain strings, so that a reason without an entry, such as "menu", falls through to the
 * general advice.
 */
const pauseAdvice: Record<string, string> = {
  backgrounded: "They left the app or minimized it. Please stand by.",
  connectionLost: "Their connection is recovering. Please stand by.",
};

function describePause(
  { holders, reason, requestedByPlayerIndex }: NonNullable<NetplayRoom["pause"]>,
  localPlayerIndex: number | null,
): SharedRoomStatus {
  const indexes = holders.map(({ playerIndex }) => playerIndex);
  // Without holders the requester is taken as the owner. The set removes a player who holds the
  // pause twice, and sorting makes the names independent of the order in which the holders came: 1
  // and 0 give "Player 1 and Player 2" to an onlooker.
  const owners = [...new Set(indexes.length > 0 ? indexes : [requestedByPlayerIndex])].toSorted(
    (one, other) => one - other,
  );
  const names = namePlayers(owners, localPlayerIndex);
  // Prefers somebody else's hold, as the advice tells about the others. With no holders this is
  // undefined, and the reason of the pause itself decides.
  const holder = holders.find(({ playerIndex }) => playerIndex !== localPlayerIndex) ?? holders[0];
  // A local player who is among the owners gets the advice to close the menu, even if others hold
  // the pause as well.
  const isOwn = localPlayerIndex !== null && owners.includes(localPlayerIndex);
  const advice = isOwn
    ? "Close the menu when ready."
    : (pauseAdvice[holder?.reason ?? reason] ?? "Please stand by.");
  return {
    message: `${names === "you" ? "You" : names} paused. ${advice}`,
    title: "Multiplayer paused",
    tone: "paused",
  };
}

function describePlayers(room: NetplayRoom, localPlayerIndex: number | null): string {
  // With a null local index nobody is left out, and the text then lists all connected players
  // without a "You are" part.
  const others = listConnectedPlayers(room).filter(
    ({ playerIndex }) => playerIndex !== localPlayerIndex,
  );
  // Called without the local index, so the names are all numbers and "you" can't appear.
  const names = namePlayers(others.map(({ playerIndex }) => playerIndex));
  const peers = others.length > 0 ? `${names} connected` : "Waiting for peer";
  return localPlayerIndex === null ? peers : `You are Player ${localPlayerIndex + 1} / ${peers}`;
}

function listConnectedPlayers({ players }: NetplayRoom) {
  return players.filter(({ occupied, status }) => occupied && status === "connected");
}

/**
 * Indexes count from 0 and names from 1. For 0, 1 and 2 with local index 0 the result is "you,
 * Player 2 and Player 3".
 */
function namePlayers(indexes: readonly number[], localPlayerIndex: number | null = null): string {
  const names = indexes.map((index) =>
    index === localPlayerIndex ? "you" : `Player ${index + 1}`,
  );
  // Takes the last name off the list, so the length tested next is that of the names before it:
  // zero means a single name, which needs no "and".
  const last = names.pop() ?? "the room";
  return names.length > 0 ? `${names.join(", ")} and ${last}` : last;
}

function describeVoice({ connectionStatus, muted, roomAvailable }: RoomVoice) {
  // Without a voice room the connection's status means nothing to the player, so it isn't looked
  // at.
  if (!roomAvailable) return { tone: "neutral", value: "Off" } as const;
  switch (connectionStatus) {
    case "connected":
      return muted
        ? ({ tone: "paused", value: "Muted" } as const)
        : ({ tone: "active", value: "Live" } as const);
    case "connecting":
    case "reconnecting":
      return { tone: "warning", value: "Connecting" } as const;
    case "failed":
    case "disconnected":
      return { tone: "warning", value: "Offline" } as const;
    case "idle":
      return { tone: "neutral", value: "Ready" } as const;
  }
}

function describeSync(
  status: NetplayRoom["status"],
  progress: Snapshot["stateTransferProgress"],
): Pick<Detail, "tone" | "value"> {
  switch (status) {
    case "playing":
      return { tone: "active", value: "Synced" };
    case "paused":
      return { tone: "paused", value: "Paused" };
    case "recovering":
      return { tone: "warning", value: "Recovering" };
    case "waitingForGuest":
      return { tone: "neutral", value: "Waiting" };
    case "closed":
      return { tone: "neutral", value: "Ended" };
    // Covers the statuses of the setup, including "ready". The percentage exists only for a state
    // snapshot's transfer; otherwise the figure reads "Starting".
    default:
      return { tone: "neutral", value: describeStateTransfer(progress).percent ?? "Starting" };
  }
}

function describeFrameRate(averageFrameRate: number): Detail {
  // Compares the measured rate, not the rounded one: 49.6 is shown as "50" yet stays "neutral",
  // and 39.6 is shown as "40" with a "warning".
  const isSmooth = averageFrameRate >= 50;
  return {
    label: "FPS",
    tone: isSmooth ? "active" : averageFrameRate >= 40 ? "neutral" : "warning",
    value: String(Math.round(averageFrameRate)),
  };
}
