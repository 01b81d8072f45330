import type { NetplayVoiceMode } from "@retrovane/shared/netplay";
import { toUnitRange } from "./unit-range.ts";

/** How the player's own microphone and the others' voices are set. */
export interface VoiceControlState {
  deafened: boolean;
  inputLevel: number;
  mode: NetplayVoiceMode;
  muted: boolean;
  pushToTalkHeld: boolean;
  /** How loud a voice must be. */
  threshold: number;
  /** Until then somebody who pauses between two words still counts as speaking. */
  voiceActivationReleaseAtMs: number | null;
}

export const defaultVoiceControlState: VoiceControlState = {
  deafened: false,
  inputLevel: 0,
  mode: "voiceActivation",
  muted: false,
  pushToTalkHeld: false,
  threshold: 0.2, // in a room the user's settings count (`audio-video-settings.ts`)
  voiceActivationReleaseAtMs: null,
};

const releaseDelayMs = 1_000;

export function withInputLevel(
  controls: VoiceControlState,
  inputLevel: number,
  nowMs: number,
): VoiceControlState {
  const level = toUnitRange(inputLevel);
  const { threshold, voiceActivationReleaseAtMs: releaseAtMs } = controls;
  const isHeld = releaseAtMs !== null && nowMs < releaseAtMs;
  const keptReleaseAtMs = isHeld ? releaseAtMs : null;
  return {
    ...controls,
    inputLevel: level,
    voiceActivationReleaseAtMs: level >= threshold ? nowMs + releaseDelayMs : keptReleaseAtMs,
  };
}

export interface VoicePublishDecision {
  shouldPublishMicrophone: boolean;
  /** Whether a voice is heard, sent or not. */
  speaking: boolean;
}

export function decideVoicePublishing(
  controls: VoiceControlState,
  nowMs: number,
): VoicePublishDecision {
  const { inputLevel, mode, muted, pushToTalkHeld, threshold } = controls;
  const { voiceActivationReleaseAtMs: releaseAtMs } = controls;
  const speaking = inputLevel >= threshold || (releaseAtMs !== null && nowMs < releaseAtMs);
  // Who has unmuted after being muted on join speaks as with voice activation.
  const isOpen = mode === "pushToTalk" ? pushToTalkHeld : speaking;
  return { shouldPublishMicrophone: !muted && isOpen, speaking };
}
