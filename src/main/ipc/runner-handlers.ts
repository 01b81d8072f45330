/*
 * Answers the page's runner requests by passing each payload on unchanged to the runner manager
 * and returning what it gives back, so a rejection there becomes the answer's rejection. Nothing
 * is kept here between requests.
 */
import { type GameLaunchServices, launchGame } from "../runner/launch/launch-game.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createRunnerHandlers(services: GameLaunchServices): PageRequestHandlers<"runner"> {
  const { runnerProcessManager: runner } = services;
  return {
    getRunnerStatusSnapshot: () => runner.getStatusSnapshot(),
    getNativeControllerMetadata: () => runner.getControllerMetadata(),
    getDiscControlSnapshot: (payload) => runner.getDiscControlSnapshot(payload),
    closeRom: (payload) => runner.closeRom(payload),
    forceStopRunner: () => runner.forceStop(),
    // Launching takes more than the runner, so this request alone goes to `launchGame` with the
    // whole `services` object instead of straight to a method of the manager.
    loadRom: (payload) => launchGame(services, payload),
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
