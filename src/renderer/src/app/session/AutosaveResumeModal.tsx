/*
 * Shows the question that stands between choosing a game and launching it, as long as the
 * session's store holds a pending resume. Both answers, and closing the dialog, call the session
 * with no state kept here; the dialog goes once the session clears that entry.
 */
import { Play, RotateCcw } from "lucide-react";
import type { MouseEvent } from "react";
import { useStore } from "zustand";
import { Badge, Button, Modal } from "../../ui-kit/index.ts";
import { formatDateTime } from "../format-date.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./session-dialogs.module.css";

/** Asks whether a game goes on where it was left. */
export function AutosaveResumeModal() {
  const { session } = useApplication();
  const resume = useStore(session.store, (state) => state.pendingAutosaveResume);
  if (!resume) return null;
  // An autosave older than the game's own save would take the player back, so this flag adds a
  // warning and takes the primary look and the focus off the resume button.
  const { isOlderThanGameSave, libraryGameId, previewImageUrl, title, updatedAt } = resume;
  return (
    <Modal
      open
      title="Resume Autosave?"
      disableBackdropClose
      onClickCapture={ignoreSecondClick}
      onClose={session.dismissAutosaveResume}
    >
      {previewImageUrl ? (
        <img className={styles.preview} src={previewImageUrl} alt="" />
      ) : (
        <div className={styles.noPreview}>No Preview</div>
      )}
      <Badge>{updatedAt ? `Autosaved ${formatDateTime(updatedAt)}` : "Autosave available"}</Badge>
      <h3 className={styles.game}>{title}</h3>
      <p className={styles.text}>Pick up from the managed autosave or start a clean boot.</p>
      {isOlderThanGameSave && (
        <p className={styles.text}>The game has saved by itself since then.</p>
      )}
      <div className={styles.actions}>
        <Button onClick={() => session.startFreshLaunch(libraryGameId)}>
          <RotateCcw size={14} aria-hidden="true" /> Start Fresh
        </Button>
        <Button
          variant={isOlderThanGameSave ? "default" : "primary"}
          autoFocus={!isOlderThanGameSave}
          onClick={() => session.resumeAutosaveLaunch(libraryGameId)}
        >
          <Play size={14} aria-hidden="true" /> Resume Autosave
        </Button>
      </div>
    </Modal>
  );
}

/** A double click on a game would else answer the question that its first click opened. */
function ignoreSecondClick(event: MouseEvent): void {
  // The browser counts quick clicks in detail: 1 for the first, 2 for the second, 0 for a press by
  // keyboard. Stopped in the capture phase, the second never reaches a button.
  if (event.detail > 1) event.stopPropagation();
}
