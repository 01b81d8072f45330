/*
 * Derives from one lobby snapshot what the local player may do and which texts the lobby shows.
 * The functions are pure and keep no state, so a caller works them out again from each new
 * snapshot. The game policy first gathers roles, readiness and transfer, then passes that partial
 * result to two helpers that pick the launch obstacle and the status line. Readiness, launches and
 * transfers are matched to the selected game by proposal id, which keeps leftovers of an earlier
 * choice out.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import {
  type DesktopNetplayLobbyStateSnapshot,
  type NetplayLobbyGameReadiness,
  type NetplayLobbyPlayer,
  type NetplayLobbyReadinessStatus,
  type NetplayLobbySelectedGame,
  type NetplayTransferProgress,
  resolveCreateNetplayModeSupport,
} from "@retrovane/shared/netplay";
import type { CoreId, PlatformDescriptor } from "@retrovane/shared/platform";
import { clamp } from "../../ui-kit/index.ts";
import { formatByteCount } from "../format-byte-count.ts";

type Snapshot = DesktopNetplayLobbyStateSnapshot;

/** What the lobby tells about a file that travels between its players. */
export interface DesktopMultiplayerLobbyTransferPolicy {
  byteLabel: string;
  message: string;
  /** A whole number up to 100. */
  percentComplete: number;
  phaseLabel: string;
  title: string;
  tone: "active" | "complete" | "failed";
}

/** What the local player may do with the lobby's game. */
export interface DesktopMultiplayerLobbyGamePolicy {
  canLaunchGame: boolean;
  canMarkReady: boolean;
  canSelectGame: boolean;
  connectedPlayerCount: number;
  isHost: boolean;
  /** Why the local player can't launch now; null when nothing stands in the way. */
  launchBlockedReason: string | null;
  launchPending: boolean;
  ownReadinessDetail: string | null;
  ownReadinessStatus: NetplayLobbyReadinessStatus;
  readyConnectedPlayerCount: number;
  selectedGame: NetplayLobbySelectedGame | null;
  /** One line about the selected game. */
  statusMessage: string;
  transfer: DesktopMultiplayerLobbyTransferPolicy | null;
}

export interface DesktopMultiplayerLibraryGameSupport {
  coreId: CoreId | null;
  reason: string | null;
  supported: boolean;
}

const phaseLabels: Record<NetplayTransferProgress["phase"], string> = {
  complete: "Complete",
  downloading: "Downloading",
  failed: "Failed",
  uploading: "Uploading",
  validating: "Checking",
};

export function resolveLobbyTransferPolicy({
  lobby,
  transferProgress: progress,
}: Pick<Snapshot, "lobby" | "transferProgress">): DesktopMultiplayerLobbyTransferPolicy | null {
  // Null stands for nothing to show, both without a transfer and with one that belongs to another
  // proposal. A transfer that carries no proposal id is shown whatever game is selected.
  if (!progress) return null;
  const { bytesComplete, bytesTotal, percentComplete, phase, proposalId } = progress;
  if (proposalId && proposalId !== lobby?.selectedGame?.proposalId) return null;
  // The progress comes as a fraction: 0.456 becomes 45.6 and is shown as 46. The clamp keeps the
  // number within 0 to 100 if the counted bytes overshoot.
  return {
    byteLabel: `${formatByteCount(bytesComplete, 0)} / ${formatByteCount(bytesTotal, 0)}`,
    message: describeTransfer(progress),
    percentComplete: clamp(Math.round(percentComplete * 100), 0, 100),
    phaseLabel: phaseLabels[phase],
    title: nameTransfer(progress),
    tone: phase === "complete" || phase === "failed" ? phase : "active",
  };
}

/**
 * Failure is tested first, so it wins over purpose and role.
 */
function nameTransfer({ phase, purpose, role }: NetplayTransferProgress): string {
  if (phase === "failed") return "Transfer failed";
  if (phase === "complete") return role === "upload" ? "Game file sent" : "Game file ready";
  if (purpose === "state-snapshot") return "Syncing shared state";
  return role === "upload" ? "Sharing game file" : "Receiving game file";
}

function describeTransfer({ phase, purpose, role }: NetplayTransferProgress): string {
  if (phase === "failed") return "Try again, or have every player add the matching game file.";
  if (purpose === "state-snapshot") return "Loading the same starting point for every player.";
  if (phase === "complete") return "This session can use the selected game.";
  return role === "upload"
    ? "Sending the selected game for this session."
    : "Downloading the selected game for this session.";
}

