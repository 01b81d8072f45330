/*
 * Edits a shortcut's triggers and, for custom ones, also its action, macro, name and description.
 * The draft is filled with the texts as they are displayed, and choosing another action writes
 * them anew. Conflicts with the stored shortcuts are worked out on each render; they disable
 * options, give the hints and block saving. On save, a description that merely repeats the
 * generated one is left out again.
 */
import {
  type ControllerShortcutActionId,
  type ControllerShortcutKeyboardKeyId,
  type ControllerShortcutSetting,
  controllerShortcutKeyboardKeyIds,
  type ShortcutTriggerButtonId,
} from "@retrovane/shared/input";
import { useState } from "react";
import { Badge, Button } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { SelectRow, TextRow } from "../../settings/SettingRows.tsx";
import {
  createControllerShortcutBindingLabel,
  createControllerShortcutKeyboardLabel,
  createShortcutButtonLabel,
} from "../input-labels.ts";
import { useOverlay } from "../overlay.ts";
import {
  createKeyboardTrigger,
  createShortcut,
  createShortcutDescription,
  createShortcutTitle,
  createTrigger,
  describeShortcutAction,
  findShortcutConflicts,
  offeredShortcutActions,
  saveShortcut,
  shortcutTriggerButtonIds,
} from "../shortcuts.ts";
import { useControllerSettings } from "../useControllerSettings.ts";
import { ControllerSettingsOverlay, OverlayButtons } from "./ControllerSettingsOverlay.tsx";

/**
 * Select value for "nothing chosen", as the options here carry strings; the trigger selects turn
 * it back into null.
 */
const none = "none";

