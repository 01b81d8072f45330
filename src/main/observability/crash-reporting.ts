/*
 * Turns errors, runner faults and preload issues into reports and hands them to a client that
 * loads in the background. initializeDesktopSentryMain starts that load, and the reporting
 * functions pass callbacks to withClient, which runs them once the client is there. A call made
 * before initialization is dropped, while one made during the load waits. Runner and preload
 * reports are new errors with tags, contexts and a fingerprint, and go the same way as any thrown
 * value.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import {
  createDesktopSentryError,
  createDesktopSentryRuntimeConfig,
  type DesktopPreloadIssueReport,
  type DesktopSentryCaptureOptions,
  type DesktopSentryRuntimeConfig,
  describeReport,
  ReportSanitizer,
} from "@retrovane/shared/observability";
import { app } from "electron";
import { cutPrivatePaths } from "./cut-private-paths.ts";
import { hashIdentifier } from "./hash-identifier.ts";
import type { ReportClient } from "./report-client.ts";
import { createDesktopSentryEnvironment } from "./report-environment.ts";

/** One fault of the runner, as crash reporting files it. */
export interface RunnerDiagnosticReport {
  commandName?: string;
  extra?: Record<string, unknown>;
  message: string;
  requestId?: string;
  runnerStatusSnapshot: RunnerStatusSnapshot;
}

const sanitizer = new ReportSanitizer(cutPrivatePaths);
let sentryConfig = createDesktopSentryRuntimeConfig(process.env);
/** Null as long as reports go nowhere. */
let client: Promise<ReportClient | null> | null = null;

/** Starts the error-tracking client, whose code is loaded only when reports have an address. */
export function initializeDesktopSentryMain(): DesktopSentryRuntimeConfig {
  sentryConfig = createDesktopSentryRuntimeConfig(
    createDesktopSentryEnvironment(),
    app.getVersion(),
  );
  // When reporting is disabled, client stays null and withClient does nothing, so no caller has to
  // ask first.
  if (sentryConfig.enabled) {
    client = import("./report-client.ts")
      .then(({ startReportClient }) => startReportClient(sentryConfig, sanitizer))
      .catch((error) => {
        // A failed load ends as a null client, so later callbacks are skipped instead of each
        // failing with this same error.
        console.warn("Crashes can't be reported.", error);
        return null;
      });
  }
  return sentryConfig;
}

export function getDesktopSentryRuntimeConfig(): DesktopSentryRuntimeConfig {
  return sentryConfig;
}

export function captureDesktopMainError(
  thrown: unknown,
  options: DesktopSentryCaptureOptions = {},
): void {
  // Made at once, so that its stack leads to the caller.
  const error = createDesktopSentryError(thrown, "Retrovane desktop error");
  withClient(({ captureException, withScope }) =>
    withScope((scope) => {
      // Fills the scope that withScope made for this one report, before the capture uses it, so
      // the tags of one error don't stick to the next.
      describeReport(scope, options, sanitizer);
      captureException(error);
    }),
  );
}

export function addDesktopMainBreadcrumb(message: string, data: Record<string, unknown> = {}) {
  withClient(({ addBreadcrumb }) =>
    addBreadcrumb({
      category: "retrovane",
      data: sanitizer.sanitizeDesktopSentryValue(data) as Record<string, unknown>,
      level: "info",
      message,
    }),
  );
}

/** Goes with every later report. Not even looked at when nothing is reported. */
export function describeProcess(
  describe: () => Pick<DesktopSentryCaptureOptions, "contexts" | "tags">,
): void {
  // While the client is still loading, describe runs later than this call, so it should work on
  // values that no longer change.
  withClient(({ processScope }) => describeReport(processScope, describe(), sanitizer));
}

export function captureDesktopRunnerDiagnostic({
  commandName,
  extra,
  message,
  requestId,
  runnerStatusSnapshot: { activeSession, phase },
}: RunnerDiagnosticReport): void {
  // The session is copied field by field, which keeps its raw id out of this context. Without a
  // command the fingerprint is "runner", "event" and the message, while the command tag says
  // "none".
  captureDesktopMainError(new Error(message), {
    contexts: {
      runner: {
        activeSession: activeSession && {
          coreId: activeSession.coreId,
          platformId: activeSession.platformId,
          runState: activeSession.runState,
          sessionIdHash: hashIdentifier(activeSession.sessionId),
        },
        commandName,
        phase,
        requestIdHash: hashIdentifier(requestId),
      },
    },
    extra,
    fingerprint: ["runner", commandName ?? "event", message],
    tags: {
      "retrovane.area": "runner",
      "retrovane.runner.command": commandName ?? "none",
      "retrovane.runner.phase": phase,
    },
  });
}

export function captureDesktopPreloadIssue(report: DesktopPreloadIssueReport): void {
  const channel = report.channel ?? "none";
  captureDesktopMainError(new Error(report.message), {
    contexts: { preloadIssue: report },
    fingerprint: ["preload", report.kind, channel, report.message],
    tags: {
      "retrovane.area": "preload",
      "retrovane.ipc.channel": channel,
      "retrovane.preload.issue_kind": report.kind,
    },
  });
}

/**
 * Callbacks that wait for the load run in the order in which they were handed over. An exception
 * in one ends in the warning and doesn't reach the code that wanted to report.
 */
function withClient(use: (client: ReportClient) => void): void {
  client
    ?.then((startedClient) => startedClient && use(startedClient))
    .catch((error) => console.warn("A crash report couldn't be made.", error));
}
