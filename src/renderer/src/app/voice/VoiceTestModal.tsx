/*
 * Renders a dialog in which the user starts a microphone test, watches the live level beside the
 * activation threshold, and sets that threshold by hand or from the samples heard. The test object
 * lives as long as the dialog and feeds it through a store. The settings belong to the parent,
 * which gets changes through onChange and hands them back as props.
 */
import {
  mapDesktopVoiceSettings,
  recommendVoiceThreshold,
  resolveVoiceInputLevelStatus,
  type StoredVoiceSettings,
  type VoiceInputLevelStatus,
} from "@retrovane/voice-sdk";
import { Mic } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { Button, Modal, PanelHeader, Pill, ProgressBar, VolumeRow } from "../../ui-kit/index.ts";
import styles from "./VoiceTestModal.module.css";
import { VoiceInputTest } from "./voice-input-test.ts";

/**
 * The first level comes at once and the next ones every 100 ms, so six are there after about half
 * a second.
 */
const fewestSamples = 6;

const statusLabels: Record<VoiceInputLevelStatus, string> = {
  clipping: "Very loud input detected.",
  muted: "Start the test and speak normally.",
  silent: "Waiting for your voice.",
  speaking: "Voice detected.",
};

interface VoiceTestModalProps {
  onChange: (changes: Partial<StoredVoiceSettings>) => void;
  onClose: () => void;
  voice: StoredVoiceSettings;
}

/** Shows what the microphone hears, and where it opens. */
export function VoiceTestModal({ onChange, onClose, voice }: VoiceTestModalProps) {
  // The initializer makes one test for the life of the dialog; a new one per render would lose the
  // running capture.
  const [test] = useState(() => new VoiceInputTest());
  const { errorMessage, inputLevel, running, samples } = useStore(test.store);
  // stop itself is the cleanup, so closing the dialog releases the microphone, even one that is
  // still being opened.
  useEffect(() => test.stop, [test]);
  const settings = mapDesktopVoiceSettings(voice);
  const { threshold } = settings;
  // A test that isn't running counts as muted, which is why that label asks to start it.
  const status = resolveVoiceInputLevelStatus({ inputLevel, muted: !running, threshold });
  const levelPercent = Math.round(inputLevel * 100);
  const suggestThreshold = () => {
    // Levels run from 0 to 1, the setting in percent. A recommendation of 0.034 gives 3 and is
    // raised to 5; 0.97 gives 97 and is lowered to 90.
    const suggested = Math.round(recommendVoiceThreshold(samples) * 100);
    onChange({ activationThreshold: Math.min(90, Math.max(5, suggested)) });
  };
  return (
    <Modal open title="Voice Test" width={600} onClose={onClose}>
      <div className={styles.test}>
        <PanelHeader
          icon={<Mic size={17} />}
          title={voice.inputDeviceLabel ?? "System microphone"}
          subtitle={<span aria-live="polite">{statusLabels[status]}</span>}
          actions={
            <Pill variant={status === "speaking" ? "green" : "violet"}>{`${levelPercent}%`}</Pill>
          }
        />
        <div className={styles.meter}>
          <ProgressBar aria-label="Microphone level" value={levelPercent} />
          <span className={styles.threshold} style={{ left: `${voice.activationThreshold}%` }} />
        </div>
        {errorMessage && (
          <p role="alert" className={styles.error}>
            {errorMessage}
          </p>
        )}
        <div className={styles.buttons}>
          <Button
            variant={running ? "default" : "primary"}
            onClick={() => (running ? test.stop() : test.start(settings))}
          >
            {running ? "Stop Test" : "Start Test"}
          </Button>
          <Button disabled={samples.length < fewestSamples} onClick={suggestThreshold}>
            Use Suggested Threshold
          </Button>
        </div>
        <VolumeRow
          icon={<Mic size={15} />}
          label="Voice activation threshold"
          description="Raise it if background noise opens the mic."
          active={running}
          value={voice.activationThreshold}
          onValueChange={(activationThreshold) => onChange({ activationThreshold })}
        />
      </div>
    </Modal>
  );
}
