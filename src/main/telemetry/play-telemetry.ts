/*
 * Turns what the runner reports into telemetry events, without repeating itself while nothing
 * changes. Statuses and frames arrive through two subscriptions that share the memory of the last
 * picture: a status clears it, a frame fills it. The memory of the last crash belongs to the
 * status subscription alone. Failures of the play metrics take a separate way, through a reporter
 * that adds an event to what its base class does.
 */
import type { FrameReadyEventPayload, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import {
  ConsolePlayMetricsFailureReporter,
  type PlayMetricsFailureOperation,
} from "../library/play-metrics/play-metrics-tracker.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { DesktopTelemetryService } from "./telemetry-service.ts";

type Telemetry = Pick<DesktopTelemetryService, "recordEvent">;
type Runner = Pick<RunnerProcessManager, "getStatusSnapshot" | "subscribe" | "subscribeToFrames">;

/**
 * Matched anywhere in the text and in either case, so a longer message that contains one of these
 * phrases counts as harmless too.
 */
const harmlessDetail =
  /\b(no active emulator session|no rom session is active|libretro runtime command channel closed|libretro runtime reply channel closed|no libretro runtime is active)\b/i;

/** An error without a game that only says that there is none is no crash. */
export function shouldRecordRunnerCrashTelemetry({
  activeSession,
  detail,
  phase,
}: RunnerStatusSnapshot): boolean {
  // With a game open the text doesn't matter. Without one, a missing detail is tested as empty
  // text, matches no phrase and so counts as a crash.
  return phase === "error" && (activeSession !== null || !harmlessDetail.test(detail ?? ""));
}

/** Records each crash of the runner once, and how each game's picture arrives. */
export function recordPlay(runner: Runner, telemetry: Telemetry): void {
  let lastCrash: string | null = null;
  let lastTransport: string | null = null;

  runner.subscribe((status) => {
    const { activeSession, detail, phase } = status;
    // Must come before the early return below, or a repeated crash without a game would leave the
    // old picture remembered.
    if (!activeSession || phase === "loading") lastTransport = null;
    if (shouldRecordRunnerCrashTelemetry(status)) {
      // The same text in another session is another crash: "a:lost" and "b:lost" are both
      // recorded.
      const crash = `${activeSession?.sessionId ?? "none"}:${detail ?? "unknown"}`;
      if (crash === lastCrash) return;
      lastCrash = crash;
      telemetry.recordEvent("runner_crashed", {
        coreId: activeSession?.coreId ?? null,
        detail: detail ?? null,
        hasActiveSession: activeSession !== null,
        phase,
        platformId: activeSession?.platformId ?? null,
      });
    } else if (phase === "error" || phase === "loading" || phase === "ready") {
      // Reached by an error only if it is harmless. Other phases, such as "stopped", keep the
      // memory, so a crash reported again after them isn't counted twice.
      lastCrash = null;
    }
  });

  runner.subscribeToFrames((frame) => {
    const { activeSession } = runner.getStatusSnapshot();
    // A late frame of another session would otherwise be recorded with the core and platform of
    // the present one.
    if (activeSession?.sessionId !== frame.sessionId) return;
    const transport = describeTransport(frame);
    if (transport === lastTransport) return;
    lastTransport = transport;
    const { frameIndex, height, pixelFormat, width } = frame;
    telemetry.recordEvent("video_transport_started", {
      coreId: activeSession.coreId,
      frameIndex,
      height,
      pixelFormat,
      pitch: frame.transport === "raw-rgba" ? frame.pitch : null,
      platformId: activeSession.platformId,
      transport: frame.transport,
      width,
    });
  });
}

/**
 * Holds what makes a picture a new one. The frame index is left out because it would make nearly
 * every frame an event; a change of pitch alone records nothing either.
 */
function describeTransport(frame: FrameReadyEventPayload): string {
  const { height, pixelFormat, sessionId, transport, width } = frame;
  return [sessionId, transport, width, height, pixelFormat].join(":");
}

export class TelemetryPlayMetricsFailureReporter extends ConsolePlayMetricsFailureReporter {
  constructor(private readonly telemetry: Telemetry) {
    super();
  }

  override recordFailure(operation: PlayMetricsFailureOperation, error: unknown): void {
    super.recordFailure(operation, error);
    // Only the kind of error goes into the event, not its message: a TypeError gives "TypeError",
    // a thrown string gives "string".
    const errorType = error instanceof Error ? error.name : typeof error;
    this.telemetry.recordEvent("play_metrics_failed", { errorType, operation });
  }
}
