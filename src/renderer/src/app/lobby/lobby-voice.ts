/*
 * Translates the state of the voice controller into what the lobby shows: one function for a
 * player's card, one for the lobby as a whole. Both check conditions in turn and return at the
 * first that holds, so the order of the checks is the order of importance. They read the same
 * state but can differ, because a card looks at the connection only while no room is available.
 */
import type { DesktopVoiceControllerState } from "../voice/voice-state.ts";

type VoiceIcon = "mic" | "micOff" | "volume" | "volumeOff";

/** What a player's card shows and offers of their voice. */
export interface LobbyPlayerVoicePresentation {
  avatar: "speaking" | "muted" | "unavailable" | "idle";
  button?: { active: boolean; disabled: boolean; icon: VoiceIcon; title: string };
  label: string;
}

interface VoicePlayer {
  isConnected: boolean;
  isLocal: boolean;
  /** By the local player. */
  isMuted: boolean;
}

/**
 * Tells a room that will not come from one that is still starting.
 */
function isUnavailable({ connectionStatus, unavailableReason }: DesktopVoiceControllerState) {
  return unavailableReason !== null || connectionStatus === "failed";
}

export function createLobbyPlayerVoicePresentation(
  { isConnected, isLocal, isMuted }: VoicePlayer,
  voice: DesktopVoiceControllerState,
): LobbyPlayerVoicePresentation {
  if (!voice.roomRequested) return { avatar: "unavailable", label: "Voice off" };
  // Neither this case nor the one above offers a button, as there is no voice room to mute
  // anything in.
  if (!voice.roomAvailable) {
    return isUnavailable(voice)
      ? { avatar: "unavailable", label: "Voice unavailable" }
      : { avatar: "idle", label: "Voice starting" };
  }
  // The local player mutes a microphone, others are muted by their sound, hence the different
  // icons.
  const offIcon = isLocal ? "micOff" : "volumeOff";
  if (!isConnected) {
    const title = "This player is not connected.";
    const button = { active: false, disabled: true, icon: offIcon, title } as const;
    return { avatar: "unavailable", button, label: "Player away" };
  }
  // Comes before the check for speaking, so a muted player whose speaking flag is still set reads
  // "Mic muted".
  if (isLocal && voice.muted) {
    const title = "Unmute your microphone";
    const button = { active: true, disabled: false, icon: offIcon, title } as const;
    return { avatar: "muted", button, label: "Mic muted" };
  }
  if (isLocal) {
    const title = "Mute your microphone";
    const button = { active: false, disabled: false, icon: "mic", title } as const;
    return voice.speaking
      ? { avatar: "speaking", button, label: "Speaking" }
      : { avatar: "idle", button, label: "Mic ready" };
  }
  // Comes before the player's own mute: with all playback off, changing one player would make no
  // audible difference, so the button is disabled.
  if (voice.deafened) {
    const title = "Playback is muted for all players.";
    const button = { active: true, disabled: true, icon: offIcon, title } as const;
    return { avatar: "muted", button, label: "Playback muted" };
  }
  if (isMuted) {
    const title = "Hear this player";
    const button = { active: true, disabled: false, icon: offIcon, title } as const;
    return { avatar: "muted", button, label: "Player muted" };
  }
  const title = "Mute this player";
  const button = { active: false, disabled: false, icon: "volume", title } as const;
  // Never "speaking": that flag is read for the local player only.
  return { avatar: "idle", button, label: "Voice audible" };
}

export function createMultiplayerLobbyVoiceStatus(voice: DesktopVoiceControllerState): {
  icon: VoiceIcon;
  label: string;
} {
  const { connectionStatus: status, deafened, muted, roomAvailable, roomRequested } = voice;
  if (!roomRequested) return { icon: "micOff", label: "Voice off" };
  // A failed connection counts even when the room is available, but a reason for unavailability
  // counts only while it is not.
  if (status === "failed" || (!roomAvailable && isUnavailable(voice))) {
    return { icon: "micOff", label: "Voice unavailable" };
  }
  if (!roomAvailable) return { icon: "micOff", label: "Voice starting" };
  // The room exists, but this computer has not connected to it yet.
  if (status !== "connected") return { icon: "mic", label: "Voice starting" };
  const micIcon = muted ? "micOff" : "mic";
  // With both deafened and muted set, the icon shows the deafening.
  return { icon: deafened ? "volumeOff" : micIcon, label: "Voice live" };
}
