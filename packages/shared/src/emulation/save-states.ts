/** Which slot folders and slot ids a game's save states use. */
export type SaveDataMode = "singlePlayer" | "netplay";

export const autosaveSaveStateSlotId = "autosave";
export const quickSaveStateSlotId = "quick-save";
export const manualSaveStateSlotIds = ["slot-1", "slot-2", "slot-3", "slot-4", "slot-5"] as const;

export type SaveStateSlotId =
  | typeof autosaveSaveStateSlotId
  | typeof quickSaveStateSlotId
  | (typeof manualSaveStateSlotIds)[number];

export const singlePlayerSaveStateSlotIds: readonly SaveStateSlotId[] = [
  ...manualSaveStateSlotIds,
  quickSaveStateSlotId,
  autosaveSaveStateSlotId,
];

export const netplaySaveStateSlotIds: readonly SaveStateSlotId[] = [
  autosaveSaveStateSlotId,
  ...manualSaveStateSlotIds,
];

/** The session key under which netplay save-state slots lie. */
export const desktopNetplaySaveStateSessionKey = "netplay";

export interface SaveStateSlot {
  exists: boolean;
  /** The game has saved by itself since then, in its battery or on a memory card. */
  isOlderThanGameSave: boolean;
  previewImageUrl: string | null;
  slotId: SaveStateSlotId;
  stateFilePath: string | null;
  updatedAt: string | null;
}

export interface SaveStateSlotsRequest {
  coreId?: string | null;
  gameId: string;
  saveDataMode?: SaveDataMode;
}

export interface SaveStateSlotRequest extends SaveStateSlotsRequest {
  slotId: string;
}

/** With this begins what the page hears when the disk, and not the game, refuses a state. */
export const unwrittenStateProblem = "The game's state could not be written";

/** With this ends what the page hears of a state that the game's core won't take later either. */
export const uselessStateAdvice = "Load another state, or play on and save a new one.";

export type NotesFormat = "plainText" | "markdown";

export interface SaveStateLibraryEntry {
  coreId: string | null;
  createdAt: string;
  gameId: string;
  gameTitle: string | null;
  id: string;
  notes: string;
  notesFormat: NotesFormat;
  previewImageUrl: string | null;
  sourceSlotId: string;
  stateSizeBytes: number;
  tags: string[];
  title: string;
  updatedAt: string;
}

/** What the user writes about a saved state; members left out keep their value. */
export interface SaveStateLibraryEntryNotes {
  notes?: string | null;
  notesFormat?: string | null;
  tags?: string[] | null;
  title?: string | null;
}
