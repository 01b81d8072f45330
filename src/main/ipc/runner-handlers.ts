import { type ClipCaptureServices, keepClips } from "../library/clips/clip-capture.ts";
import { type GameLaunchServices, launchGame } from "../runner/launch/launch-game.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createRunnerHandlers(
  services: GameLaunchServices & ClipCaptureServices,
): PageRequestHandlers<"runner"> {
  const { runnerProcessManager: runner } = services;
  return {
    getRunnerStatusSnapshot: () => runner.getStatusSnapshot(),
    getNativeControllerMetadata: () => runner.getControllerMetadata(),
    getDiscControlSnapshot: (payload) => runner.getDiscControlSnapshot(payload),
    closeRom: async (payload) => {
      await keepClips(services);
      await runner.closeRom(payload);
    },
    forceStopRunner: () => runner.forceStop(),
    loadRom: async (payload) => {
      await keepClips(services);
      await launchGame(services, payload);
    },
    pause: (payload) => runner.pause(payload),
    resume: (payload) => runner.resume(payload),
    setAudioMuted: (payload) => runner.setAudioMuted(payload),
    setAudioSettings: (payload) => runner.setAudioSettings(payload),
    setDiscImage: (payload) => runner.setDiscImage(payload),
    setHardwareRenderFrameRateLimit: (payload) => runner.setHardwareRenderFrameRateLimit(payload),
    setVideoPerformanceMode: (payload) => runner.setVideoPerformanceMode(payload),
    setInputState: (payload) => runner.setInputState(payload),
    setPlaybackSpeed: (payload) => runner.setPlaybackSpeed(payload),
  };
}
