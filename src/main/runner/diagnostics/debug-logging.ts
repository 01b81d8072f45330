import { isEnvironmentFlagOn } from "../../environment/flags.ts";

export function isRunnerDebugLoggingEnabled(): boolean {
  return isEnvironmentFlagOn(process.env.RETROVANE_RUNNER_DEBUG_LOGS);
}
