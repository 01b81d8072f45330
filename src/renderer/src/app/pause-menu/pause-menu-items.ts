/**
 * Says what the in-game menu lists and what is withheld from it in multiplayer. One table pairs
 * the blocked items with their panels: its keys decide which items are left out or refused, its
 * values which panels can't stay open when others play along.
 */
export type PauseMenuItemId =
  | "resume"
  | "save-states"
  | "screenshot"
  | "controllers"
  | "audio"
  | "video"
  | "playback-speed"
  | "cheats"
  | "disc"
  | "close";

export type PauseMenuPanelId =
  "saveStates" | "speed" | "cheats" | "controllers" | "audio" | "video" | "disc";

export interface PauseMenuItem {
  id: PauseMenuItemId;
  label: string;
}

/** In the order in which they are shown. */
export const pauseMenuItems: readonly PauseMenuItem[] = [
  { id: "resume", label: "Resume Game" },
  { id: "save-states", label: "Save Slots" },
  { id: "screenshot", label: "Capture Screenshot" },
  { id: "controllers", label: "Controllers" },
  { id: "audio", label: "Audio" },
  { id: "video", label: "Video" },
  { id: "playback-speed", label: "Playback Speed" },
  { id: "cheats", label: "Cheats" },
  { id: "disc", label: "Change Disc" },
  { id: "close", label: "Close Game" },
];

/** Left out while others play along: with these and their panels the games would drift apart. */
const blockedPanelIds: Partial<Record<PauseMenuItemId, PauseMenuPanelId>> = {
  cheats: "cheats",
  disc: "disc",
  "playback-speed": "speed",
};

export function isPauseMenuItemBlocked(itemId: PauseMenuItemId): boolean {
  return itemId in blockedPanelIds;
}

/**
 * No open panel counts as not blocked.
 */
export function isPauseMenuPanelBlocked(panelId: PauseMenuPanelId | undefined): boolean {
  return panelId !== undefined && Object.values(blockedPanelIds).includes(panelId);
}

export function filterPauseMenuItems(
  items: readonly PauseMenuItem[],
  isMultiplayerActive: boolean,
): readonly PauseMenuItem[] {
  // Later entries move up: without the three blocked ones Close Game goes from index 9 to 6, so a
  // stored index has to be clamped again.
  return isMultiplayerActive ? items.filter(({ id }) => !isPauseMenuItemBlocked(id)) : items;
}

/**
 * The order is that of the panel's action index: 0 is save, 3 is delete.
 */
export const saveStatePanelActionIds = ["save", "load", "copy", "delete"] as const;
/** Of a saved cheat set. */
export const cheatSetPanelActionIds = ["toggle", "delete"] as const;
export type CheatSetPanelActionId = (typeof cheatSetPanelActionIds)[number];

export type SaveStatePanelActionId = (typeof saveStatePanelActionIds)[number];
