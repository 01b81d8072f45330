/*
 * Decides which runner failures deserve a report: a failed command is judged by its name and its
 * message, an exit by its code and its signal.
 */
import type { RunnerEvents } from "@retrovane/shared/emulation";

const nonReportableRunnerCommandNames: readonly string[] = [
  "getClipRecordingStatus",
  "getControllerMetadata",
  "pause",
  "resume",
  "setAudioMuted",
  "setAudioSettings",
  "setPlaybackSpeed",
  "stopNetplayMode",
];

/**
 * Each is looked for anywhere in the message, in upper or lower case.
 */
const nonReportableRunnerFailurePatterns = [
  /\bno active emulator session\b/i,
  /\bno rom session is active\b/i,
  /\bsession mismatch\b/i,
  /\blibretro runtime command channel closed\b/i,
  /\blibretro runtime reply channel closed\b/i,
  /\bno libretro runtime is active\b/i,
  /\bclip recording is not available for this session\b/i,
];

export function shouldCaptureRunnerCommandFailure({
  commandName,
  message,
}: Pick<RunnerEvents["commandFailed"], "commandName" | "message">): boolean {
  return (
    !nonReportableRunnerCommandNames.includes(commandName) &&
    !nonReportableRunnerFailurePatterns.some((pattern) => pattern.test(message))
  );
}

export function shouldCaptureRunnerExitDiagnostic(
  exitCode: number | null,
  signal: NodeJS.Signals | null,
): boolean {
  // A process ended by a signal has the exit code null, which isn't 0, so then the signal decides:
  // null with SIGSEGV is reported, null with SIGTERM isn't.
  return exitCode !== 0 && signal !== "SIGINT" && signal !== "SIGTERM";
}
