import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";

/** One fault of the runner, as crash reporting files it. */
export interface RunnerDiagnosticReport {
  commandName?: string;
  extra?: Record<string, unknown>;
  message: string;
  requestId?: string;
  runnerStatusSnapshot: RunnerStatusSnapshot;
}

// The port to crash reporting. No error-tracking client is connected yet, so all of it does nothing.

export function captureDesktopRunnerDiagnostic(_report: RunnerDiagnosticReport): void {}

export function addDesktopMainBreadcrumb(_message: string, _data: Record<string, unknown>): void {}

export function updateDesktopSentryRunnerScope(_status: RunnerStatusSnapshot): void {}
