/*
 * Shows the game's volume and mute, and the volume of other players' voices when the room offers
 * voice. The values come from two stores, the audio and video settings and the room, and changes
 * go back through audioVideo, so the panel keeps no copy of its own.
 */
import { Headphones, Volume2 } from "lucide-react";
import { useStore } from "zustand";
import { Toggle, VolumeRow } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import styles from "../pause-menu.module.css";
import { InGamePanel, PanelRow } from "./InGamePanel.tsx";

export function AudioPanel() {
  const { audioVideo, room } = useApplication();
  // One flag, startMuted, stands for the mute switch and for the launch default; it also turns the
  // volume row inactive, while its percentage stays visible.
  const { audio, voice } = useStore(audioVideo.settings.store, ({ settings }) => settings);
  const { voiceDeafened, voiceRoomAvailable } = useStore(room.store);
  // The row indexes follow the order on the screen. The voice row can be absent and therefore
  // comes last, so that the other two keep 0 and 1.
  return (
    <InGamePanel
      eyebrow="Audio"
      title="Emulator volume"
      description="Controls Retrovane emulator output only, not system volume."
      hints={[
        ["Up / Down", "Setting"],
        ["Left / Right", "Volume"],
        ["A", "Toggle mute"],
        ["B", "Back"],
      ]}
    >
      <PanelRow index={0} label="Game volume" value={`${audio.emulatorVolume}%`}>
        <VolumeRow
          className={styles.volume}
          icon={<Volume2 size={18} aria-hidden="true" />}
          label="Game volume"
          description="Saved here and in App Settings."
          active={!audio.startMuted}
          muted={audio.startMuted}
          value={audio.emulatorVolume}
          onValueChange={audioVideo.setEmulatorVolume}
        />
      </PanelRow>
      <PanelRow index={1} label="Mute game audio" value={audio.startMuted ? "On" : "Off"}>
        <span className={styles.rowText}>
          <strong>Mute game audio</strong>
          <span>Applies now and becomes the launch default.</span>
        </span>
        <Toggle
          aria-label="Mute game audio"
          on={audio.startMuted}
          onChange={audioVideo.setAudioMuted}
        />
      </PanelRow>
      {voiceRoomAvailable && (
        <PanelRow index={2} label="Voice volume" value={`${voice.outputVolume}%`}>
          <VolumeRow
            className={styles.volume}
            icon={<Headphones size={18} aria-hidden="true" />}
            label="Voice volume"
            description="Balances other players separately from game audio."
            active={!voiceDeafened}
            value={voice.outputVolume}
            onValueChange={(outputVolume) => audioVideo.setVoiceSettings({ outputVolume })}
          />
        </PanelRow>
      )}
    </InGamePanel>
  );
}
