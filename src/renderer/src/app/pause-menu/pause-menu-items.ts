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

export const saveStatePanelActionIds = ["save", "load", "copy", "delete"] as const;
/** Of a saved cheat set. */
export const cheatSetPanelActionIds = ["toggle", "delete"] as const;
export type CheatSetPanelActionId = (typeof cheatSetPanelActionIds)[number];

export type SaveStatePanelActionId = (typeof saveStatePanelActionIds)[number];
