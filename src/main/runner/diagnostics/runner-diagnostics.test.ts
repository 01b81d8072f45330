/*
 * Drives the diagnostics on a fake clock and counts the reports and breadcrumbs that come out. The
 * tests feed in statuses and frames, then move the clock past the watchdog's checks, which fall on
 * every fifth second after the setup. The error output tests at the end cover the line buffer and,
 * with real files, the log.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import type {
  FrameReadyEventPayload,
  RunnerActiveSession,
  RunnerPhase,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createLoadRomPayload } from "../../../../tests/fake-runner/fake-runner-host.ts";
import {
  addDesktopMainBreadcrumb,
  captureDesktopRunnerDiagnostic,
} from "../../observability/crash-reporting.ts";
import { shouldCaptureRunnerExitDiagnostic } from "./report-filters.ts";
import { RunnerDiagnostics } from "./runner-diagnostics.ts";
import { RunnerStderrRingBuffer } from "./stderr-ring-buffer.ts";

// The spy option records the calls but keeps the module's own code running.
vi.mock("../../observability/crash-reporting.ts", { spy: true });

const report = vi.mocked(captureDesktopRunnerDiagnostic);
const frame = { frameIndex: 1, transport: "raw-rgba" } as FrameReadyEventPayload;

/**
 * The diagnostics read this through a closure, so they see whatever was assigned last.
 */
let status: RunnerStatusSnapshot;
let diagnostics: RunnerDiagnostics;

/**
 * Sets the status and records it too: the watchdog asks for the snapshot, but learns of the time
 * played only from recordStatus. The session id stays the same throughout, so a second report
 * can't come from a new session.
 */
function show(phase: RunnerPhase, runState: RunnerActiveSession["runState"] | null): void {
  const activeSession = runState && ({ runState, sessionId: "session-1" } as RunnerActiveSession);
  status = { activeSession, detail: "", phase, supportedPlatformIds: [] };
  diagnostics.recordStatus(status);
}

beforeEach(() => {
  // Must come before the watchdog starts, or its interval would run on the real clock.
  vi.useFakeTimers();
  vi.clearAllMocks();
  diagnostics = new RunnerDiagnostics(
    { getPendingCommandNames: () => [], getStatusSnapshot: () => status },
    false,
  );
  diagnostics.resetRunnerDiagnostics();
  diagnostics.startHangWatchdog();
});

afterEach(() => {
  // Clears the interval while the fake clock that made it is still in place.
  diagnostics.stopHangWatchdog();
  vi.useRealTimers();
});

describe("a game without frames", () => {
  it("is reported once for each stall", () => {
    show("ready", "running");
    diagnostics.recordFrame(frame);
    vi.advanceTimersByTime(60_000);
    // The check at 10 seconds finds the frame exactly old enough. The ten checks after it see the
    // same session and stay silent.
    expect(report).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({
        commandName: "runnerFrameWatchdog",
        message: "Native runner stopped producing frames for 10000ms",
      }),
    );
    // A new frame ends the stall, so the next one counts again.
    diagnostics.recordFrame(frame);
    vi.advanceTimersByTime(60_000);
    expect(report).toHaveBeenCalledTimes(2);
  });

  it("is no stall while it loads slowly, nor right after", () => {
    vi.advanceTimersByTime(60_000);
    diagnostics.recordLaunchDiagnostic(createLoadRomPayload());
    show("loading", null);
    vi.advanceTimersByTime(29_000);
    show("ready", "running");
    // Play began at 89 seconds, so the check at 95 sees 6 seconds and the one at 100 sees 11,
    // which is reported.
    vi.advanceTimersByTime(9_000);
    expect(report).not.toHaveBeenCalled();
    vi.advanceTimersByTime(6_000);
    expect(report).toHaveBeenCalledOnce();
  });

  it("is no stall while it is paused, nor right after", () => {
    show("ready", "running");
    diagnostics.recordFrame(frame);
    show("ready", "paused");
    vi.advanceTimersByTime(59_000);
    show("ready", "running");
    // The check at 60 seconds counts from the end of the pause at 59, not from the frame at 0.
    vi.advanceTimersByTime(2_000);
    expect(report).not.toHaveBeenCalled();
  });

  it("is no stall while it waits for another player, nor right after", () => {
    show("ready", "running");
    diagnostics.recordNetplayStatus("stalled");
    vi.advanceTimersByTime(59_000);
    diagnostics.recordNetplayStatus("resumed");
    vi.advanceTimersByTime(2_000);
    expect(report).not.toHaveBeenCalled();
    // Counted from 59 seconds, the check at 65 sees 6 seconds and the one at 70 sees 11.
    vi.advanceTimersByTime(14_000);
    expect(report).toHaveBeenCalledOnce();
  });
});

it("adds a breadcrumb only when phase, session or run state change", () => {
  show("ready", "running");
  show("ready", "running");
  show("ready", "paused");
  expect(addDesktopMainBreadcrumb).toHaveBeenCalledTimes(2);
});

it.each([
  [0, null, false],
  [1, null, true],
  [null, "SIGTERM", false],
  [null, "SIGINT", false],
  [null, "SIGSEGV", true],
  [null, "SIGKILL", true],
] as const)("reports an exit with code %s and signal %s: %s", (exitCode, signal, isReported) => {
  expect(shouldCaptureRunnerExitDiagnostic(exitCode, signal)).toBe(isReported);
});

it("keeps the last 20 lines of the error output", () => {
  const lines = new RunnerStderrRingBuffer();
  lines.pushChunk("first\r\n\n  second  ", false);
  expect(lines.getLines()).toEqual(["first", "second"]);
  // With the two from before that makes 27 lines, seven more than are kept.
  for (let line = 1; line <= 25; line += 1) lines.pushChunk(`line ${line}\n`, false);
  expect(lines.getLines()).toHaveLength(20);
  expect(lines.getLastLine()).toBe("line 25");
});

it("mirrors the error output to a file of its own for each process, when asked to", async () => {
  // File writes don't follow the fake clock.
  vi.useRealTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const folder = mkdtempSync(path.join(tmpdir(), "runner-log-"));
  const logPath = path.join(folder, "logs", "runner.log");
  // Must be set before the reset below, which creates the log and with it resolves the path.
  vi.stubEnv("RETROVANE_RUNNER_STDERR_LOG_PATH", logPath);
  const verbose = new RunnerDiagnostics(
    { getPendingCommandNames: () => [], getStatusSnapshot: () => status },
    true,
  );
  const readLog = () => readFile(logPath, "utf8").catch(() => "");

  verbose.resetRunnerDiagnostics();
  verbose.recordStderr("of the first\n");
  // Each log has its own queue of writes. Without this wait a late line of the first could land in
  // the file of the second.
  await expect.poll(readLog).toContain("of the first");
  verbose.resetRunnerDiagnostics();
  verbose.recordStderr("one\n");
  verbose.recordStderr("two\n");

  const header = "\\[retrovane-runner\\] stderr log started \\S+Z\n";
  // Anchored at both ends: nothing of the first process may remain, and the two texts must keep
  // their order.
  await expect.poll(readLog).toMatch(new RegExp(`^${header}one\ntwo\n$`));
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});
