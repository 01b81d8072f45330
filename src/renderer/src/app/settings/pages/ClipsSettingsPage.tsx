/*
 * Draws the clip page of the settings, with a section for the replay buffer and one for how clips
 * are written. Both read one record, the "clips" section from useAppSettingsSection, and a control
 * hands `change` an object with just the field it edits. The format field is read-only text and
 * isn't tied to a setting.
 */
import { desktopClipReplayLengthSeconds } from "@retrovane/shared/settings";
import { Clapperboard, RotateCcw } from "lucide-react";
import { FormRow, Input, SettingsSection } from "../../../ui-kit/index.ts";
import { ChoiceRow, SelectRow, SwitchRow } from "../SettingRows.tsx";
import { useAppSettingsSection } from "../useAppSettingsSection.ts";

/**
 * Built once when the module loads, since the choices don't depend on the settings. An entry of 30
 * would become the label "30 seconds" with the value 30, so the choice goes back to `change` as a
 * plain number of seconds.
 */
const replayLengths = desktopClipReplayLengthSeconds.map((value) => ({
  label: `${value} seconds`,
  value,
}));

export function ClipsSettingsPage() {
  // While replayBufferEnabled is false, the length row still shows its stored value but can't be
  // changed, and its hint says why. Switching the buffer off sends that flag alone, so the chosen
  // length isn't part of the change.
  const [clips, change] = useAppSettingsSection("clips", "Clip settings");
  return (
    <>
      <SettingsSection
        icon={<RotateCcw size={17} />}
        title="Replay Buffer"
        description="Rolling capture can be enabled when you want instant clip saves."
      >
        <SwitchRow
          label="Enable replay buffer"
          hint="Keeps a short rolling clip available while a game is running. Leave off for best performance."
          value={clips.replayBufferEnabled}
          onChange={(replayBufferEnabled) => change({ replayBufferEnabled })}
        />
        <SelectRow
          label="Replay length"
          hint={
            clips.replayBufferEnabled
              ? "Longer buffers use more temporary disk space while playing."
              : "Enable the replay buffer to choose how much gameplay it keeps."
          }
          disabled={!clips.replayBufferEnabled}
          options={replayLengths}
          value={clips.replayLengthSeconds}
          onChange={(replayLengthSeconds) => change({ replayLengthSeconds })}
        />
      </SettingsSection>
      <SettingsSection
        icon={<Clapperboard size={17} />}
        title="Clip Output"
        description="Desktop clips are encoded locally into managed MP4 files."
      >
        <FormRow label="Format" control={<Input aria-label="Format" readOnly value="MP4" />} />
        <ChoiceRow
          label="Quality"
          hint="Standard is tuned for lower capture overhead; high keeps more detail."
          labels={{ standard: "Standard", high: "High" }}
          value={clips.quality}
          onChange={(quality) => change({ quality })}
        />
      </SettingsSection>
    </>
  );
}
