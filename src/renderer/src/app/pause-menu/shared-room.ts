import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { type DesktopNetplayPhase, isActiveDesktopNetplayPhase } from "@retrovane/shared/netplay";
import type { StoreApi } from "zustand/vanilla";
import type { DesktopToast } from "../toasts/toast-queue.ts";

export type SharedRoomTone = "neutral" | "active" | "paused" | "warning";

/** How the room is doing, as the menu tells it. */
export interface SharedRoomStatus {
  details?: readonly { label: string; tone: SharedRoomTone; value: string }[];
  message: string;
  title: string;
  tone: SharedRoomTone;
}

export interface SharedRoomState {
  /** Null outside of a room. */
  localPlayerIndex: number | null;
  phase: DesktopNetplayPhase;
  status: SharedRoomStatus | undefined;
  voiceDeafened: boolean;
  voiceRoomAvailable: boolean;
}

/** The multiplayer room in which the game runs, as far as the pause menu has to do with it. */
export interface SharedRoom {
  readonly store: StoreApi<SharedRoomState>;
  leaveRoom(reason: "gameClosed"): Promise<void>;
  requestSessionPauseForMenu(): Promise<void>;
  requestSessionResumeForMenu(): Promise<void>;
}

export function isGameplayActive(
  session: RunnerActiveSession | undefined,
  { phase }: Pick<SharedRoomState, "phase">,
): boolean {
  return session !== undefined && isActiveDesktopNetplayPhase(phase);
}

/** Whether a pause is everybody's: then the room pauses and resumes the game. */
export function canCoordinatePause({ phase }: Pick<SharedRoomState, "phase">): boolean {
  return phase === "playing" || phase === "paused" || phase === "stalled";
}

/** The room pauses a game for reasons of its own, which don't call for the menu. */
export function shouldSuppressRunStatePauseMenu(
  session: RunnerActiveSession | undefined,
  room: Pick<SharedRoomState, "phase">,
): boolean {
  return session?.runState === "paused" && isGameplayActive(session, room);
}

export function createBlockedActionToast(action = "This action"): DesktopToast {
  return {
    message: `${action} is disabled during multiplayer to keep both players synchronized.`,
    title: "Multiplayer is active",
    tone: "warning",
  };
}

export const syncingToast = {
  dedupeKey: "desktop-multiplayer-syncing",
  message:
    "Retrovane is preparing the multiplayer session and will resume when both players are ready.",
  title: "Multiplayer is syncing",
  tone: "warning",
} as const satisfies DesktopToast;
