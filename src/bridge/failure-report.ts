import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import type { DesktopPreloadIssueReport } from "@retrovane/shared/observability";
import { ipcRenderer } from "electron";

const transportFaults = [
  /\bno handler registered\b/i,
  /\bobject could not be cloned\b/i,
  /\bcould not be cloned\b/i,
  /\bfailed to serialize\b/i,
  /\bipc channel (closed|destroyed)\b/i,
  /\bobject has been destroyed\b/i,
  /\bwebcontents\b.*\bdestroyed\b/i,
  /\brender frame was disposed\b/i,
  /\bcannot send\b.*\bdestroyed\b/i,
  /\berr_ipc_channel_closed\b/i,
];

const unreportedChannels = new Set([
  DesktopIpcChannel.reportDesktopPreloadIssue,
  DesktopIpcChannel.setInputState,
]);

const bridgeStackHints = [
  "/preload/",
  "\\preload\\",
  "createRetrovaneDesktopApi",
  "reportDesktopPreloadIssue",
  "RetrovaneDesktopApi",
];

const maxSummarizedKeys = 25;

/** Faults of the transport are reported; a handler's own error is a message for the user. */
export function shouldReportDesktopIpcFailure(channel: string, error: unknown): boolean {
  if (unreportedChannels.has(channel)) return false;
  const message = error instanceof Error ? error.message : String(error);
  return transportFaults.some((fault) => fault.test(message));
}

/** The shape of a value, never the value itself. */
export function summarizeDesktopSentryPayload(
  value: unknown,
): NonNullable<DesktopPreloadIssueReport["payloadSummary"]> {
  if (value === null) return { kind: "null" };
  if (Array.isArray(value)) return { kind: "array", length: value.length };
  if (typeof value === "object") {
    return { keys: Object.keys(value).slice(0, maxSummarizedKeys), kind: "object" };
  }
  return { kind: typeof value };
}

export function createDesktopPreloadIssueReport({
  channel = null,
  durationMs = null,
  error,
  kind,
  payloadSummary = null,
}: Pick<DesktopPreloadIssueReport, "kind"> &
  Partial<DesktopPreloadIssueReport> & { error: unknown }): DesktopPreloadIssueReport {
  const description =
    error instanceof Error
      ? { message: error.message, name: error.name, stack: error.stack ?? null }
      : { message: String(error ?? "Unknown preload error"), name: typeof error, stack: null };
  return { channel, durationMs, kind, payloadSummary, ...description };
}

/** A failing report is never reported in turn. */
export function reportDesktopPreloadIssue(report: DesktopPreloadIssueReport): void {
  ipcRenderer.invoke(DesktopIpcChannel.reportDesktopPreloadIssue, report).catch(() => {});
}

/** Reports the page's error events whose source is the bridge. */
export function registerDesktopPreloadErrorReporting(): void {
  window.addEventListener("error", (event) => {
    if (!shouldReportPreloadError(event.error, event.filename)) return;
    const error = event.error ?? event.message;
    reportDesktopPreloadIssue(createDesktopPreloadIssueReport({ error, kind: "preload-error" }));
  });
  window.addEventListener("unhandledrejection", ({ reason }) => {
    if (!shouldReportPreloadError(reason)) return;
    reportDesktopPreloadIssue(
      createDesktopPreloadIssueReport({ error: reason, kind: "preload-unhandled-rejection" }),
    );
  });
}

function shouldReportPreloadError(error: unknown, fileName = ""): boolean {
  const source = `${fileName}\n${error instanceof Error ? error.stack : ""}`;
  return bridgeStackHints.some((hint) => source.includes(hint));
}
