/*
 * Describes the running game, the netplay room and the lobby on the process-wide scope, from which
 * later reports take it. Each update function picks fields out of a state snapshot inside a
 * callback for describeProcess, so nothing is built while reporting is off. The three use
 * different context and tag names and can therefore be called in any order. Ids of sessions, rooms
 * and lobbies go in as hashes.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type {
  DesktopNetplayLobbyStateSnapshot,
  DesktopNetplayStateSnapshot,
  NetplayVoiceGrantState,
} from "@retrovane/shared/netplay";
import { describeProcess } from "./crash-reporting.ts";
import { hashIdentifier } from "./hash-identifier.ts";

// What later reports tell about the game, the room and the lobby at that time.

export function updateDesktopSentryRunnerScope(status: RunnerStatusSnapshot): void {
  // The callback may run only after the client has loaded and reads the session's fields then, so
  // a snapshot must not be altered once it was passed in.
  const { activeSession, phase, supportedPlatformIds } = status;
  describeProcess(() => ({
    contexts: {
      desktop_runner: {
        active: activeSession !== null,
        coreId: activeSession?.coreId ?? null,
        phase,
        platformId: activeSession?.platformId ?? null,
        runState: activeSession?.runState ?? null,
        sessionIdHash: hashIdentifier(activeSession?.sessionId),
        supportedPlatformCount: supportedPlatformIds.length,
      },
    },
    tags: {
      "retrovane.runner.core_id": activeSession?.coreId,
      "retrovane.runner.phase": phase,
      "retrovane.runner.platform_id": activeSession?.platformId,
    },
  }));
}

export function updateDesktopSentryNetplayScope(state: DesktopNetplayStateSnapshot): void {
  const { localPlayerIndex, phase, role, room, stateTransferProgress, voice } = state;
  // Without a room its fields are null, and so is the hash, since hashIdentifier returns null for
  // a missing id. Phase and role come from the state itself and are given either way.
  describeProcess(() => ({
    contexts: {
      desktop_netplay: {
        eventSeq: room?.eventSeq ?? null,
        localPlayerIndex,
        phase,
        role,
        roomEpoch: room?.roomEpoch ?? null,
        roomIdHash: hashIdentifier(room?.roomId),
        sessionEpoch: room?.sessionEpoch ?? null,
        stateTransferPhase: stateTransferProgress?.phase ?? null,
        status: room?.status ?? null,
        voice: describeVoice(voice),
      },
    },
    tags: {
      "retrovane.netplay.phase": phase,
      "retrovane.netplay.player_index": localPlayerIndex,
      "retrovane.netplay.role": role,
      "retrovane.netplay.voice_live": voice.roomAvailable,
      "retrovane.netplay.voice_requested": voice.requested,
    },
  }));
}

export function updateDesktopSentryLobbyScope(state: DesktopNetplayLobbyStateSnapshot): void {
  const { assignedPlayerIndex, connected, lobby, phase, transferProgress, voice } = state;
  // Of the players only occupied places count: four entries with two occupied give 2. Without a
  // lobby both counts are 0, the same as for an empty one, so it is the null status that tells the
  // two apart.
  describeProcess(() => ({
    contexts: {
      desktop_netplay_lobby: {
        assignedPlayerIndex,
        connected,
        eventSeq: lobby?.eventSeq ?? null,
        gameReadinessCount: lobby?.gameReadiness?.length ?? 0,
        lobbyEpoch: lobby?.lobbyEpoch ?? null,
        lobbyIdHash: hashIdentifier(lobby?.lobbyId),
        pendingLaunchStatus: lobby?.pendingLaunch?.status ?? null,
        phase,
        playerCount: lobby?.players.filter(({ occupied }) => occupied).length ?? 0,
        reconnectTicketAvailable: state.reconnectTicketAvailable,
        selectedGameSystemId: lobby?.selectedGame?.game.systemId ?? null,
        status: lobby?.status ?? null,
        transferPhase: transferProgress?.phase ?? null,
        voice: describeVoice(voice),
      },
    },
    tags: {
      "retrovane.lobby.connected": connected,
      "retrovane.lobby.phase": phase,
      "retrovane.lobby.player_index": assignedPlayerIndex,
      "retrovane.lobby.voice_live": voice.roomAvailable,
      "retrovane.lobby.voice_requested": voice.requested,
    },
  }));
}

/** The grant itself is a credential. */
function describeVoice({ requested, roomAvailable, unavailableReason }: NetplayVoiceGrantState) {
  // The fields are named one by one rather than spread, so one that is added to the grant later
  // stays out of reports until it is listed here.
  return { requested, roomAvailable, unavailableReason };
}
