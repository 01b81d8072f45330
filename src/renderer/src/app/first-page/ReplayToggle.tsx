/*
 * Shows the clip-recording switch with its current value from the shared settings store. Mounting
 * rereads the settings, and a flip writes the new value through the same `appSettings`; both go
 * through `attempt` with a toast function and a message for failure.
 */
import { useEffect, useId } from "react";
import { useStore } from "zustand";
import { Toggle } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { attempt } from "../toasts/attempt.ts";
import styles from "./first-page.module.css";

/** Whether the next game's last half minute can be kept as a clip. */
export function ReplayToggle() {
  // The id ties the switch to the visible text, which serves as its accessible name.
  const labelId = useId();
  const { appSettings, toasts } = useApplication();
  const isOn = useStore(appSettings.store, ({ settings }) => settings.clips.replayBufferEnabled);

  useEffect(() => {
    attempt(toasts.showToast, "Settings couldn't be read", () => appSettings.refresh());
  }, [appSettings, toasts]);

  const change = (replayBufferEnabled: boolean) =>
    attempt(toasts.showToast, "That couldn't be saved", async () => {
      await appSettings.update("clips", { replayBufferEnabled });
    });

  return (
    <span className={styles.replay}>
      <span id={labelId}>Record for clips</span>
      <Toggle aria-labelledby={labelId} on={isOn} onChange={change} />
    </span>
  );
}
