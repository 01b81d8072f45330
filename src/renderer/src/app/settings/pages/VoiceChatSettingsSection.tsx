/*
 * Draws the voice chat part of the settings from what its parent passes in: the voice record, the
 * device lists and a loading flag. An edit goes up through onChange as a partial record and shows
 * once the parent passes the new `voice` down. The one piece of state kept here is whether the
 * test window is open. That window gets the same record and the same onChange, so edits made in it
 * take the same path.
 */
import type { DesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { Headphones, Mic } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Button, SettingsSection, VolumeRow } from "../../../ui-kit/index.ts";
import { VoiceTestModal } from "../../voice/VoiceTestModal.tsx";
import type { AudioDeviceOption } from "../audio-devices.ts";
import { ChoiceRow, DeviceSelectRow, SwitchRow } from "../SettingRows.tsx";

/**
 * Taken from the shared snapshot type, so the fields can't drift apart from the settings record.
 */
type VoiceSettings = DesktopAudioVideoSettingsSnapshot["voice"];

interface VoiceChatSettingsSectionProps {
  icon: ReactNode;
  inputs: readonly AudioDeviceOption[];
  /**
   * While true, the test button, the voice mode and both device rows are disabled. The switches
   * and volume rows don't look at it.
   */
  isLoading: boolean;
  outputs: readonly AudioDeviceOption[];
  voice: VoiceSettings;
  /**
   * Gets only the fields that change, and the parent has to merge them. Two controls send a pair:
   * a device row sends the id with its label, so that the stored label belongs to the stored
   * device, and noise cleanup sets both of its flags.
   */
  onChange: (changes: Partial<VoiceSettings>) => void;
}

/**
 * Noise cleanup is one switch over two flags and shows as on only if both are. With echo
 * cancellation on and noise suppression off it reads as off, and switching it on sets both. The
 * activation threshold is active in the "voiceActivation" mode alone, and the voice volume only
 * while voice is on by default.
 */
export function VoiceChatSettingsSection({
  icon,
  inputs,
  isLoading,
  outputs,
  voice,
  onChange,
}: VoiceChatSettingsSectionProps) {
  // The test window is mounted only while this is true, so closing it unmounts it, and opening it
  // again starts with fresh component state.
  const [isTesting, setIsTesting] = useState(false);
  return (
    <SettingsSection
      icon={icon}
      title="Voice Chat"
      description="Microphone defaults for multiplayer rooms."
      actions={
        <Button disabled={isLoading} onClick={() => setIsTesting(true)}>
          <Mic size={14} aria-hidden="true" />
          Test
        </Button>
      }
    >
      <SwitchRow
        label="Use voice in new rooms"
        name="Use voice in new multiplayer rooms"
        hint="You can still turn it off before creating an invite."
        value={voice.enabledByDefault}
        onChange={(enabledByDefault) => onChange({ enabledByDefault })}
      />
      <ChoiceRow
        label="Default voice mode"
        hint="Push to talk can be bound in Controller shortcuts."
        disabled={isLoading}
        labels={{
          voiceActivation: "Voice activation",
          pushToTalk: "Push to talk",
          mutedOnJoin: "Muted on join",
        }}
        value={voice.mode}
        onChange={(mode) => onChange({ mode })}
      />
      <DeviceSelectRow
        label="Microphone"
        hint="Choose the input device used for multiplayer voice."
        disabled={isLoading}
        options={inputs}
        value={voice.inputDeviceId}
        onChange={(inputDeviceId, inputDeviceLabel) =>
          onChange({ inputDeviceId, inputDeviceLabel })
        }
      />
      <DeviceSelectRow
        label="Voice output"
        hint="Choose where other players are heard."
        disabled={isLoading}
        options={outputs}
        value={voice.outputDeviceId}
        onChange={(outputDeviceId, outputDeviceLabel) =>
          onChange({ outputDeviceId, outputDeviceLabel })
        }
      />
      <VolumeRow
        icon={<Headphones size={15} />}
        label="Voice volume"
        description="Controls multiplayer voice volume."
        active={voice.enabledByDefault}
        value={voice.outputVolume}
        onValueChange={(outputVolume) => onChange({ outputVolume })}
      />
      <VolumeRow
        icon={<Mic size={15} />}
        label="Voice activation threshold"
        description="Higher values require a louder voice before transmitting."
        active={voice.mode === "voiceActivation"}
        value={voice.activationThreshold}
        onValueChange={(activationThreshold) => onChange({ activationThreshold })}
      />
      <SwitchRow
        label="Noise cleanup"
        hint="Reduce background noise and echo when your device supports it."
        value={voice.echoCancellationEnabled && voice.noiseSuppressionEnabled}
        onChange={(on) => onChange({ echoCancellationEnabled: on, noiseSuppressionEnabled: on })}
      />
      {isTesting && (
        <VoiceTestModal voice={voice} onChange={onChange} onClose={() => setIsTesting(false)} />
      )}
    </SettingsSection>
  );
}
