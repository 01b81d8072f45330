/*
 * Reduces a launch payload to the few settings that a report may carry.
 */
import type { RunnerLoadRomPayload } from "@retrovane/shared/emulation";

/**
 * Derived from the function, so a field added there is part of the type at once.
 */
export type RunnerLaunchDiagnostic = ReturnType<typeof createRunnerLaunchDiagnostic>;

/** What a report tells about the last launch: nothing that names the game. */
export function createRunnerLaunchDiagnostic(payload: RunnerLoadRomPayload) {
  // Members are picked one by one rather than spread, so a new payload member stays out until it
  // is listed. Netplay needs both the index and the key, and player index 0 counts as present.
  return {
    audioRuntimeMode: payload.audioRuntimeMode ?? null,
    clipRecordingEnabled: payload.clipRecordingSettings != null,
    coreGraphicsProfile: payload.coreGraphicsProfile ?? null,
    coreId: payload.coreId,
    hardwareRenderFrameRateLimit: payload.hardwareRenderFrameRateLimit ?? null,
    netplay: payload.netplayPlayerIndex != null && payload.netplaySessionKey != null,
    platformId: payload.platformId,
    replayBufferEnabled: payload.clipRecordingSettings?.replayBufferEnabled ?? false,
    saveDataMode: payload.saveDataMode ?? null,
    sourceKind: payload.source.kind,
    startPaused: payload.startPaused ?? false,
    videoPerformanceMode: payload.videoPerformanceMode ?? null,
  };
}
