/*
 * Connects the application's stores to the surface that draws the game. The newest frame, the
 * measured frame rate and the video settings go down as props; presented frames, pointer states
 * and shaders that can't be used come back through callbacks.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { useMemo } from "react";
import { useStore } from "zustand";
import { useApplication } from "../root/ApplicationContext.ts";
import { resolveEffectiveVideoSettings } from "../settings/audio-video.ts";
import { PlatformEmulatorFrameSurface } from "./presentation/PlatformEmulatorFrameSurface.tsx";

/** The running game's picture with the settings that count for it now. */
export function GameFrame({ session }: { session: RunnerActiveSession }) {
  const { audioVideo, frameRate, pointerInput, runnerStatus } = useApplication();
  const frame = useStore(runnerStatus.store, ({ latestFrame }) => latestFrame);
  const averageFrameRate = useStore(frameRate.store, (state) => state.averageFrameRate);
  const saved = useStore(audioVideo.settings.store, ({ settings }) => settings.video);
  const overrides = useStore(audioVideo.store, (state) => state.overrides);
  // Every new frame renders this component again. The memo keeps the settings the same object
  // until the saved ones or the overrides change.
  const videoSettings = useMemo(
    () => resolveEffectiveVideoSettings(saved, overrides),
    [saved, overrides],
  );
  // This exit has to stay below the hooks, which must run in the same order on each render.
  if (!frame) return null;
  return (
    <PlatformEmulatorFrameSurface
      activeSession={session}
      averageFrameRate={averageFrameRate}
      frame={frame}
      rawFrameSource={runnerStatus.rawFrameSource}
      videoSettings={videoSettings}
      onFramePresented={frameRate.recordFramePresented}
      onPointerInputEnd={pointerInput.clearPointerState}
      onPointerStateChange={pointerInput.setPointerState}
      onShaderUnavailable={audioVideo.noteUnavailableShader}
    />
  );
}
