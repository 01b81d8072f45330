/*
 * Describes the voice parts of the relay's messages. In a grant only the server's address and the
 * token must be text in every case; most other members pass unchecked.
 */
import type { NetplayVoiceGrant, NetplayVoiceView } from "@retrovane/shared/netplay";
import * as v from "valibot";
import { recordOf, type Schema, unchecked } from "./schema.ts";

export const voiceView = recordOf<NetplayVoiceView>({
  status: v.string(),
  statusDetail: v.nullish(v.string()),
});

export const roomVoiceGrant = voiceGrant(v.string());
/**
 * Unlike in a room, a lobby's grant may come without `expiresAt`.
 */
export const lobbyVoiceGrant = voiceGrant(unchecked());

function voiceGrant(expiresAt: Schema<string>): Schema<NetplayVoiceGrant> {
  return recordOf<NetplayVoiceGrant>({
    expiresAt,
    livekitRoomName: unchecked(),
    mode: unchecked(),
    participantIdentity: unchecked(),
    provider: unchecked(),
    serverUrl: v.string(),
    token: v.string(),
    voiceRoomId: unchecked(),
  });
}
