/*
 * Turns the session's close problem into a dialog with a title, a reason and the price of closing
 * at once. A refused close lets the player go back to the game; a slow one is still under way, so
 * it offers nothing but closing anyway. The dialog goes when the session clears the problem.
 */
import { useStore } from "zustand";
import { Button, Modal } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import type { CloseProblem } from "./emulator-session.ts";
import styles from "./session-dialogs.module.css";

/** Shows why a game doesn't close, and what closing it all the same would cost. */
export function CloseProblemModal() {
  const { pauseMenuActions, session } = useApplication();
  const problem = useStore(session.store, (state) => state.closeProblem);
  if (!problem) return null;
  const { loss, text, title } = describeCloseProblem(problem);
  // Escape, the close button and the button to keep playing all hang on this, because in a slow
  // close there is no game to return to.
  const canKeepPlaying = problem.kind === "refused";
  return (
    <Modal
      open
      title={title}
      disableBackdropClose
      disableEscClose={!canKeepPlaying}
      hideClose={!canKeepPlaying}
      onClose={pauseMenuActions.keepPlaying}
    >
      <p className={styles.text}>{text}</p>
      <p className={styles.text}>{loss}</p>
      <div className={styles.actions}>
        <Button onClick={session.closeAnyway}>Close anyway</Button>
        {canKeepPlaying && (
          <Button variant="primary" autoFocus onClick={pauseMenuActions.keepPlaying}>
            Keep playing
          </Button>
        )}
      </div>
    </Modal>
  );
}

/**
 * A refusal brings its own message as the text; for a slow close the text depends on whether a
 * clip or the game's files are being written.
 */
function describeCloseProblem(problem: CloseProblem) {
  if (problem.kind === "refused") {
    const { isWritingClip, message, unwritten } = problem;
    const clipLoss = isWritingClip ? " Your clip may be lost, too." : "";
    return {
      loss:
        unwritten === "place"
          ? `Closing it anyway loses your place since the last autosave.${clipLoss}`
          : "Closing it anyway loses what the game saved since then.",
      text: message,
      title: "The game is still open",
    };
  }
  // The clip comes first: while it is being written, the game's files go unmentioned.
  return problem.isWritingClip
    ? {
        loss: "Closing the game now loses the clip.",
        text: "Your clip is still being written. The game closes as soon as it is done.",
        title: "Saving your clip",
      }
    : {
        loss: "Closing the game now may lose what it saved last.",
        text: "The game is still writing its files. It closes as soon as it is done.",
        title: "Closing the game",
      };
}
