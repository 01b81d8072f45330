/*
 * Turns the lines of the runner's standard output into actions on the back end. A line that looks
 * like JSON is parsed, its name is looked up in a table of reactions, its payload is checked
 * against the schema for that name, and the reaction runs. Reactions settle pending commands, pass
 * on frames and netplay events, or merge a change into the status. The handler holds no status
 * itself: it reads the present one from the context and hands back a whole new one.
 */
import path from "node:path";
import {
  type FrameReadyEventPayload,
  normalizeFrameReadyEventPayload,
  type RawFrameStreamReadyPayload,
  type RunnerActiveSession,
  type RunnerEventName,
  type RunnerEvents,
  type RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import { getDotPath, safeParse } from "valibot";
import type { RunnerDiagnosticReport } from "../observability/crash-reporting.ts";
import { shouldCaptureRunnerCommandFailure } from "./diagnostics/report-filters.ts";
import { RunnerRefusal } from "./pending-commands.ts";
import { runnerEventSchemas } from "./runner-event-schemas.ts";

/** What the runner's events act on. */
export interface RunnerProcessEventContext {
  /**
   * Optional: without it, failures still reach the status and the pending commands, but are not
   * reported.
   */
  captureRunnerDiagnostic?(report: RunnerDiagnosticReport): void;
  connectRawFrameStream(payload: RawFrameStreamReadyPayload): void;
  /**
   * Governs the messages about unparsable lines and unknown events; malformed and failed events
   * are logged regardless.
   */
  debugLoggingEnabled: boolean;
  emitFrameReady(frame: FrameReadyEventPayload): void;
  emitNetplayLocalInputFrame(payload: RunnerEvents["netplayLocalInputFrame"]): void;
  emitNetplayPauseReached(payload: RunnerEvents["netplaySessionPauseReached"]): void;
  emitNetplayResumed(payload: RunnerEvents["netplayResumed"]): void;
  emitNetplayStalled(payload: RunnerEvents["netplayStalled"]): void;
  emitNetplayStateHash(payload: RunnerEvents["netplayStateHash"]): void;
  /**
   * Must reflect the last updateStatus, since each change is merged into what this returns.
   */
  getStatusSnapshot(): RunnerStatusSnapshot;
  rejectPendingCommand(requestId: string, error: Error): void;
  resolvePendingCommandWithResult(requestId: string, result: unknown): void;
  updateStatus(status: RunnerStatusSnapshot): void;
}

/**
 * Mapped over the event names, so the compiler demands a reaction for a newly added event and
 * gives each its own payload type.
 */
type EventReactions = {
  [Name in RunnerEventName]: (payload: RunnerEvents[Name]) => void;
};

export class RunnerProcessEventHandler {
  constructor(private readonly context: RunnerProcessEventContext) {}

  handleRunnerStdoutLine(line: string): void {
    // Plain text such as "Loading core ..." shares this output and is passed over without a parse
    // attempt.
    if (!line.trimStart().startsWith("{")) return;
    let event: { name: string; payload: unknown };
    try {
      // The type is merely asserted: the lookup below checks the name, and handleEvent checks the
      // payload.
      event = JSON.parse(line);
    } catch (error) {
      if (this.context.debugLoggingEnabled) {
        const reason = (error as Error).message;
        console.warn(`[retrovane-runner] Failed to parse runner output: ${reason}`);
      }
      return;
    }
    // Own keys only, since a name such as "toString" would otherwise be found on the prototype and
    // called as a reaction.
    if (Object.hasOwn(this.reactions, event.name)) {
      this.handleEvent(event.name as RunnerEventName, event.payload);
    } else if (this.context.debugLoggingEnabled) {
      console.info(`[retrovane-runner] Event: ${event.name}`);
    }
  }

  /** One that goes wrong must not take the back end with it, nor the game. */
  private handleEvent(name: RunnerEventName, payload: unknown): void {
    const [issue] = safeParse(runnerEventSchemas[name], payload).issues ?? [];
    if (issue) {
      // The path is null when the payload as a whole is wrong, for example null where an object is
      // expected.
      const place = getDotPath(issue) ?? "payload";
      console.warn(`[retrovane-runner] Ignored a malformed event: ${name}, ${place}`);
      return;
    }
    try {
      // The payload goes on as received, not as the schema's output, so a default or
      // transformation in a schema would have no effect here. The cast is needed because the
      // compiler can't tie the name to its payload type.
      this.reactions[name](payload as never);
    } catch (error) {
      console.error(`[retrovane-runner] Event failed: ${name}`, error);
    }
  }

  private readonly reactions: EventReactions = {
    runnerReady: ({ protocolVersion, runnerName, supportedPlatformIds }) =>
      this.showNoGame({
        detail: `${runnerName} ready on protocol ${protocolVersion}`,
        supportedPlatformIds,
      }),
    error: ({ code, message }) => {
      const detail = `${code}: ${message}`;
      // A refused command is reported with its "commandFailed".
      if (code !== "RUNNER_COMMAND_FAILED") {
        // Comes before the status change, so that the report shows the state in which the error
        // struck.
        this.report({ commandName: "runnerError", message: detail });
      }
      this.changeStatus({ detail, phase: "error" });
    },
    // Nothing to do, but the entry keeps the event from being logged as unknown.
    pong: () => {},

    commandSucceeded: ({ requestId, result }) =>
      this.context.resolvePendingCommandWithResult(requestId, result),
    commandFailed: (failure) => {
      const { commandName, diagnosticMessage = null, message, requestId } = failure;
      // Comes first, so that an error thrown while reporting or changing the status can't leave
      // the caller waiting.
      this.context.rejectPendingCommand(requestId, new RunnerRefusal(message));
      if (shouldCaptureRunnerCommandFailure(failure)) {
        this.report({ commandName, extra: { diagnosticMessage }, message, requestId });
      }
      // Other refusals leave the status alone, as the game goes on.
      if (isRuntimeUnavailableFailure(message)) {
        this.changeStatus({ activeSession: null, detail: message, phase: "error" });
      }
    },

    romLoaded: ({ romSizeBytes, session }) =>
      this.showSession(session, `${session.title} loaded (${romSizeBytes} bytes)`),
    // The session is cleared in every phase, whereas the detail given here is shown only when no
    // game is loading.
    romClosed: ({ sessionId }) =>
      this.showNoGame({ activeSession: null, detail: `Session closed: ${sessionId ?? "none"}` }),
    emulationPaused: ({ session }) => this.showSession(session, `${session.title} paused`),
    emulationResumed: ({ session }) => this.showSession(session, `${session.title} running`),
    playbackSpeedChanged: ({ playbackSpeedRatio, session }) =>
      this.showSession(session, `Playback speed set to ${playbackSpeedRatio}x`),
    saveStateLoaded: ({ session, slotId }) =>
      this.showSession(session, `Save state ${slotId} loaded`),
    // The event brings no session, so session and phase stay as they are.
    saveStateWritten: ({ slotId }) => this.changeStatus({ detail: `Save state ${slotId} written` }),
    screenshotCaptured: ({ screenshotFilePath }) =>
      this.changeStatus({ detail: `Screenshot captured: ${path.basename(screenshotFilePath)}` }),

    // A frame that names no transport is passed on as "png-data-url".
    frameReady: (frame) => this.context.emitFrameReady(normalizeFrameReadyEventPayload(frame)),
    rawFrameStreamReady: (payload) => this.context.connectRawFrameStream(payload),

    netplayLocalInputFrame: (payload) => this.context.emitNetplayLocalInputFrame(payload),
    netplayStalled: (payload) => this.context.emitNetplayStalled(payload),
    netplayResumed: (payload) => this.context.emitNetplayResumed(payload),
    netplayStateHash: (payload) => this.context.emitNetplayStateHash(payload),
    netplaySessionPauseReached: (payload) => {
      const { activeSession } = this.context.getStatusSnapshot();
      // A late pause for an earlier session must not mark the present game as paused; the netplay
      // side hears of it either way.
      if (activeSession?.sessionId === payload.sessionId) {
        this.changeStatus({ activeSession: { ...activeSession, runState: "paused" } });
      }
      // Comes after the status change, so a listener that reads the status finds the game already
      // paused.
      this.context.emitNetplayPauseReached(payload);
    },
  };

  /**
   * The session from the event replaces the old one whole, and the phase becomes "ready" even
   * after an error.
   */
  private showSession(activeSession: RunnerActiveSession, detail: string): void {
    this.changeStatus({ activeSession, detail, phase: "ready" });
  }

  /** While a game is on its way, the status goes on saying so. */
  private showNoGame(change: Partial<RunnerStatusSnapshot>): void {
    const { detail, phase } = this.context.getStatusSnapshot();
    // The last spread wins. During "loading" the present detail overrides the one in the change,
    // and the phase stays; otherwise the change keeps its detail and the phase becomes "ready",
    // also after an error.
    this.changeStatus({ ...change, ...(phase === "loading" ? { detail } : { phase: "ready" }) });
  }

  private changeStatus(change: Partial<RunnerStatusSnapshot>): void {
    // Builds a new object and leaves the old snapshot untouched. The merge is shallow, so a
    // changed activeSession must be given whole.
    this.context.updateStatus({ ...this.context.getStatusSnapshot(), ...change });
  }

  private report(report: Omit<RunnerDiagnosticReport, "runnerStatusSnapshot">): void {
    // Taken at the moment of the call, so callers must report before they change the status.
    const runnerStatusSnapshot = this.context.getStatusSnapshot();
    this.context.captureRunnerDiagnostic?.({ ...report, runnerStatusSnapshot });
  }
}

/** The core's runtime is gone, and the game with it. */
export function isRuntimeUnavailableFailure(message: string): boolean {
  // Looks for part of the text, with case, so these phrases must match the runner's wording
  // exactly.
  return (
    message.includes("Libretro runtime command channel closed.") ||
    message.includes("No libretro runtime is active.")
  );
}
