export type PauseMenuItemId =
  | "resume"
  | "save-states"
  | "screenshot"
  | "controllers"
  | "audio"
  | "video"
  | "playback-speed"
  | "disc"
  | "close";

export type PauseMenuPanelId = "saveStates" | "speed" | "controllers" | "audio" | "video" | "disc";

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
  { id: "disc", label: "Change Disc" },
  { id: "close", label: "Close Game" },
];

export const saveStatePanelActionIds = ["save", "load", "copy", "delete"] as const;
export type SaveStatePanelActionId = (typeof saveStatePanelActionIds)[number];
