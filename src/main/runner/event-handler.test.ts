/*
 * Feeds JSON lines to one handler and checks what it does to a mocked context. The status lives in
 * a shared variable, which the handler reads through getStatusSnapshot and replaces through
 * updateStatus. Before each test the recorded calls are cleared and the status returns to a
 * loading one with a session, so the tests don't depend on their order.
 */
import type { RunnerActiveSession, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { RunnerProcessEventHandler } from "./event-handler.ts";

const session: RunnerActiveSession = {
  coreId: "mgba",
  gameId: "game",
  platformId: "gb",
  runState: "running",
  sessionId: "session-1",
  title: "Harbor Lights",
};

let status: RunnerStatusSnapshot;
const context = {
  captureRunnerDiagnostic: vi.fn(),
  connectRawFrameStream: vi.fn(),
  debugLoggingEnabled: false,
  emitFrameReady: vi.fn(),
  emitNetplayLocalInputFrame: vi.fn(),
  emitNetplayPauseReached: vi.fn(),
  emitNetplayResumed: vi.fn(),
  emitNetplayStalled: vi.fn(),
  emitNetplayStateHash: vi.fn(),
  // A function, since the status is assigned only in beforeEach, after the handler has been built.
  getStatusSnapshot: () => status,
  rejectPendingCommand: vi.fn(),
  resolvePendingCommandWithResult: vi.fn(),
  updateStatus: (next: RunnerStatusSnapshot) => {
    status = next;
  },
};
const handler = new RunnerProcessEventHandler(context);
/**
 * JSON.stringify leaves out a payload that is undefined, so such an event arrives without the
 * field.
 */
const receive = (name: string, payload: object) =>
  handler.handleRunnerStdoutLine(JSON.stringify({ name, payload }));

beforeEach(() => {
  vi.clearAllMocks();
  status = {
    activeSession: session,
    detail: "before",
    phase: "loading",
    supportedPlatformIds: ["gb"],
  };
});

describe("the status after an event", () => {
  const paused = { ...session, runState: "paused" };
  const pauseIn = (sessionId: string) => ({ pausedAtFrame: 9, sequence: 1, sessionId });

  // The third column holds only what differs from the status before, so a field changed by mistake
  // fails too. "runnerReady" has a detail of its own, but while the phase is "loading" the old
  // detail stays.
  it.each([
    [
      "error",
      { code: "AUDIO", message: "No device" },
      { detail: "AUDIO: No device", phase: "error" },
    ],
    // Both come while another game is loading, and must not look as if that had ended.
    ["romClosed", {}, { activeSession: null }],
    [
      "runnerReady",
      { protocolVersion: 1, runnerName: "Runner", supportedPlatformIds: ["nes"] },
      { supportedPlatformIds: ["nes"] },
    ],
    [
      "emulationPaused",
      { session: paused },
      { activeSession: paused, detail: "Harbor Lights paused", phase: "ready" },
    ],
    [
      "playbackSpeedChanged",
      { playbackSpeedRatio: 1.5, session },
      { detail: "Playback speed set to 1.5x", phase: "ready" },
    ],
    [
      "saveStateLoaded",
      { session, slotId: "slot-1" },
      { detail: "Save state slot-1 loaded", phase: "ready" },
    ],
    ["saveStateWritten", { slotId: "slot-1" }, { detail: "Save state slot-1 written" }],
    [
      "screenshotCaptured",
      { screenshotFilePath: "/screenshots/game/Harbor.png" },
      { detail: "Screenshot captured: Harbor.png" },
    ],
    ["netplaySessionPauseReached", pauseIn("session-1"), { activeSession: paused }],
    ["netplaySessionPauseReached", pauseIn("another"), {}],
    ["somethingNew", {}, {}],
  ])("%s", (name, payload, change) => {
    // updateStatus puts a new object in place of the old one, so this reference keeps the earlier
    // values.
    const before = status;
    receive(name, payload);
    expect(status).toEqual({ ...before, ...change });
  });
});

it("drops the session when a refusal says that the core's runtime is gone", () => {
  const message = "No libretro runtime is active.";
  receive("commandFailed", { commandName: "saveState", message, requestId: "1" });
  expect(context.rejectPendingCommand).toHaveBeenCalledWith("1", new Error(message));
  expect(status).toMatchObject({ activeSession: null, detail: message, phase: "error" });
  // The refusal reaches the waiting command and the status, but makes no diagnostic report.
  expect(context.captureRunnerDiagnostic).not.toHaveBeenCalled();
});

it("reports unexpected failures with the status before them", () => {
  const before = status;
  receive("error", { code: "RUNNER_COMMAND_FAILED", message: "reported with its command" });
  // The first event has already set the phase to "error"; with the old status back, the next
  // report can be compared with it.
  status = before;
  receive("error", { code: "AUDIO", message: "No device" });
  receive("commandFailed", { commandName: "loadRom", message: "Bad image", requestId: "1" });
  // This failure and the one after it must make no report: the same "Bad image" counts for
  // "loadRom" but not for "pause".
  receive("commandFailed", { commandName: "loadRom", message: "Session Mismatch", requestId: "2" });
  receive("commandFailed", { commandName: "pause", message: "Bad image", requestId: "3" });
  // The first report carries the status from before its own error. The second carries the one that
  // this error left behind, which the failed commands don't change.
  expect(context.captureRunnerDiagnostic.mock.calls).toEqual([
    [{ commandName: "runnerError", message: "AUDIO: No device", runnerStatusSnapshot: before }],
    [
      {
        commandName: "loadRom",
        extra: { diagnosticMessage: null },
        message: "Bad image",
        requestId: "1",
        runnerStatusSnapshot: status,
      },
    ],
  ]);
});

it("takes a frame without a transport for a PNG frame", () => {
  const frame = { frameIndex: 1, height: 1, sessionId: "session-1", width: 1 };
  receive("frameReady", { ...frame, dataUrl: "data:image/png;base64,AAAA" });
  expect(context.emitFrameReady).toHaveBeenCalledWith(
    expect.objectContaining({ frameIndex: 1, transport: "png-data-url" }),
  );
});

// Each payload is wrong in another way: an empty session, a missing list of platforms, null, a
// bare string, no payload at all, and a number for a path.
it.each([
  ["romLoaded", { romSizeBytes: 1, session: {} }],
  ["runnerReady", { protocolVersion: 1, runnerName: "Runner" }],
  ["commandSucceeded", null],
  ["rawFrameStreamReady", "127.0.0.1"],
  ["emulationPaused", undefined],
  ["screenshotCaptured", { screenshotFilePath: 5 }],
])("logs and leaves out %s with %j", (name, payload) => {
  const log = vi.spyOn(console, "warn").mockReturnValue();
  const before = status;
  receive(name, payload as object);
  expect(log).toHaveBeenCalledOnce();
  // Compares identity, so even an update with equal values would fail.
  expect(status).toBe(before);
});

it("outlives what can't be done with an event", () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  // Fails inside the reaction, after the payload has passed its schema, which lets port 70000
  // through.
  context.connectRawFrameStream.mockImplementationOnce(() => {
    throw new RangeError("Port should be >= 0 and < 65536.");
  });
  const stream = { host: "127.0.0.1", port: 70_000, protocolVersion: 1, token: "" };
  receive("rawFrameStreamReady", { ...stream, sessionId: "session-1" });
  // To get here, receive must have returned normally; the error went to the log instead.
  expect(log).toHaveBeenCalledOnce();
});

it("ignores output that is no message", () => {
  // This line is dropped for its first character; the next one begins with a brace and fails only
  // in the parser.
  handler.handleRunnerStdoutLine("Loading core ...");
  handler.handleRunnerStdoutLine("{ not JSON");
  expect(status.detail).toBe("before");
});