export function resolveLobbyGamePolicy(snapshot: Snapshot): DesktopMultiplayerLobbyGamePolicy {
  const { assignedPlayerIndex, connected, lobby } = snapshot;
  const selectedGame = lobby?.selectedGame ?? null;
  const players = lobby?.players ?? [];
  const own = players.find(({ playerIndex }) => playerIndex === assignedPlayerIndex);
  // Index 0 counts as host even when the player list has no entry for the local player, as with an
  // empty list.
  const isHost = own?.role === "host" || assignedPlayerIndex === 0;
  // Readiness reported for a previously proposed game must not count for the present one.
  const readiness = (lobby?.gameReadiness ?? []).filter(
    ({ proposalId }) => proposalId === selectedGame?.proposalId,
  );
  const ownReadiness = readiness.find(({ playerIndex }) => playerIndex === assignedPlayerIndex);
  const ownReadinessStatus = ownReadiness?.status ?? "unknown";
  // An occupied place whose player has dropped out is left out here, so that player can't hold up
  // the launch.
  const connectedPlayers = players.filter((player) => player.occupied && player.connected);
  // Counted from the connected players and not from the readiness entries, so the ready count
  // can't exceed the connected count. With two connected and an entry left by a third who dropped
  // out, the most is 2 of 2.
  const readyPlayers = connectedPlayers.filter((player) =>
    readiness.some((it) => it.playerIndex === player.playerIndex && it.status === "ready"),
  );
  // A launch holds the lobby back while it is "preparing" for the selected proposal; one that is
  // "ready" or belongs to another proposal doesn't.
  const launch = lobby?.pendingLaunch;
  const launchPending =
    launch?.status === "preparing" && launch.proposalId === selectedGame?.proposalId;
  const transfer = resolveLobbyTransferPolicy(snapshot);

  // Marking is allowed from "ready" as well as "notReady", so a player can also take it back. The
  // host can't swap the game during a pending launch, as that launch names the current proposal.
  const policy = {
    canMarkReady:
      selectedGame !== null &&
      connected &&
      (ownReadinessStatus === "ready" || ownReadinessStatus === "notReady"),
    canSelectGame: isHost && connected && lobby !== null && !launchPending,
    connectedPlayerCount: connectedPlayers.length,
    isHost,
    launchPending,
    ownReadinessDetail: ownReadiness?.detail ?? null,
    ownReadinessStatus,
    readyConnectedPlayerCount: readyPlayers.length,
    selectedGame,
    transfer,
  };
  // A pending launch gives no blocked reason of its own, so canLaunchGame has to test it
  // separately. The reason can therefore be null while launching is still not possible.
  const launchBlockedReason = findLaunchObstacle(policy);
  return {
    ...policy,
    canLaunchGame: launchBlockedReason === null && !launchPending,
    launchBlockedReason,
    statusMessage: describeSelectedGame(policy),
  };
}

/**
 * What the two helpers below may read: the fields they themselves fill in are left out, so neither
 * can depend on the other's result.
 */
type PolicySoFar = Omit<
  DesktopMultiplayerLobbyGamePolicy,
  "canLaunchGame" | "launchBlockedReason" | "statusMessage"
>;

/**
 * Gives the first obstacle in order, from the choice of game down to the transfer. With two
 * connected players of whom one is ready, the host gets the waiting message for players, even if a
 * transfer is running too.
 */
function findLaunchObstacle(policy: PolicySoFar): string | null {
  const { connectedPlayerCount, readyConnectedPlayerCount, transfer } = policy;
  if (!policy.selectedGame) return "Choose a game first.";
  if (!policy.isHost) return "Only Player 1 can start the game.";
  // Zero has to be tested by itself, because 0 ready of 0 connected would pass the comparison.
  if (connectedPlayerCount === 0 || readyConnectedPlayerCount < connectedPlayerCount) {
    return "Waiting for every connected player to be ready.";
  }
  // No transfer at all is no obstacle; one that exists must have reached the tone "complete".
  if (transfer && transfer.tone !== "complete") return "Waiting for the transfer to finish.";
  return null;
}

/**
 * The tests go from the general to the local: no game, then a pending launch, then this device's
 * own readiness. The detail that came with the readiness is preferred over the fixed text, but is
 * not used for "unknown" and "ready".
 */
function describeSelectedGame(policy: PolicySoFar): string {
  const { ownReadinessDetail: detail, ownReadinessStatus: status } = policy;
  if (!policy.selectedGame) return "Pick a game from the library, then players can ready up.";
  if (policy.launchPending) return "Starting the selected game for the lobby.";
  if (status === "unknown") return "Checking the selected game on this device.";
  if (status === "ready") {
    return `${policy.readyConnectedPlayerCount}/${policy.connectedPlayerCount} players ready.`;
  }
  if (status === "notReady") {
    return detail ?? "Check your local game and mark ready when it matches.";
  }
  return detail ?? "This game is not ready on this device.";
}

/** Null while no game is selected, and for an empty place. */
export function resolveLobbyPlayerReadiness(
  { lobby }: Pick<Snapshot, "lobby">,
  { occupied, playerIndex }: Pick<NetplayLobbyPlayer, "occupied" | "playerIndex">,
): NetplayLobbyGameReadiness | null {
  // Undefined covers both a missing lobby and a lobby without a selected game.
  const proposalId = lobby?.selectedGame?.proposalId;
  if (proposalId === undefined || !occupied) return null;
  const known = lobby?.gameReadiness?.find(
    (it) => it.playerIndex === playerIndex && it.proposalId === proposalId,
  );
  // A player who hasn't reported on this proposal gets a made-up "unknown" entry, with time 0, so
  // that callers needn't treat silence as a separate case.
  return known ?? { detail: null, playerIndex, proposalId, status: "unknown", updatedAtMs: 0 };
}

/** Whether a lobby can play the game. */
export function resolveLibraryGameSupport(
  { systemId }: Pick<LibraryGame, "systemId">,
  platforms: readonly PlatformDescriptor[],
): DesktopMultiplayerLibraryGameSupport {
  // Null when the system isn't among the platforms or its platform has no default core; either way
  // the game counts as unsupported without asking for the mode.
  const coreId = platforms.find(({ id }) => id === systemId)?.defaultCoreId ?? null;
  const supported =
    coreId !== null &&
    resolveCreateNetplayModeSupport({ coreId, platformId: systemId }, "controllerNetplay")
      .supported;
  return {
    coreId,
    reason: supported ? null : "Multiplayer is not available for this system yet.",
    supported,
  };
}
