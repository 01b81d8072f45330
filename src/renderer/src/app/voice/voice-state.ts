/*
 * Describes the voice chat as screens see it, and gives the state to begin with: idle, no room
 * requested, neither muted nor deafened, and no reason for being unavailable.
 */
import type { VoiceConnectionStatus } from "@retrovane/voice-sdk";

/** What the screens show of the voice chat. */
export interface DesktopVoiceControllerState {
  active: boolean;
  connectionStatus: VoiceConnectionStatus;
  deafened: boolean;
  muted: boolean;
  roomAvailable: boolean;
  roomRequested: boolean;
  speaking: boolean;
  unavailableReason: string | null;
}

export const initialDesktopVoiceControllerState: DesktopVoiceControllerState = {
  active: false,
  connectionStatus: "idle",
  deafened: false,
  muted: false,
  roomAvailable: false,
  roomRequested: false,
  speaking: false,
  unavailableReason: null,
};
