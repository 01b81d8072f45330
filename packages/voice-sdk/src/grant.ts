import type { NetplayVoiceGrant } from "@retrovane/shared/netplay";

/** Lets one player into a voice room. As it comes from outside, any member may be wrong. */
export type VoiceJoinGrant = Omit<NetplayVoiceGrant, "provider"> & { provider: string };

export type VoiceGrantRejection =
  "unsupportedProvider" | "missingRoom" | "missingParticipantGrant" | "invalidExpiration";

export function validateVoiceJoinGrant(
  grant: VoiceJoinGrant,
): { ok: true } | { ok: false; reason: VoiceGrantRejection } {
  const { expiresAt, livekitRoomName, participantIdentity, provider, serverUrl, token } = grant;
  if (provider !== "livekit") return { ok: false, reason: "unsupportedProvider" };
  if (!grant.voiceRoomId || !livekitRoomName || !serverUrl) {
    return { ok: false, reason: "missingRoom" };
  }
  if (!participantIdentity || !token) return { ok: false, reason: "missingParticipantGrant" };
  if (Number.isNaN(Date.parse(expiresAt))) return { ok: false, reason: "invalidExpiration" };
  return { ok: true };
}

/** Says who is let in where. A new token for the same place has the same signature. */
export function createVoiceGrantSignature(grant: VoiceJoinGrant): string {
  const { livekitRoomName, participantIdentity, provider, serverUrl, voiceRoomId } = grant;
  return [provider, serverUrl, livekitRoomName, participantIdentity, voiceRoomId].join(":");
}

const longestLeadMs = 60_000;
const shortestLeadMs = 15_000;

/** When a new token is to be asked for: well before this one ends. */
export function findTokenRefreshTime({ expiresAt }: VoiceJoinGrant, nowMs: number): number {
  const expiresAtMs = Date.parse(expiresAt);
  const halfLifeMs = Math.floor(Math.max(0, expiresAtMs - nowMs) / 2);
  const leadMs = Math.max(shortestLeadMs, Math.min(longestLeadMs, halfLifeMs));
  return Math.max(nowMs, expiresAtMs - leadMs);
}
