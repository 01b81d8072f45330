import { useEffect, useId, useState } from "react";
import { desktop } from "../../desktop.ts";
import { Toggle } from "../../ui-kit/index.ts";
import type { Attempt } from "./FirstPage.tsx";
import styles from "./first-page.module.css";

/** Whether the next game's last half minute can be kept as a clip. */
export function ReplayToggle({ attempt }: { attempt: Attempt }) {
  const labelId = useId();
  const [isOn, setIsOn] = useState(false);

  useEffect(() => {
    attempt(async () => setIsOn((await desktop.getAppSettings()).clips.replayBufferEnabled));
  }, [attempt]);

  const change = (replayBufferEnabled: boolean) =>
    attempt(async () => {
      const { clips } = await desktop.getAppSettings();
      const saved = await desktop.saveClipSettings({ ...clips, replayBufferEnabled });
      setIsOn(saved.clips.replayBufferEnabled);
    });

  return (
    <span className={styles.replay}>
      <span id={labelId}>Record for clips</span>
      <Toggle aria-labelledby={labelId} on={isOn} onChange={change} />
    </span>
  );
}