/** Changes what runs a shortcut, and of the user's own also what it does. */
export function ControllerShortcutOverlay({ shortcut }: { shortcut?: ControllerShortcutSetting }) {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  const settings = useControllerSettings();
  // Macros without steps would do nothing when run, so they are not offered. If none remain, the
  // runMacro action is disabled as well.
  const macros = settings.macros.filter(({ custom, steps }) => custom && steps.length > 0);
  // Title and description are resolved once on mount, so the fields start with what the user sees
  // elsewhere, even where the stored shortcut has no description of its own.
  const [edited, setEdited] = useState(() => {
    const row = shortcut ?? createShortcut();
    return {
      ...row,
      description: createShortcutDescription(row, settings),
      title: createShortcutTitle(row, settings),
    };
  });
  const change = (changes: Partial<typeof edited>) => setEdited({ ...edited, ...changes });
  const isBuiltIn = !edited.custom;
  const runsMacro = edited.actionId === "runMacro";
  // Undefined if the shortcut's macro was deleted or emptied. The select then falls back to its
  // empty value, and saving waits until a macro is chosen.
  const macro = macros.find(({ id }) => id === edited.macroId);

  // The default applies when no macro is passed, as when the action itself changes: the first
  // macro is taken, or null if there are none.
  const chooseAction = (actionId: ControllerShortcutActionId, macroId = macros[0]?.id ?? null) => {
    // The old description is emptied so that the new text is made from the action and not from
    // what was there. Actions other than runMacro drop the macro id, so no stale link remains.
    const row = {
      ...edited,
      actionId,
      description: "",
      macroId: actionId === "runMacro" ? macroId : null,
    };
    // The title restarts from the chosen action's own, so a name typed before the change is
    // replaced. It has to be typed after the action and macro are settled.
    setEdited({
      ...row,
      description: createShortcutDescription(row, settings),
      title: createShortcutTitle(
        { ...row, title: describeShortcutAction(actionId).title },
        settings,
      ),
    });
  };

  const conflicts = findShortcutConflicts(settings.shortcuts, edited);
  // Tries a trigger on the draft without changing it. The selects call this for each option and
  // disable those that would clash with another shortcut.
  const findConflicts = (triggers: Partial<ControllerShortcutSetting>) =>
    findShortcutConflicts(settings.shortcuts, { ...edited, ...triggers });
  // One trigger is enough: with trigger null, the keyboard trigger decides.
  const hasTrigger = Boolean(edited.trigger ?? edited.keyboardTrigger);
  const title = edited.title.trim();
  // A conflict can be there from the start, in a shortcut that was stored with it, so disabling
  // options alone would not keep it from being saved again.
  const canSave =
    title !== "" && hasTrigger && !conflicts.button && !conflicts.key && (!runsMacro || macro);

  const save = () => {
    // A blank field falls back to the stored description; for a shortcut that has none, the result
    // is undefined and nothing is written.
    const description = edited.description.trim() || shortcut?.description;
    // The words of the action itself needn't be kept.
    const isOwn =
      description !== createShortcutDescription({ ...edited, description: "" }, settings);
    // The displayed description is taken out first, since the spread would otherwise always carry
    // it along. If the generated text is "Opens the menu" and the field still says so, the key is
    // left off and the text stays derived; "My menu key" differs and is kept.
    const { description: _, ...row } = edited;
    const saved = { ...row, title, ...(description && isOwn && { description }) };
    controllerSettings.change((stored) => saveShortcut(stored, saved));
    overlay.close();
  };

  return (
    <ControllerSettingsOverlay
      title={shortcut ? "Edit Shortcut" : "Create Shortcut"}
      subtitle="Menu shortcuts"
      badge={
        shortcut && (
          <Badge variant={isBuiltIn ? "muted" : "new"}>{isBuiltIn ? "Default" : "Custom"}</Badge>
        )
      }
      onClose={overlay.close}
    >
      <SelectRow
        label="Action"
        disabled={isBuiltIn}
        options={[...offeredShortcutActions].map(([value, { label }]) => ({
          disabled: value === "runMacro" && macros.length === 0,
          label,
          value,
        }))}
        value={edited.actionId}
        onChange={(actionId) => chooseAction(actionId)}
      />
      {runsMacro && (
        <SelectRow
          label="Macro"
          disabled={isBuiltIn}
          options={
            macros.length > 0
              ? macros.map(({ id, title: label }) => ({ label, value: id }))
              : [{ label: "Record a macro first", value: none }]
          }
          value={macro?.id ?? none}
          onChange={(macroId) => chooseAction("runMacro", macroId)}
        />
      )}
      <SelectRow
        label="Controller shortcut"
        hint={
          conflicts.button &&
          `Controller shortcut already runs ${createShortcutTitle(conflicts.button, settings)}.`
        }
        options={[
          { label: "No controller shortcut", value: none },
          ...shortcutTriggerButtonIds.map((value) => ({
            disabled: Boolean(findConflicts({ trigger: createTrigger(value) }).button),
            label: createShortcutButtonLabel(value),
            value,
          })),
        ]}
        value={edited.trigger?.buttonId ?? none}
        onChange={(value) =>
          change({
            trigger: value === none ? null : createTrigger(value as ShortcutTriggerButtonId),
          })
        }
      />
      <SelectRow
        label="Keyboard shortcut"
        hint={
          conflicts.key
            ? `Keyboard shortcut already runs ${createShortcutTitle(conflicts.key, settings)}.`
            : !hasTrigger && "Choose a controller shortcut, keyboard shortcut, or both."
        }
        options={[
          { label: "No keyboard shortcut", value: none },
          ...controllerShortcutKeyboardKeyIds.map((value) => ({
            disabled: Boolean(findConflicts({ keyboardTrigger: createKeyboardTrigger(value) }).key),
            label: createControllerShortcutKeyboardLabel(value),
            value,
          })),
        ]}
        value={edited.keyboardTrigger?.keyId ?? none}
        onChange={(value) =>
          change({
            keyboardTrigger:
              value === none
                ? null
                : createKeyboardTrigger(value as ControllerShortcutKeyboardKeyId),
          })
        }
      />
      <TextRow
        label="Display name"
        readOnly={isBuiltIn}
        value={edited.title}
        onChange={(value) => change({ title: value })}
      />
      <TextRow label="Button combo" readOnly value={createControllerShortcutBindingLabel(edited)} />
      <TextRow
        label="Description"
        readOnly={isBuiltIn}
        value={edited.description}
        onChange={(description) => change({ description })}
      />
      <OverlayButtons>
        <Button size="md" onClick={overlay.close}>
          Cancel
        </Button>
        <Button size="md" variant="primary" disabled={!canSave} onClick={save}>
          Save Shortcut
        </Button>
      </OverlayButtons>
    </ControllerSettingsOverlay>
  );
}
