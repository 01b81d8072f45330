import { randomBytes } from "node:crypto";
import type {
  RunnerCommandEnvelope,
  RunnerCommandName,
  RunnerCommands,
} from "@retrovane/shared/emulation";

export const clipEncodingRunnerCommandNames: readonly RunnerCommandName[] = [
  "saveReplayClip",
  "stopClipRecording",
];

/**
 * What becomes of a command when no game runs:
 * - "startsRunner": it needs none, and starts the runner if necessary
 * - "fails"
 * - "isDone": there is nothing left to do, also when we stop the runner ourselves meanwhile
 */
export const runnerCommandsWithoutGame = {
  captureScreenshot: "fails",
  closeRom: "isDone",
  getClipRecordingStatus: "isDone",
  getControllerMetadata: "startsRunner",
  getDiscControl: "fails",
  initializeRunner: "startsRunner",
  loadRom: "startsRunner",
  loadState: "fails",
  pause: "isDone",
  pingRunner: "startsRunner",
  resume: "isDone",
  saveNetplayStateFrame: "fails",
  saveReplayClip: "fails",
  saveState: "fails",
  scheduleNetplayPause: "fails",
  setAudioMuted: "isDone",
  setAudioSettings: "isDone",
  setDiscImage: "fails",
  setHardwareRenderFrameRateLimit: "isDone",
  setInputState: "isDone",
  setPlaybackSpeed: "isDone",
  setVideoPerformanceMode: "isDone",
  startClipRecording: "isDone",
  startNetplayMode: "fails",
  stopClipRecording: "fails",
  stopNetplayMode: "isDone",
  submitNetplayInputFrame: "isDone",
  syncCheats: "isDone",
  updateNetplayServerFrame: "isDone",
} as const satisfies Record<RunnerCommandName, "startsRunner" | "fails" | "isDone">;

export const pendingCommandsResolvedOnExpectedRunnerStop = (
  Object.keys(runnerCommandsWithoutGame) as RunnerCommandName[]
).filter((name) => runnerCommandsWithoutGame[name] === "isDone");

/** Absent when there was nothing to do. */
export type RunnerReply<Name extends RunnerCommandName> =
  | RunnerCommands[Name]["result"]
  | ((typeof runnerCommandsWithoutGame)[Name] extends "isDone" ? undefined : never);

export function createRunnerCommandEnvelope<Name extends RunnerCommandName>(
  name: Name,
  payload: RunnerCommands[Name]["payload"],
): RunnerCommandEnvelope<Name> {
  const requestId = `${name}:${Date.now()}:${randomBytes(6).toString("hex")}`;
  return { name, payload, requestId };
}
