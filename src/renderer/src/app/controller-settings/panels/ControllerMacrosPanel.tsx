/*
 * Lists the turbo hotkeys and the user's custom macros in one list, and opens overlays to record,
 * edit or delete macros. Turbo rows come from a fixed table joined to the stored shortcuts by id,
 * and they carry no buttons. Macro rows look up their shortcuts the other way round, by macro id,
 * so one macro can show several bindings. Nothing is written here until a deletion is confirmed;
 * recording and editing are handed to the macro overlay.
 */
import { Pencil, Radio, Trash2 } from "lucide-react";
import type { ReactNode } from "react";
import { Button, Pill } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import styles from "../controller-settings.module.css";
import { createControllerShortcutBindingLabel } from "../input-labels.ts";
import { createMacroDescription, deleteMacro, turboHotkeys } from "../macros.ts";
import { useOverlay } from "../overlay.ts";
import { ControllerDeleteConfirmationOverlay } from "../overlays/ControllerDeleteConfirmationOverlay.tsx";
import { ControllerMacroOverlay } from "../overlays/ControllerMacroOverlay.tsx";
import { useControllerSettings } from "../useControllerSettings.ts";
import { PanelTitle } from "./ControllerHelpPopover.tsx";

export function ControllerMacrosPanel() {
  const { controllerSettings } = useApplication();
  // One overlay handle serves all the buttons. The macro overlay takes a mode, and the header
  // button passes no macro, whereas the row buttons pass the one to edit or record again.
  const overlay = useOverlay();
  const { macros, shortcuts } = useControllerSettings();
  return (
    <>
      <PanelTitle
        title="Turbo & Macros"
        help={{
          body: "Turbo repeats a gameplay button. Macros replay a saved button sequence.",
          title: "Turbo and macros",
        }}
        action={
          <Button
            size="md"
            variant="primary"
            onClick={() => overlay.open(<ControllerMacroOverlay mode="record" />)}
          >
            <Radio size={14} aria-hidden="true" />
            Record Macro
          </Button>
        }
      />
      <ul className={styles.rows}>
        {turboHotkeys.map(({ description, shortcutId, title }) => {
          // May find nothing. The binding is then undefined and the row still appears, with an
          // empty pill.
          const shortcut = shortcuts.find(({ id }) => id === shortcutId);
          return (
            <MacroRow
              key={shortcutId}
              binding={shortcut && createControllerShortcutBindingLabel(shortcut)}
              description={description}
              status="Default hotkey"
              title={title}
            />
          );
        })}
        {macros
          .filter(({ custom }) => custom)
          .map((macro) => {
            // Collects every shortcut that plays this macro. Two of them are joined with " / ",
            // while none gives an empty string, which is falsy and so falls through to the "Assign
            // from Shortcuts" hint. Using ?? in place of || would lose that hint, because an empty
            // string is not null.
            const bindings = shortcuts.filter(({ macroId }) => macroId === macro.id);
            return (
              <MacroRow
                key={macro.id}
                binding={
                  bindings.map((it) => createControllerShortcutBindingLabel(it)).join(" / ") ||
                  "Assign from Shortcuts"
                }
                description={createMacroDescription(macro)}
                status="Macro"
                title={macro.title}
              >
                <Button
                  aria-label={`Edit ${macro.title}`}
                  onClick={() => overlay.open(<ControllerMacroOverlay macro={macro} mode="edit" />)}
                >
                  <Pencil size={13} aria-hidden="true" />
                  Edit
                </Button>
                <Button
                  aria-label={`Record ${macro.title}`}
                  onClick={() =>
                    overlay.open(<ControllerMacroOverlay macro={macro} mode="record" />)
                  }
                >
                  <Radio size={13} aria-hidden="true" />
                  Record
                </Button>
                <Button
                  aria-label={`Delete ${macro.title}`}
                  onClick={() =>
                    overlay.open(
                      <ControllerDeleteConfirmationOverlay
                        kindLabel="Macro"
                        itemLabel={macro.title}
                        onConfirm={() =>
                          controllerSettings.change((settings) => deleteMacro(settings, macro.id))
                        }
                      />,
                    )
                  }
                >
                  <Trash2 size={13} aria-hidden="true" />
                  Delete
                </Button>
              </MacroRow>
            );
          })}
      </ul>
    </>
  );
}

interface MacroRowProps {
  binding: string | undefined;
  /**
   * Buttons for the row. Without them the button container is left out altogether, as happens for
   * the turbo rows.
   */
  children?: ReactNode;
  description: string;
  status: string;
  title: string;
}

/**
 * Lays out one list entry for both kinds of row, so callers must pass finished text: the binding
 * is shown as given, with no lookup or fallback here.
 */
function MacroRow({ binding, children, description, status, title }: MacroRowProps) {
  return (
    <li className={styles.row}>
      <div className={styles.lines}>
        <small>{status}</small>
        <h4>{title}</h4>
        <p>{description}</p>
      </div>
      <Pill>{binding}</Pill>
      {children && <div className={styles.rowButtons}>{children}</div>}
    </li>
  );
}
