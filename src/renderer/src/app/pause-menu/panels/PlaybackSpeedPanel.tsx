/*
 * Offers the list of game speeds as a set of rows with one button each and marks the one in use.
 * The mark comes from the playback speed store, not from the click, so a choice that panelActions
 * refuses leaves it where it was.
 */
import { desktopGameSpeeds } from "@retrovane/shared/settings";
import { Gauge } from "lucide-react";
import { useStore } from "zustand";
import { Button } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import styles from "../pause-menu.module.css";
import { InGamePanel, PanelRow } from "./InGamePanel.tsx";

export function PlaybackSpeedPanel() {
  const { panelActions, playbackSpeed } = useApplication();
  // Rows count from 0 here because this panel has no toolbar button to take the first position.
  // The speed itself serves as key, label and compared value, so the list must not hold
  // duplicates.
  const activeSpeed = useStore(playbackSpeed.store, (state) => state.activePlaybackSpeed);
  return (
    <InGamePanel
      eyebrow="Playback"
      title="Game speed"
      description="Choose the playback speed for the running emulator session."
      hints={[
        ["Arrows", "Speed"],
        ["A", "Apply"],
        ["B", "Back"],
      ]}
    >
      <div className={styles.speeds}>
        {desktopGameSpeeds.map((speed, index) => (
          <PanelRow
            key={speed}
            index={index}
            label={speed}
            value={speed === activeSpeed ? "Current" : undefined}
            className={styles.speed}
          >
            <Button
              active={speed === activeSpeed}
              aria-pressed={speed === activeSpeed}
              onClick={() => panelActions.selectPlaybackSpeed(speed)}
            >
              <Gauge size={28} aria-hidden="true" />
              {speed}
            </Button>
          </PanelRow>
        ))}
      </div>
    </InGamePanel>
  );
}
