/*
 * Shows the display settings of the running game, one row for each entry that panelActions lists.
 * A row carries its own options, and each option its own choose function, so the components here
 * only decide how to present them. Up to five options become buttons; from six on they become a
 * dropdown with a description.
 */
import { useStore } from "zustand";
import { Button, Select } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import type { PanelProps } from "../InGamePauseMenu.tsx";
import styles from "../pause-menu.module.css";
import { InGamePanel, PanelRow } from "./InGamePanel.tsx";
import type { VideoRow } from "./video-rows.ts";

export function VideoPanel({ session }: PanelProps) {
  const { audioVideo, home, panelActions } = useApplication();
  // These four results are dropped on purpose: the calls subscribe the panel. listVideoRows reads
  // its values at the moment it is called, for instance through getState, and subscribes to
  // nothing, so without these lines a changed setting could leave old rows on screen.
  useStore(audioVideo.settings.store);
  useStore(audioVideo.store);
  useStore(home.store);
  useStore(panelActions.store);
  return (
    <InGamePanel
      eyebrow="Video"
      title="Display"
      description="Tune the running game view without changing older 2D systems unless you choose to."
      hints={[
        ["Up / Down", "Setting"],
        ["Left / Right", "Change"],
        ["A", "Apply"],
        ["B", "Back"],
      ]}
    >
      {panelActions.listVideoRows(session).map((row, index) => (
        <PanelRow
          key={row.label}
          index={index}
          label={row.label}
          value={row.options.find(({ isCurrent }) => isCurrent)?.label}
        >
          <span className={styles.rowText}>
            <strong>{row.label}</strong>
            <span>{row.text}</span>
          </span>
          {row.options.length > 5 ? <ShaderChoice row={row} /> : <Options row={row} />}
        </PanelRow>
      ))}
    </InGamePanel>
  );
}

/**
 * Labels serve as keys, so they must differ within a row.
 */
function Options({ row }: { row: VideoRow }) {
  return (
    <span className={styles.rowActions}>
      {row.options.map(({ choose, isCurrent, label }) => (
        <Button
          key={label}
          size="md"
          variant={isCurrent ? "primary" : "default"}
          aria-pressed={isCurrent}
          onClick={choose}
        >
          {label}
        </Button>
      ))}
    </span>
  );
}

function ShaderChoice({ row: { options } }: { row: VideoRow }) {
  // Is -1 when no option is current. The dropdown receives that -1 as it is, while the text beside
  // it falls back to the first option; with no options at all that text stays empty.
  const current = options.findIndex(({ isCurrent }) => isCurrent);
  const { description, label } = options[Math.max(0, current)] ?? {};
  // The dropdown's values are positions in the options array, so the index it reports leads
  // straight back to the option to choose.
  return (
    <span className={styles.choice}>
      <Select
        aria-label="Shader preset"
        size="lg"
        options={options.map((option, value) => ({ label: option.label, value }))}
        value={current}
        width={220}
        onChange={(index) => options[index]?.choose()}
      />
      <span className={styles.choiceText}>
        <strong>{label}</strong> {description}
      </span>
    </span>
  );
}
