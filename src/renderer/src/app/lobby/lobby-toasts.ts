/*
 * Builds the toasts that tell a player how lobby actions, launches, invites and file transfers
 * went. Nothing here shows a toast: callers receive plain objects, or undefined when a transfer
 * has nothing to tell. News about one launch shares launchToastKey, while transfers have a key of
 * their own, so the two are kept apart.
 */
import type { DesktopNetplayLobbyStateSnapshot } from "@retrovane/shared/netplay";
import { describeFailure } from "../../plain-failures.ts";
import { whereaboutsTexts } from "../netplay/room-toasts.ts";
import { type DesktopToast, keptLaunchFailure, launchToastKey } from "../toasts/toast-queue.ts";
import { resolveLobbyTransferPolicy } from "./lobby-game-policy.ts";

/**
 * The keys also define DesktopMultiplayerLobbyAction below, so adding an action here is enough for
 * callers to be allowed to name it.
 */
const lobbyActionFailureTitles = {
  create: "Lobby could not be created",
  join: "Lobby could not be joined",
  launch: "Game could not be launched",
  leave: "Lobby could not be left",
  preview: "Lobby could not be checked",
  publishRoom: "Game room could not be shared",
  returnToLobby: "Lobby could not be restored",
  selectGame: "Game could not be selected",
  sendChat: "Message could not be sent",
  setReadiness: "Readiness could not be updated",
  setStartPoint: "Starting point could not be selected",
};

export type DesktopMultiplayerLobbyAction = keyof typeof lobbyActionFailureTitles;

/**
 * The title comes from the action and the message from the error, which may be any thrown value;
 * describeFailure turns it into text.
 */
export function createLobbyActionFailedToast(
  action: DesktopMultiplayerLobbyAction,
  error: unknown,
): DesktopToast {
  return {
    message: describeFailure(error),
    title: lobbyActionFailureTitles[action],
    tone: "danger",
  };
}

export function createLobbyLaunchFailedToast(
  action: "join" | "launch",
  error: unknown,
): DesktopToast {
  // keptLaunchFailure is spread last, so its fields win over those of the ordinary failure toast.
  return { ...createLobbyActionFailedToast(action, error), ...keptLaunchFailure };
}

export function createLobbyGameRequiredToast(action: "launch" | "ready"): DesktopToast {
  // Completes the sentence: "ready" gives "Choose a game before readying up.", "launch" gives
  // "Choose a game before starting."
  const aim = action === "ready" ? "readying up" : "starting";
  return { message: `Choose a game before ${aim}.`, title: "No game selected", tone: "warning" };
}

export const createLobbyReadinessBlockedToast = (message: string): DesktopToast => ({
  message,
  title: "Not ready yet",
  tone: "warning",
});

export const createLobbyLaunchBlockedToast = (message: string): DesktopToast => ({
  message,
  title: "Lobby not ready",
  tone: "warning",
});

/**
 * Has the same key as the joining toast and those for a closed game, a player who left and an
 * absent guest, so they all count as news of one launch.
 */
export const createLobbyLaunchingToast = (gameTitle: string): DesktopToast => ({
  dedupeKey: launchToastKey,
  message: `${gameTitle} is starting for the lobby.`,
  title: "Launching game",
  tone: "warning",
});

export const createLobbyJoiningToast = (gameTitle: string): DesktopToast => ({
  dedupeKey: launchToastKey,
  message: `${gameTitle} is ready. Joining multiplayer now.`,
  title: "Joining game",
  tone: "warning",
});

export const lobbyGameOverToast: DesktopToast = {
  dedupeKey: launchToastKey,
  message: "The lobby doesn't play this game any more.",
  title: "Game closed",
  tone: "warning",
};

/**
 * Takes the number as shown, 1 or 2, not the zero-based playerIndex. The message is borrowed from
 * the room's toasts, so both places use the same words.
 */
export const createLobbyPlayerLeftToast = (playerNumber: 1 | 2): DesktopToast => ({
  dedupeKey: launchToastKey,
  message: whereaboutsTexts.lobby,
  title: `Player ${playerNumber} left the game.`,
  tone: "warning",
});

/**
 * Addressed to the host, and worded for a single guest: "Player 2" is fixed in the text.
 */
export const lobbyGuestAbsentToast: DesktopToast = {
  dedupeKey: launchToastKey,
  message: "The game didn't start on their computer. Launch it again once Player 2 is ready.",
  title: "Player 2 could not join",
  tone: "warning",
};

export const lobbyInviteCopiedToast: DesktopToast = {
  message: "Lobby code copied.",
  title: "Copied",
  tone: "success",
};

export const incompleteInviteCodeToast: DesktopToast = {
  message: "Enter the full six-character invite code.",
  title: "Invite code required",
  tone: "warning",
};

export const inviteCodeRequiredToast: DesktopToast = {
  message: "Create an invite code before sending an email.",
  title: "Invite code required",
  tone: "warning",
};

export const invalidEmailToast: DesktopToast = {
  message: "Enter a valid email address.",
  title: "Email invite failed",
  tone: "warning",
};

/**
 * Separate from launchToastKey, so that progress of a file and news of a launch do not stand in
 * for each other.
 */
export const lobbyTransferToastKey = "desktop-multiplayer-lobby-transfer";

/**
 * Maps the transfer policy's tones to toast tones. A tone added to the policy needs an entry here;
 * as const keeps the values literal, so that they fit DesktopToast.
 */
const transferTones = { active: "violet", complete: "success", failed: "danger" } as const;

/** Stays while a game's file travels. */
export function resolveLobbyTransferToast(
  snapshot: DesktopNetplayLobbyStateSnapshot,
): DesktopToast | undefined {
  const transfer = resolveLobbyTransferPolicy(snapshot);
  // The policy may describe transfers for other purposes as well; only a temporary ROM gets a
  // toast.
  if (!transfer || snapshot.transferProgress?.purpose !== "temporary-rom") return undefined;
  const { byteLabel, message, percentComplete, phaseLabel, title, tone } = transfer;
  // Each progress step yields a new toast under the same key. Once the tone leaves "active",
  // loading and persistent both turn false, so the final success or failure need not stay.
  return {
    dedupeKey: lobbyTransferToastKey,
    loading: tone === "active",
    message: `${phaseLabel} ${percentComplete}% (${byteLabel}). ${message}`,
    persistent: tone === "active",
    title,
    tone: transferTones[tone],
  };
}
