/*
 * Passes the page's errors to the report client, with one sanitizer shared by the client and the
 * descriptions of reports. Errors captured before the client has started, or while reporting is
 * off, are dropped.
 */
import {
  createDesktopSentryError,
  createPathCutter,
  type DesktopSentryCaptureOptions,
  describeReport,
  ReportSanitizer,
} from "@retrovane/shared/observability";
import type { PageReportClient } from "./report-client.ts";

let client: PageReportClient | undefined;
let sanitizer = new ReportSanitizer(createPathCutter());

/** Starts the page's error-tracking client, whose code is loaded only when reports have an address. */
export async function initializeDesktopSentryRenderer(): Promise<void> {
  const config = await window.retrovaneDesktop.getDesktopSentryConfiguration();
  if (!config.enabled || config.dsn === null) return;
  // Replaced before the client starts, so that both use the sanitizer that knows the configured
  // folders.
  sanitizer = new ReportSanitizer(createPathCutter(config.knownFolders));
  const { startReportClient } = await import("./report-client.ts");
  client = startReportClient(config, sanitizer);
}

export function captureDesktopRendererError(
  thrown: unknown,
  options: DesktopSentryCaptureOptions = {},
): void {
  // The scope keeps these details to this one report.
  client?.withScope((scope) => {
    describeReport(scope, options, sanitizer);
    client?.captureException(createDesktopSentryError(thrown, "Retrovane renderer error"));
  });
}
