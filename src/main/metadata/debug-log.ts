/*
 * Writes metadata messages to the console on request; the variable is read at each call, so tests
 * can change it in between.
 */
import { isWordForOn } from "@retrovane/shared/environment";

export function logMetadataDebug(level: "info" | "warn", message: string, details: object): void {
  if (isDesktopMetadataDebugLoggingEnabled()) console[level](`[metadata] ${message}`, details);
}

function isDesktopMetadataDebugLoggingEnabled(): boolean {
  return isWordForOn(process.env.RETROVANE_METADATA_DEBUG_LOGS);
}
