/*
 * Asks the player before or after a launch that needs a decision: a compatibility notice that can
 * be cancelled or overruled, and a notice about a missing BIOS that leads to the settings. Both
 * follow from state in the stores and not from a call to open them. Both give way while the
 * settings are open, so two dialogs don't compete.
 */
import { useState } from "react";
import { useStore } from "zustand";
import { Button, Modal } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { isBiosLaunchErrorMessage } from "../session/launch-error.ts";
import { resolveMacCompatibilityLaunchNotice } from "./launch-notices.ts";
import styles from "./launch-prompts.module.css";
import { selectLibraryGames, useDesktopHomeModel } from "./useDesktopHomeModel.ts";

/**
 * A window 500px wide gives 468px, which leaves 32px free; from 592px on the width stays 560px.
 */
const promptWidth = "min(560px, calc(100vw - 32px))";

export function MacCompatibilityPrompt() {
  const { libraryView } = useApplication();
  const areSettingsOpen = useAreSettingsOpen();
  const gameId = useStore(libraryView.store, (state) => state.macCompatibilityLaunchGameId);
  // Without a waiting launch, or when its game has left the library, nothing is found and no
  // prompt appears.
  const game = useDesktopHomeModel(selectLibraryGames).find(({ id }) => id === gameId);
  const notice = game && resolveMacCompatibilityLaunchNotice(game);
  // Opening the settings only hides the prompt. The waiting game stays in the store, so the
  // question returns when they close.
  if (!notice || areSettingsOpen) return null;
  return (
    <Modal open title={notice.title} width={promptWidth} onClose={libraryView.cancelMacLaunch}>
      <p className={styles.lead}>{notice.lead}</p>
      <p className={styles.body}>{notice.body}</p>
      <div className={styles.actions}>
        <Button size="md" onClick={libraryView.cancelMacLaunch}>
          Cancel
        </Button>
        <Button size="md" variant="primary" onClick={libraryView.continueMacLaunch}>
          Continue Anyway
        </Button>
      </div>
    </Modal>
  );
}

/** Asks anew for each launch: every one begins without an error. */
export function BiosRequiredPrompt() {
  const { session } = useApplication();
  const message = useStore(session.store, (state) => state.launchErrorMessage);
  if (!message || !isBiosLaunchErrorMessage(message)) return null;
  // The key gives another message a fresh prompt that isn't dismissed. The same message appears
  // again only after the error was cleared in between, which removes this component and its state.
  return <DismissibleBiosPrompt key={message} message={message} />;
}

function DismissibleBiosPrompt({ message }: { message: string }) {
  const { settingsDialog } = useApplication();
  const areSettingsOpen = useAreSettingsOpen();
  // Kept here and not in the session, so dismissing the prompt leaves the launch error in place
  // for others to show.
  const [isDismissed, setIsDismissed] = useState(false);
  const dismiss = () => setIsDismissed(true);
  return (
    <Modal
      open={!isDismissed && !areSettingsOpen}
      title="BIOS Required"
      width={promptWidth}
      onClose={dismiss}
    >
      <p className={styles.body}>{message}</p>
      <div className={styles.actions}>
        <Button size="md" onClick={dismiss}>
          Dismiss
        </Button>
        <Button
          size="md"
          variant="primary"
          onClick={() => {
            // Without this the prompt would only hide behind the settings and come back when they
            // close.
            dismiss();
            settingsDialog.open("bios");
          }}
        >
          Open BIOS Settings
        </Button>
      </div>
    </Modal>
  );
}

function useAreSettingsOpen(): boolean {
  const { settingsDialog } = useApplication();
  return useStore(settingsDialog.store, ({ isOpen }) => isOpen);
}
