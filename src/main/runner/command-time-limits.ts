/*
 * Picks the time limit of a runner command by its name: 15 minutes for loading, closing and the
 * clip encoding commands, and one minute for whatever isn't listed.
 */
import type { RunnerCommandName } from "@retrovane/shared/emulation";
import { clipEncodingRunnerCommandNames } from "./commands.ts";

const defaultRunnerCommandTimeoutMs = 60_000;
export const longRunningRunnerCommandTimeoutMs = 15 * 60_000;

const longRunningCommandNames: readonly RunnerCommandName[] = [
  "loadRom",
  "closeRom",
  ...clipEncodingRunnerCommandNames,
];

export function resolveRunnerCommandTimeoutMs(name: RunnerCommandName): number {
  return longRunningCommandNames.includes(name)
    ? longRunningRunnerCommandTimeoutMs
    : defaultRunnerCommandTimeoutMs;
}
