/*
 * Checks what players send to a lobby before `Lobby` acts on it. The message's `type` selects the
 * schema to apply, and a chosen game must also pass the SDK's own validation.
 */
import { validateLobbyGameCandidate } from "@retrovane/netplay-sdk";
import type {
  LobbyGameCandidate,
  NetplayLobbyCapabilities,
  NetplayLobbyReadinessStatus,
} from "@retrovane/shared/netplay";
import * as v from "valibot";

export const lobbyCapabilities: v.GenericSchema<unknown, NetplayLobbyCapabilities> = v.object({
  supportsLobby: v.boolean(),
  supportsLobbyVoice: v.boolean(),
  supportsMultiGameLobby: v.boolean(),
  supportsTemporarySessionRomRelay: v.boolean(),
});

/** Passed on as the player's program sent it. */
export const lobbyGame = v.custom<LobbyGameCandidate>((value) => {
  // The validator reports a bad game by throwing, whereas `v.custom` wants true or false.
  try {
    validateLobbyGameCandidate(value as LobbyGameCandidate);
    return true;
  } catch {
    return false;
  }
}, "This is no game.");

const readinessStatus = v.picklist<readonly NetplayLobbyReadinessStatus[]>([
  "ready",
  "notReady",
  "missingRom",
  "unsupported",
  "unknown",
]);

/** What the relay reads of a lobby's messages. */
export const lobbyClientMessage = v.variant("type", [
  v.object({ type: v.literal("ping") }),
  v.object({ body: v.string(), type: v.literal("chat") }),
  v.object({ game: lobbyGame, type: v.literal("selectGame") }),
  v.object({
    detail: v.nullable(v.string()),
    proposalId: v.string(),
    status: readinessStatus,
    type: v.literal("setGameReadiness"),
  }),
  v.object({
    proposalId: v.string(),
    receiverPlayerIndex: v.number(),
    type: v.literal("requestRomTransfer"),
  }),
  v.object({ proposalId: v.string(), type: v.literal("launchGame") }),
  v.object({
    proposalId: v.string(),
    roomInviteCode: v.string(),
    type: v.literal("publishGameRoom"),
  }),
  v.object({ proposalId: v.string(), type: v.literal("returnToLobby") }),
  v.object({ type: v.literal("refreshVoiceToken") }),
  v.object({ type: v.literal("reportActivity") }),
  v.object({ type: v.literal("leave") }),
]);

/**
 * `v.object` drops keys it doesn't list, so the `lobbyEpoch` that players send along is absent
 * here. `Lobby.handle` recognizes proposal messages by their `proposalId` key: a new variant with
 * that key is ignored unless it names the current proposal.
 */
export type LobbyClientMessage = v.InferOutput<typeof lobbyClientMessage>;
