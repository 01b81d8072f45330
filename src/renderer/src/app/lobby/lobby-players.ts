/*
 * Turns a lobby's players into the texts, colour, voice identity and avatar address shown or used
 * for them. The functions keep no state and build on each other: the display name falls back to
 * the title, and the avatar takes the display name as part of its seed. Rewording the title
 * therefore also changes the picture of a player without a name. Where a player has no
 * displayNumber, the zero-based playerIndex plus one stands in for it.
 */
import type {
  NetplayLobby,
  NetplayLobbyPlayer,
  NetplayLobbyReadinessStatus,
} from "@retrovane/shared/netplay";

type Player = Pick<NetplayLobbyPlayer, "displayName" | "displayNumber" | "role">;

const namedColors: Record<string, string> = {
  "": "var(--color-violet)",
  amber: "var(--color-violet)",
  cyan: "color-mix(in srgb, var(--color-accent), var(--color-violet))", // the accent alone is too dark to read
  emerald: "var(--color-violet)",
  violet: "var(--color-violet)",
};

/** The relay's colour comes from outside: to be set as one value, never inside a longer text. */
export function resolveLobbyPlayerAccentColor(player?: Pick<NetplayLobbyPlayer, "color">): string {
  // A colour with an entry in the table becomes that theme colour, so " amber " gives the violet
  // variable; "#123456" has no entry and comes back as it is.
  const color = player?.color.trim() ?? "";
  return namedColors[color] ?? color;
}

export function createLobbyPlayerTitle(player: Player | undefined, playerIndex: number): string {
  const title = `Player ${player?.displayNumber ?? playerIndex + 1}`;
  return player?.role === "host" ? `${title} / Host` : title;
}

export function hasLobbyPlayerDisplayName(player: Player | undefined): boolean {
  // Trims just as createLobbyPlayerDisplayName does, so this is true exactly when that function
  // returns the player's own name and not the title.
  return Boolean(player?.displayName?.trim());
}

export function createLobbyPlayerDisplayName(
  player: Player | undefined,
  playerIndex: number,
): string {
  // The || matters: a name of blanks trims to an empty text, which ?? would let through as the
  // name.
  return player?.displayName?.trim() || createLobbyPlayerTitle(player, playerIndex);
}

const statusLabels: Record<NetplayLobbyPlayer["status"], string> = {
  connected: "Connected",
  disconnected: "Away",
  empty: "Open",
  reconnecting: "Reconnecting",
};

const readinessLabels: Record<NetplayLobbyReadinessStatus, string> = {
  missingRom: "Missing ROM",
  notReady: "Not ready",
  ready: "Ready",
  unknown: "Checking",
  unsupported: "Unsupported",
};

/** Such as "Player 2 / Reconnecting / Checking". */
export function describeLobbyPlayer(
  { displayNumber, playerIndex, status }: NetplayLobbyPlayer,
  readiness: NetplayLobbyReadinessStatus | undefined,
): string {
  // Parts that do not apply are empty and filtered out before joining, so a connected player of
  // unknown readiness gets no stray slashes.
  return [
    `Player ${displayNumber ?? playerIndex + 1}`,
    status === "connected" ? "" : statusLabels[status],
    readiness ? readinessLabels[readiness] : "",
  ]
    .filter(Boolean)
    .join(" / ");
}

export function createMultiplayerLobbyReadyStatusLabel(lobby: NetplayLobby): string {
  const { gameReadiness = [], players, selectedGame } = lobby;
  if (!selectedGame) return "Choose game";
  const connected = players.filter((player) => player.connected);
  // Readiness must belong to the current proposal: a player who was ready for an earlier game
  // counts as connected but not as ready.
  const ready = connected.filter(({ playerIndex }) =>
    gameReadiness.some(
      (it) =>
        it.playerIndex === playerIndex &&
        it.proposalId === selectedGame.proposalId &&
        it.status === "ready",
    ),
  );
  return `${ready.length}/${connected.length} ready`;
}

/** The name by which the voice server knows a lobby's player. */
export function createLobbyVoiceParticipantIdentity(lobbyId: string, playerIndex: number): string {
  return `lobby-${lobbyId}-p${playerIndex + 1}`;
}

const avatarThemes = ["identicon", "avataaars", "bottts", "pixel-art"];

/** All of one lobby look alike. */
export function createLobbyPlayerAvatarUrl(
  serviceUrl: string,
  lobbyId: string,
  player: Player | undefined,
  playerIndex: number,
): string {
  // Depends on the lobby alone: "abc" hashes to 0x1a47e90b, which leaves 3 when divided by 4, so
  // "pixel-art". Reordering or extending the list changes the look of existing lobbies.
  const theme = avatarThemes[hashString(lobbyId) % avatarThemes.length];
  const name = createLobbyPlayerDisplayName(player, playerIndex);
  const query = new URLSearchParams({
    backgroundColor: "090912",
    radius: "50",
    seed: `${lobbyId}:p${playerIndex + 1}:${name}`,
  });
  return `${serviceUrl}/9.x/${theme}/svg?${query}`;
}

/** FNV-1a. */
export function hashString(text: string): number {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    // Math.imul keeps the exact low 32 bits; a plain product can pass 2^53 and lose them.
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  // Math.imul yields signed numbers. Unsigned, the remainder above is always a valid index.
  return hash >>> 0;
}
