/*
 * Lists the menu shortcuts with their category, title, description and bindings, and opens
 * overlays to create, edit or delete them. The rows are built from the current settings, which are
 * also passed to the title and description helpers. Each shortcut can be edited, but the delete
 * button is rendered for custom ones only. Deleting asks for confirmation first and then applies
 * to the settings given to the updater, not to the rendered copy.
 */
import { Pencil, Plus, Trash2 } from "lucide-react";
import { Badge, Button, Pill } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import styles from "../controller-settings.module.css";
import {
  createControllerShortcutKeyboardLabel,
  createControllerShortcutLabel,
} from "../input-labels.ts";
import { useOverlay } from "../overlay.ts";
import { ControllerDeleteConfirmationOverlay } from "../overlays/ControllerDeleteConfirmationOverlay.tsx";
import { ControllerShortcutOverlay } from "../overlays/ControllerShortcutOverlay.tsx";
import {
  createShortcutDescription,
  createShortcutTitle,
  deleteShortcut,
  describeShortcutAction,
  listShortcuts,
} from "../shortcuts.ts";
import { useControllerSettings } from "../useControllerSettings.ts";
import { PanelTitle } from "./ControllerHelpPopover.tsx";

export function ControllerShortcutsPanel() {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  // Kept whole, unlike in the neighbouring panels, because listing the shortcuts and wording their
  // titles and descriptions all take the full settings object. The delete callback names its own
  // argument "stored" to keep the two apart.
  const settings = useControllerSettings();
  return (
    <>
      <PanelTitle
        title="Menu Shortcuts"
        help={{
          body: "Tap Menu to pause. Hold Menu with another button to use shortcuts like Save State or Mute.",
          title: "Menu shortcuts",
        }}
        action={
          <Button
            size="md"
            variant="primary"
            onClick={() => overlay.open(<ControllerShortcutOverlay />)}
          >
            <Plus size={14} aria-hidden="true" />
            Create Shortcut
          </Button>
        }
      />
      <ul className={styles.rows}>
        {listShortcuts(settings).map((shortcut) => {
          // A shortcut may have a controller trigger, a keyboard trigger, both or neither. With
          // both, a pill and a key label appear side by side; bindingLabel is shown only when
          // neither exists, so the binding column has something to display in each case.
          const { actionId, bindingLabel, custom, id, keyboardTrigger, trigger } = shortcut;
          // Computed once and used for the heading, the button labels and the confirmation text,
          // so the same name appears in all of them.
          const title = createShortcutTitle(shortcut, settings);
          return (
            <li key={id} className={styles.row}>
              <div className={styles.lines}>
                <small>{describeShortcutAction(actionId).category}</small>
                <h4>{title}</h4>
                <p>{createShortcutDescription(shortcut, settings)}</p>
              </div>
              <span className={styles.bindings}>
                {trigger && <Pill>{createControllerShortcutLabel(trigger.buttonId)}</Pill>}
                {keyboardTrigger && (
                  <kbd>{createControllerShortcutKeyboardLabel(keyboardTrigger.keyId)}</kbd>
                )}
                {!trigger && !keyboardTrigger && <Pill>{bindingLabel}</Pill>}
              </span>
              <Badge variant={custom ? "new" : "muted"}>{custom ? "Custom" : "Default"}</Badge>
              <div className={styles.rowButtons}>
                <Button
                  aria-label={`Edit ${title}`}
                  onClick={() => overlay.open(<ControllerShortcutOverlay shortcut={shortcut} />)}
                >
                  <Pencil size={13} aria-hidden="true" />
                  Edit
                </Button>
                {custom && (
                  <Button
                    aria-label={`Delete ${title}`}
                    onClick={() =>
                      overlay.open(
                        <ControllerDeleteConfirmationOverlay
                          kindLabel="Shortcut"
                          itemLabel={title}
                          onConfirm={() =>
                            controllerSettings.change((stored) => deleteShortcut(stored, id))
                          }
                        />,
                      )
                    }
                  >
                    <Trash2 size={13} aria-hidden="true" />
                    Delete
                  </Button>
                )}
              </div>
            </li>
          );
        })}
      </ul>
      <p className={styles.badges}>
        <Badge variant="new">Tap Menu to pause</Badge>
        <Badge>Hold Menu or press number keys for shortcuts</Badge>
      </p>
    </>
  );
}
