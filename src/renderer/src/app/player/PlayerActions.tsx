/*
 * Draws the row of buttons over the running game and ties each to one controller of the
 * application. The buttons keep no state of their own: what they show is read from the session and
 * the stores, and a press only calls a controller, whose store then brings the new look. Being in
 * a room with active gameplay locks saving and speed and adds the voice button.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  Camera,
  Clapperboard,
  Menu,
  Mic,
  MicOff,
  Play,
  Save,
  Volume2,
  VolumeX,
  X,
} from "lucide-react";
import type { MouseEvent, ReactNode } from "react";
import { useStore } from "zustand";
import { giveUpFocusAfterClick, IconButton } from "../../ui-kit/index.ts";
import { isGameplayActive } from "../pause-menu/shared-room.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./PlayerPanel.module.css";

/**
 * The name becomes the label for screen readers and the title the tooltip, so the first can say
 * more than the second.
 */
interface ActionProps {
  active?: boolean;
  children: ReactNode;
  className?: string | undefined;
  disabled?: boolean;
  name: string;
  title: string;
  onPress: () => void;
}

function Action({
  active = false,
  children,
  className,
  disabled,
  name,
  onPress,
  title,
}: ActionProps) {
  // The focus step comes first, while the click event is at hand. PlayerPanel shows the buttons
  // for as long as it holds the focus, so what a click does to the focus decides whether they can
  // hide again. The action itself gets no event, which lets methods such as cyclePlaybackSpeed be
  // passed as they are.
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    giveUpFocusAfterClick(event);
    onPress();
  };
  return (
    <IconButton
      size="sm"
      active={active}
      aria-label={name}
      className={className}
      disabled={disabled}
      title={title}
      onClick={press}
    >
      {children}
    </IconButton>
  );
}

/** What can be done to the running game with the mouse. */
export function PlayerActions({ session }: { session: RunnerActiveSession }) {
  const application = useApplication();
  const { audioVideo, clips, playbackSpeed, saveStates, screenshots } = application;
  const { sessionId } = session;
  const isPaused = session.runState === "paused";
  // Muting is read from the audio settings and not from the session, so the button looks the same
  // for the next game.
  const isMuted = useStore(audioVideo.settings.store, ({ settings }) => settings.audio.startMuted);
  const speed = useStore(playbackSpeed.store, ({ activePlaybackSpeed }) => activePlaybackSpeed);
  const isCapturing = useStore(screenshots.store, ({ capturePending }) => capturePending);
  // With no selector this follows the whole clips state, and any change to it renders the row
  // again.
  const { capturePending: isSavingClip, status } = useStore(clips.store);
  const { manualRecordingActive: isRecording, replayBufferActive: hasReplay } = status;
  // The selector reduces the room to a yes or no, so changes in the room that leave the answer
  // alone cause no render.
  const isInRoom = useStore(application.room.store, (room) => isGameplayActive(session, room));
  // The icons are hidden from screen readers because each button already has a label.
  const icon = { size: 14, "aria-hidden": true } as const;

  // Saving is checked first: while a clip is being saved, the button says so even if the replay
  // buffer is on. Only the middle case, with the buffer on and nothing being saved, leaves the
  // button enabled.
  const clip = isSavingClip
    ? { name: "Clip is being saved", title: "Saving clip" }
    : hasReplay
      ? { name: "Save replay clip", title: "Save replay clip" }
      : { name: "Replay buffer is disabled", title: "Replay buffer disabled" };
  // Used only while the game runs. For a paused game the button offers to resume instead, but it
  // keeps the recording style if a recording is active.
  const menu = isRecording
    ? { name: "Recording active. Open game menu", title: "Recording active" }
    : { name: "Open game menu", title: "Menu" };

  return (
    <>
      <Action
        {...(isPaused ? { name: "Resume game", title: "Resume" } : menu)}
        className={isRecording ? styles.recordingMenu : undefined}
        onPress={() => application.pauseMenuActions.togglePauseMenu()}
      >
        {isPaused ? <Play {...icon} /> : <Menu {...icon} />}
      </Action>
      <Action
        disabled={isInRoom}
        name="Save state"
        title={isInRoom ? "Disabled during multiplayer" : "Save state"}
        onPress={() => saveStates.saveState(sessionId, "slot-1")}
      >
        <Save {...icon} />
      </Action>
      <Action
        active={isCapturing}
        disabled={isCapturing}
        name={isCapturing ? "Screenshot is being saved" : "Capture screenshot"}
        title={isCapturing ? "Saving screenshot" : "Screenshot"}
        onPress={() => screenshots.captureScreenshot(sessionId)}
      >
        <Camera {...icon} />
      </Action>
      <Action
        {...clip}
        active={isSavingClip}
        disabled={isSavingClip || !hasReplay}
        onPress={() => clips.saveReplayClip(sessionId)}
      >
        <Clapperboard {...icon} />
      </Action>
      <Action
        active={isRecording}
        disabled={isSavingClip}
        name={isRecording ? "Stop manual clip recording" : "Start manual clip recording"}
        title={isRecording ? "Stop recording" : "Record clip"}
        onPress={() => clips.toggleRecording(sessionId)}
      >
        <span className={styles.recordDot} data-lit={isRecording} />
      </Action>
      <Action
        active={isMuted}
        name={isMuted ? "Unmute game audio" : "Mute game audio"}
        title={isMuted ? "Unmute" : "Mute"}
        onPress={audioVideo.toggleAudioMuted}
      >
        {isMuted ? <VolumeX {...icon} /> : <Volume2 {...icon} />}
      </Action>
      {isInRoom && <VoiceAction />}
      <Action
        className={styles.speed}
        disabled={isInRoom}
        name={`Playback speed ${speed}. Change speed.`}
        title={isInRoom ? "Speed locked during multiplayer" : `Speed ${speed}`}
        onPress={playbackSpeed.cyclePlaybackSpeed}
      >
        {speed}
      </Action>
      <Action
        name="Close game"
        title={isInRoom ? "Leave multiplayer" : "Close game"}
        onPress={() => application.closeGame(sessionId)}
      >
        <X {...icon} />
      </Action>
    </>
  );
}

/**
 * A component of its own, so that the voice store is followed only while the button row shows it
 * in a room. With voice inactive and not muted there is nothing to switch and the button is
 * disabled; with voice inactive but muted it stays enabled, so that the mute can still be taken
 * back.
 */
function VoiceAction() {
  const { voice } = useApplication();
  const { active, muted, roomAvailable } = useStore(voice.store);
  if (!roomAvailable) return null;
  const Icon = muted ? MicOff : Mic;
  return (
    <Action
      active={muted}
      disabled={!active && !muted}
      name={muted ? "Unmute voice chat" : "Mute voice chat"}
      title={muted ? "Unmute voice" : "Mute voice"}
      onPress={() => voice.setMuted(!muted)}
    >
      <Icon size={14} aria-hidden="true" />
    </Action>
  );
}
