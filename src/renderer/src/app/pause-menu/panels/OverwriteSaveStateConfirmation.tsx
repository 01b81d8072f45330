/*
 * Asks whether an occupied save slot may be replaced, and hands the answer to the save state code.
 * It holds no answer itself: both buttons call straight into saveStates. Keyboard focus moves into
 * the question while it is mounted and goes back to the surrounding menu afterwards.
 */
import type { SaveStateSlotId } from "@retrovane/shared/emulation";
import { TriangleAlert } from "lucide-react";
import { useEffect, useId, useRef } from "react";
import { Button } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { describeSaveStateSlot } from "../../session/save-states.ts";
import styles from "../pause-menu.module.css";
import { ControlHints } from "./InGamePanel.tsx";

/** Lies over the whole menu until it is answered; like the menu it isn't marked as modal. */
export function OverwriteSaveStateConfirmation({ slotId }: { slotId: SaveStateSlotId }) {
  const { saveStates } = useApplication();
  const textId = useId();
  const ref = useRef<HTMLDivElement>(null);
  // The empty dependency list ties the focus change to mounting and unmounting, so a rerender
  // doesn't pull focus away from a button.
  useEffect(() => {
    // The parent is remembered now because React has already cleared the ref by the time the
    // cleanup runs. It has to be a focusable element for focus to return to it. The question
    // itself can take focus through its tabIndex of -1, which keeps it out of the Tab order.
    const menu = ref.current?.parentElement;
    ref.current?.focus();
    return () => menu?.focus();
  }, []);
  return (
    <div
      ref={ref}
      role="alertdialog"
      aria-label="Overwrite save state"
      aria-describedby={textId}
      tabIndex={-1}
      className={styles.question}
    >
      <div className={styles.questionCard}>
        <TriangleAlert size={28} aria-hidden="true" />
        <span className={styles.eyebrow}>Overwrite Save</span>
        <div id={textId} className={styles.headerText}>
          <h2 className={styles.title}>{describeSaveStateSlot(slotId)} already has a save.</h2>
          <p className={styles.description}>
            Saving here replaces the existing screenshot and state file for this slot.
          </p>
        </div>
        <ControlHints
          hints={[
            ["A", "Overwrite"],
            ["B", "Cancel"],
          ]}
        />
        <div className={styles.questionButtons}>
          <Button size="lg" onClick={saveStates.cancelOverwriteSaveStateSlot}>
            Cancel
          </Button>
          <Button
            size="lg"
            variant="primary"
            className={styles.dangerous}
            onClick={saveStates.confirmOverwriteSaveStateSlot}
          >
            Overwrite
          </Button>
        </div>
      </div>
    </div>
  );
}
