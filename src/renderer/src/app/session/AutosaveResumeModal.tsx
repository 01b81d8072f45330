import { Play, RotateCcw } from "lucide-react";
import { useStore } from "zustand";
import { Button, Modal } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./session-dialogs.module.css";

/** Asks whether a game goes on where it was left. */
export function AutosaveResumeModal() {
  const { session } = useApplication();
  const resume = useStore(session.store, (state) => state.pendingAutosaveResume);
  if (!resume) return null;
  const { libraryGameId, previewImageUrl, title, updatedAt } = resume;
  return (
    <Modal
      open
      title={title}
      // The second click of a double click on a game would dismiss what the first one opened.
      disableBackdropClose
      onClose={session.dismissAutosaveResume}
    >
      {previewImageUrl && <img className={styles.preview} src={previewImageUrl} alt="" />}
      <p className={styles.text}>
        You can go on where you left off
        {updatedAt && <> on {new Date(updatedAt).toLocaleString()}</>}, or start the game anew.
      </p>
      <div className={styles.actions}>
        <Button onClick={() => session.startFreshLaunch(libraryGameId)}>
          <RotateCcw size={14} aria-hidden="true" /> Start fresh
        </Button>
        <Button
          variant="primary"
          autoFocus
          onClick={() => session.resumeAutosaveLaunch(libraryGameId)}
        >
          <Play size={14} aria-hidden="true" /> Resume
        </Button>
      </div>
    </Modal>
  );
}
