/*
 * React hooks through which components read the zustand store of one `RomSettings`: any part of
 * its state, one field of the draft, or the platform's label. A component renders again when the
 * value it selected changes.
 */
import type { LibraryGameMetadataPayload } from "@retrovane/shared/library";
import { useStore } from "zustand";
import { getPlatformLabel } from "../library/library-game-presentation.ts";
import { usePlatformLabels } from "../library/useDesktopHomeModel.ts";
import type { RomSettings, RomSettingsState } from "./rom-settings.ts";
import { createRomSettingsDraft } from "./rom-settings-draft.ts";

export interface RomSettingsProps {
  settings: RomSettings;
}

export function useRomSettings<Selected>(
  settings: RomSettings,
  select: (state: RomSettingsState) => Selected,
): Selected {
  return useStore(settings.store, select);
}

/** One field as the dialog shows it: what the user made of it, else what is stored. */
export function useDraftField<Field extends keyof LibraryGameMetadataPayload>(
  settings: RomSettings,
  field: Field,
): Required<LibraryGameMetadataPayload>[Field] {
  // Game and edits are merged inside the selector, so the store compares this field's value alone
  // and not the whole draft.
  return useStore(settings.store, ({ edits, game }) => createRomSettingsDraft(game, edits)[field]);
}

export function usePlatformLabel(settings: RomSettings): string {
  const game = useStore(settings.store, (state) => state.game);
  return getPlatformLabel(game, usePlatformLabels());
}
