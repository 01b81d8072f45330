/*
 * Builds the request objects for creating and joining a lobby, and checks a game that is to be
 * proposed. Both builders add the protocol version, and the desktop's capabilities where the
 * caller names none. The request types are read off the builders, so changing what a builder
 * returns changes its type too. Neither builder calls the check of the game; it is a step of its
 * own for the caller.
 */
import type {
  LobbyGameCandidate,
  NetplayLobbyCapabilities,
  NetplayVoiceDescriptor,
} from "@retrovane/shared/netplay";
import { netplayProtocolVersion } from "./paths.ts";
import { isSha256 } from "./sha256.ts";

interface CreateLobbyOptions {
  capabilities?: NetplayLobbyCapabilities;
  displayName?: string | null;
  initialGame?: LobbyGameCandidate | null;
  visibility?: "public" | "private";
  voice?: NetplayVoiceDescriptor | null;
}

type JoinLobbyOptions = Pick<CreateLobbyOptions, "capabilities" | "displayName">;

export type NetplayCreateLobbyRequest = ReturnType<typeof createLobbyRequest>;
export type NetplayJoinLobbyRequest = ReturnType<typeof joinLobbyRequest>;

export function desktopLobbyCapabilities(): NetplayLobbyCapabilities {
  return {
    supportsLobby: true,
    supportsLobbyVoice: true,
    supportsMultiGameLobby: true,
    supportsTemporarySessionRomRelay: true,
  };
}

/** What the options leave out stays out of the request; null is sent. */
export function createLobbyRequest(options: CreateLobbyOptions = {}) {
  const { capabilities = desktopLobbyCapabilities(), ...given } = options;
  const { displayName, initialGame, visibility, voice } = given;
  // Spreading false adds no key, which is how an undefined value drops out. A displayName of null
  // passes the comparison and keeps its key.
  return {
    capabilities,
    protocolVersion: netplayProtocolVersion,
    ...(voice !== undefined && { voice }),
    ...(visibility !== undefined && { visibility }),
    ...(displayName !== undefined && { displayName }),
    ...(initialGame !== undefined && { initialGame }),
  };
}

export function joinLobbyRequest(options: JoinLobbyOptions = {}) {
  const { capabilities = desktopLobbyCapabilities(), displayName } = options;
  return {
    capabilities,
    protocolVersion: netplayProtocolVersion,
    ...(displayName !== undefined && { displayName }),
  };
}

/** Throws the first rule that a proposed game breaks. */
export function validateLobbyGameCandidate(game: LobbyGameCandidate): void {
  for (const name of ["title", "systemId", "coreId"] as const) {
    // Blanks alone count as empty. The order of the names decides which error comes first: with
    // title and coreId both missing, the title is reported.
    if (game[name].trim() === "") throw new Error(`lobby game ${name} is required`);
  }
  // The loose comparison lets null and undefined through, so a game without a known hash or size
  // is accepted.
  if (game.contentSha256 != null && !isSha256(game.contentSha256)) {
    throw new Error("initialGame.contentSha256 must be 64 hex characters");
  }
  if (game.romSizeBytes != null && game.romSizeBytes < 0) {
    throw new Error("initialGame.romSizeBytes cannot be negative");
  }
}
