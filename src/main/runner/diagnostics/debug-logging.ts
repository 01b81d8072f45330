/*
 * Reads the environment anew at each call and keeps no answer.
 */
import { isEnvironmentFlagOn } from "@retrovane/shared/environment";

export function isRunnerDebugLoggingEnabled(): boolean {
  return isEnvironmentFlagOn(process.env.RETROVANE_RUNNER_DEBUG_LOGS);
}
