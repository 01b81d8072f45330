import type { VoiceConnectionStatus } from "@retrovane/voice-sdk";

/** What the screens show of the voice chat. */
export interface DesktopVoiceControllerState {
  active: boolean;
  connectionStatus: VoiceConnectionStatus;
  deafened: boolean;
  inputLevel: number;
  lastError: string | null;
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
  inputLevel: 0,
  lastError: null,
  muted: false,
  roomAvailable: false,
  roomRequested: false,
  speaking: false,
  unavailableReason: null,
};
