import { randomBytes } from "node:crypto";
import type {
  RunnerCommandEnvelope,
  RunnerCommandName,
  RunnerCommands,
} from "@retrovane/shared/emulation";

export const defaultRunnerCommandTimeoutMs = 60_000;
export const longRunningRunnerCommandTimeoutMs = 15 * 60_000;

export const clipEncodingRunnerCommandNames: readonly RunnerCommandName[] = [
  "saveReplayClip",
  "stopClipRecording",
];

const longRunningCommandNames: readonly RunnerCommandName[] = [
  "loadRom",
  "closeRom",
  ...clipEncodingRunnerCommandNames,
];

export function createRunnerCommandEnvelope<Name extends RunnerCommandName>(
  name: Name,
  payload: RunnerCommands[Name]["payload"],
): RunnerCommandEnvelope<Name> {
  const requestId = `${name}:${Date.now()}:${randomBytes(6).toString("hex")}`;
  return { name, payload, requestId };
}

export function resolveRunnerCommandTimeoutMs(name: RunnerCommandName): number {
  return longRunningCommandNames.includes(name)
    ? longRunningRunnerCommandTimeoutMs
    : defaultRunnerCommandTimeoutMs;
}
