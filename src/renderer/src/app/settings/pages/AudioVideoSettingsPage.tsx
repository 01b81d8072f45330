/*
 * Draws the sound, voice chat and video settings and passes each change straight to the audioVideo
 * object, with no save button in between. The values shown come from its settings store, which the
 * page refreshes through the settings dialog when it opens. Device lists are combined with the
 * saved devices before they reach the selects. The page keeps one piece of state of its own:
 * whether that first refresh is still running.
 */
import { Mic, Monitor, Volume2 } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { Badge, FormRow, SettingsSection, VolumeRow } from "../../../ui-kit/index.ts";
import {
  resolveCoreGraphicsProfileDescriptorsForRuntime,
  resolveEffectiveCoreGraphicsProfileForRuntime,
} from "../../graphics/core-graphics-profiles.ts";
import { desktopShaderPresetDescriptors } from "../../graphics/shader-presets.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { withSavedDevice } from "../audio-devices.ts";
import { ChoiceRow, DeviceSelectRow, SelectRow, SwitchRow } from "../SettingRows.tsx";
import { useAudioDevices } from "./useAudioDevices.ts";
import { VoiceChatSettingsSection } from "./VoiceChatSettingsSection.tsx";

/**
 * Built once when the module loads, as the presets don't depend on any setting. The selects expect
 * the id under the name value.
 */
const shaderPresets = desktopShaderPresetDescriptors.map(({ id, label }) => ({ label, value: id }));

/**
 * Most rows send a change with just the field they edit, such as { scaling: "integer" }. An output
 * device is the exception: its id and label go together, because the label is needed later to name
 * the saved device.
 */
export function AudioVideoSettingsPage() {
  const { audioVideo, settingsDialog } = useApplication();
  // The selector returns the settings object itself, not a new one for each call, which zustand
  // would take for a change on every read.
  const { audio, video, voice } = useStore(audioVideo.settings.store, ({ settings }) => settings);
  // Disables the output device select and is passed to the voice section, so a device can't be
  // picked there before the stored choice is read. The volume, mute and video rows don't wait for
  // it and show what the store holds.
  const [isLoading, setIsLoading] = useState(true);
  // The two objects come from the application context. As long as they stay the same, the refresh
  // runs once for each time the page is opened.
  useEffect(() => {
    settingsDialog
      .load(() => audioVideo.settings.refresh(), "Audio and video settings could not be loaded.")
      .then(() => setIsLoading(false));
  }, [audioVideo, settingsDialog]);

  const devices = useAudioDevices();
  // The inner call takes the emulator's saved output, and the outer one takes that result with the
  // voice chat's. The finished list serves both output selects, so they offer the same devices.
  // The two texts name a saved device by its use, "Saved audio output" or "Saved voice output".
  const outputs = withSavedDevice(
    withSavedDevice(
      devices.outputs,
      { deviceId: audio.outputDeviceId, deviceLabel: audio.outputDeviceLabel },
      "Saved audio output",
    ),
    { deviceId: voice.outputDeviceId, deviceLabel: voice.outputDeviceLabel },
    "Saved voice output",
  );

  // Two rows show startMuted: the volume row, where active is its opposite, and the switch, which
  // changes it. With startMuted true, the volume row is muted and inactive but keeps its number.
  // The row for 3D cores shows the profile resolved for this runtime, which may differ from the
  // stored one; the stored one changes only when the user picks an option. F11 is fixed text here,
  // not a setting.
  return (
    <>
      <SettingsSection
        icon={<Volume2 size={17} />}
        title="Sound Output"
        description="Sound devices and emulator-only volume."
      >
        <DeviceSelectRow
          label="Output device"
          hint="Choose the system device used by emulator audio."
          disabled={isLoading}
          options={outputs}
          value={audio.outputDeviceId}
          onChange={(outputDeviceId, outputDeviceLabel) =>
            audioVideo.setAudioSettings({ outputDeviceId, outputDeviceLabel })
          }
        />
        <VolumeRow
          icon={<Volume2 size={15} />}
          label="Emulator volume"
          description="Changes emulator output only, not system volume."
          active={!audio.startMuted}
          muted={audio.startMuted}
          value={audio.emulatorVolume}
          onValueChange={audioVideo.setEmulatorVolume}
        />
        <SwitchRow
          label="Start muted"
          hint="Launch games muted until the player unmutes audio."
          value={audio.startMuted}
          onChange={audioVideo.setAudioMuted}
        />
      </SettingsSection>

      <VoiceChatSettingsSection
        icon={<Mic size={17} />}
        inputs={withSavedDevice(
          devices.inputs,
          { deviceId: voice.inputDeviceId, deviceLabel: voice.inputDeviceLabel },
          "Saved microphone",
        )}
        isLoading={isLoading}
        outputs={outputs}
        voice={voice}
        onChange={audioVideo.setVoiceSettings}
      />

      <SettingsSection
        icon={<Monitor size={17} />}
        title="Video Output"
        description="Player window and scaling defaults."
      >
        <ChoiceRow
          label="Display mode"
          hint="How the player window opens."
          labels={{
            windowed: "Regular window",
            fullscreenWindow: "Fullscreen window",
            fullscreen: "Fullscreen",
          }}
          value={video.displayMode}
          onChange={(displayMode) => audioVideo.setVideoSettings({ displayMode })}
        />
        <ChoiceRow
          label="Scaling"
          labels={{ fit: "Fit available area", integer: "Integer scale", stretch: "Stretch" }}
          value={video.scaling}
          onChange={(scaling) => audioVideo.setVideoSettings({ scaling })}
        />
        <ChoiceRow
          label="Aspect ratio"
          labels={{ source: "Correct aspect", wide: "Widescreen" }}
          value={video.aspectRatio}
          onChange={(aspectRatio) => audioVideo.setVideoSettings({ aspectRatio })}
        />
        <SelectRow
          label="Shader preset"
          hint="Choose a built-in look for live gameplay."
          options={shaderPresets}
          value={video.shaderPresetId}
          onChange={(shaderPresetId) => audioVideo.setVideoSettings({ shaderPresetId })}
        />
        <ChoiceRow
          label="Video performance"
          hint="Performance lowers presentation cost. Quality favors sharper presentation."
          labels={{ auto: "Auto", performance: "Performance", quality: "Quality" }}
          value={video.performanceMode}
          onChange={(performanceMode) => audioVideo.setVideoSettings({ performanceMode })}
        />
        <SelectRow
          label="3D core graphics"
          hint="Default internal-resolution profile for validated 3D cores. Unvalidated platforms use Native for now."
          options={resolveCoreGraphicsProfileDescriptorsForRuntime()}
          value={resolveEffectiveCoreGraphicsProfileForRuntime(video.coreGraphicsProfile)}
          onChange={(coreGraphicsProfile) => audioVideo.setVideoSettings({ coreGraphicsProfile })}
        />
        <SwitchRow
          label="Frame counter"
          hint="Show rendered FPS in the top-left corner while a game is running."
          value={video.showFrameRateCounter}
          onChange={(showFrameRateCounter) => audioVideo.setVideoSettings({ showFrameRateCounter })}
        />
        <FormRow label="Fullscreen shortcut" control={<Badge size="md">F11</Badge>} />
      </SettingsSection>
    </>
  );
}
