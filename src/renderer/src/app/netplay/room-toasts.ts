/*
 * Decides which toast, if any, belongs to a multiplayer room. One function compares two snapshots
 * and reports the step between them, so it must be given the state before and after a change. The
 * other looks at a single snapshot and gives the lasting sync toast for as long as the setup goes
 * on. The list of start phases serves both, and also tells which errors stay on screen.
 */
import type { DesktopNetplayPhase, DesktopNetplayStateSnapshot } from "@retrovane/shared/netplay";
import { type DesktopToast, launchToastKey } from "../toasts/toast-queue.ts";
import { describeStateTransfer } from "./state-transfer-texts.ts";

const startPhases: readonly DesktopNetplayPhase[] = [
  "checkingCompatibility",
  "syncingState",
  "ready",
];
/** Where a player is once another has left the game. */
export const whereaboutsTexts = {
  library: "The session was closed and you were returned to the library.",
  lobby: "You are back in the lobby.",
};
const syncingMessage = "Checking compatibility and syncing the game.";

/** What a change of the room's phase means to the player. */
export function resolveStatusToast(
  before: DesktopNetplayStateSnapshot,
  now: DesktopNetplayStateSnapshot,
  isInLobby: boolean,
): DesktopToast | undefined {
  const isStarting = startPhases.includes(now.phase);
  if (
    now.role === "host" &&
    before.phase === "waitingForGuest" &&
    now.phase === "checkingCompatibility"
  ) {
    return { message: syncingMessage, title: "Player 2 connected", tone: "success" };
  }
  // The guest may first be seen in any of the start phases, so no single one is demanded here,
  // unlike for the host.
  if (now.role === "guest" && before.phase === "connecting" && isStarting) {
    return { message: syncingMessage, title: "Connected to Player 1", tone: "success" };
  }
  if (startPhases.includes(before.phase) && now.phase === "playing") {
    return { message: "Gameplay is synchronized.", title: "Multiplayer started", tone: "success" };
  }
  // An error counts once: repeated snapshots with the same message are silent, a changed message
  // is told again, and an error straight out of "idle" is passed over.
  const isNewError =
    now.phase === "error" &&
    before.phase !== "idle" &&
    (before.phase !== "error" || before.errorMessage !== now.errorMessage);
  if (!isNewError || !now.errorMessage) return undefined;
  const message = sayMultiplayer(now.errorMessage);
  const life = { dedupeKey: launchToastKey, persistent: startPhases.includes(before.phase) };
  // Must test the translated text: "Player 2 left netplay." matches only after it has become
  // "Player 2 left multiplayer."
  if (!message.includes("left multiplayer")) {
    return { ...life, message, title: "Multiplayer ended", tone: "danger" };
  }
  const farewell = isInLobby
    ? {
        message: whereaboutsTexts.lobby,
        title: message.replace("left multiplayer", "left the game"),
      }
    : { message: whereaboutsTexts.library, title: message };
  return { ...life, ...farewell, tone: "warning" };
}

export const syncToastKey = "desktop-multiplayer-syncing-state";

/** Stays while the players' games are made equal. */
export function resolvePersistentSyncToast({
  phase,
  room,
  stateTransferProgress,
}: DesktopNetplayStateSnapshot): DesktopToast | undefined {
  if (!room || !(startPhases.includes(room.status) || phase === "syncingState")) return undefined;
  return {
    dedupeKey: syncToastKey,
    loading: true,
    message: describeStateTransfer(stateTransferProgress).message,
    persistent: true,
    title: "Syncing shared state",
    tone: "violet",
  };
}

/** Players know it by this word. */
function sayMultiplayer(text: string): string {
  // Whole words only, in any case. The first letter decides the capital, so "Netplay failed."
  // becomes "Multiplayer failed."
  return text.replace(/\bnetplay\b/gi, (word) =>
    word.startsWith("N") ? "Multiplayer" : "multiplayer",
  );
}
