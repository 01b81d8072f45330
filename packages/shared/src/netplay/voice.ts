import type { DesktopAudioVideoSettingsSnapshot } from "../settings/index.ts";

export type NetplayVoiceMode = DesktopAudioVideoSettingsSnapshot["voice"]["mode"];

/** Whether a room or a lobby has a voice room. */
export interface NetplayVoiceView {
  status: string;
  statusDetail: string | null;
}

/** Lets one player into a voice room. The token is a credential. */
export interface NetplayVoiceGrant {
  expiresAt: string;
  livekitRoomName: string;
  mode: NetplayVoiceMode;
  participantIdentity: string;
  provider: "livekit";
  serverUrl: string;
  token: string;
  voiceRoomId: string;
}

export interface NetplayVoiceGrantState {
  privateGrant: NetplayVoiceGrant | null;
  refreshedAtEventSeq: number | null;
  requested: boolean;
  roomAvailable: boolean;
  unavailableReason: string | null;
}

export const initialNetplayVoiceGrantState: NetplayVoiceGrantState = {
  privateGrant: null,
  refreshedAtEventSeq: null,
  requested: false,
  roomAvailable: false,
  unavailableReason: null,
};
