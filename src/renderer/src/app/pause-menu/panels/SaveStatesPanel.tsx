/*
 * Lists the save state slots with their preview, time and four actions. The panel picks its
 * wording by session mode and passes each slot to a row, which works out from the pause menu store
 * whether it is selected and which action is focused. Clicks record that focus first and then run
 * the action through panelActions, the place where availability is checked once more.
 */
import type { SaveStateSlot } from "@retrovane/shared/emulation";
import { Copy, Save, Trash2, Upload } from "lucide-react";
import { useStore } from "zustand";
import { Badge, Button } from "../../../ui-kit/index.ts";
import { formatDateTime } from "../../format-date.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { describeSaveStateSlot } from "../../session/save-states.ts";
import type { PanelProps } from "../InGamePauseMenu.tsx";
import styles from "../pause-menu.module.css";
import { type SaveStatePanelActionId, saveStatePanelActionIds } from "../pause-menu-items.ts";
import { InGamePanel, PanelRow } from "./InGamePanel.tsx";
import { isSaveStateActionAvailable } from "./panel-actions.ts";

const icon = { size: 16, "aria-hidden": true } as const;
/**
 * The satisfies check makes the compiler demand an entry for each action id, while the order on
 * screen comes from saveStatePanelActionIds.
 */
const actions = {
  copy: { icon: <Copy {...icon} />, label: "Copy" },
  delete: { icon: <Trash2 {...icon} />, label: "Delete" },
  load: { icon: <Upload {...icon} />, label: "Load" },
  save: { icon: <Save {...icon} />, label: "Save" },
} satisfies Record<SaveStatePanelActionId, object>;

export function SaveStatesPanel({ session: { saveDataMode } }: PanelProps) {
  const { saveStates } = useApplication();
  const slots = useStore(saveStates.store, ({ saveStateSlots }) => saveStateSlots);
  // Netplay changes the texts and disables loading below; copying, deleting and saving still
  // depend only on the slot.
  const isNetplay = saveDataMode === "netplay";
  return (
    <InGamePanel
      eyebrow="Save States"
      title={isNetplay ? "Multiplayer save slots" : "Save slots"}
      description={
        isNetplay
          ? "Host saves use dedicated multiplayer slots. Load one later from the lobby before launching."
          : "Manual slots appear first. Quick Save and Autosave stay below them."
      }
      hints={[
        ["Up / Down", "Slot"],
        ["Left / Right", "Action"],
        ["A", "Use action"],
        ["B", "Back"],
      ]}
    >
      {slots.map((slot, index) => (
        <SaveStateSlotRow key={slot.slotId} index={index} isNetplay={isNetplay} slot={slot} />
      ))}
    </InGamePanel>
  );
}

interface SaveStateSlotRowProps {
  index: number;
  isNetplay: boolean;
  slot: SaveStateSlot;
}

function SaveStateSlotRow({ index, isNetplay, slot }: SaveStateSlotRowProps) {
  const { panelActions, pauseMenu, saveStates } = useApplication();
  const { previewImageUrl, slotId, updatedAt } = slot;
  // Marks the row whose overwrite question is still open.
  const isAsked = useStore(saveStates.store, (state) => state.pendingOverwriteSlotId === slotId);
  // Gives -1 to rows that aren't selected. With row 2 and action 1 selected, row 2 gets 1 and the
  // others get -1, which matches no button.
  const focusedAction = useStore(pauseMenu.store, (state) =>
    state.panelSelectionIndex === index ? state.panelActionIndex : -1,
  );
  const name = describeSaveStateSlot(slotId);
  const savedAt = updatedAt ? formatDateTime(updatedAt) : "Empty slot";
  // Index -1 finds nothing, so this is undefined for an unselected row and its announced value
  // stays undefined too. For the selected row the value joins action and time, as in "Load, Empty
  // slot".
  const focused = saveStatePanelActionIds[focusedAction];
  return (
    <PanelRow index={index} label={name} value={focused && `${actions[focused].label}, ${savedAt}`}>
      <span className={styles.preview}>
        {previewImageUrl ? <img src={previewImageUrl} alt="" /> : "Empty"}
      </span>
      <span className={styles.rowText}>
        <strong>{name}</strong>
        <span>{savedAt}</span>
        {isAsked && <Badge variant="new">Confirming</Badge>}
      </span>
      <span className={styles.rowActions}>
        {saveStatePanelActionIds.map((actionId, actionIndex) => (
          <Button
            key={actionId}
            size="md"
            data-selected={actionIndex === focusedAction}
            disabled={
              !isSaveStateActionAvailable(actionId, slot) || (isNetplay && actionId === "load")
            }
            onClick={() => {
              // The row's capture handler has already selected the row, but without naming an
              // action. This second call adds the clicked one, so the highlight ends on the button
              // that was used.
              pauseMenu.setPanelSelectionIndex(index, actionIndex);
              panelActions.runSaveStateAction(actionId, slot);
            }}
          >
            {actions[actionId].icon}
            {actions[actionId].label}
          </Button>
        ))}
      </span>
    </PanelRow>
  );
}
