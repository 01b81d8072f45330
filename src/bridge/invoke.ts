import { ipcRenderer } from "electron";
import {
  createDesktopPreloadIssueReport,
  reportDesktopPreloadIssue,
  shouldReportDesktopIpcFailure,
  summarizeDesktopSentryPayload,
} from "./failure-report.ts";

export async function invokeDesktopIpc(
  channel: string,
  ...payload: [] | [unknown]
): Promise<unknown> {
  const startedAt = Date.now();
  try {
    return await ipcRenderer.invoke(channel, ...payload);
  } catch (error) {
    if (shouldReportDesktopIpcFailure(channel, error)) {
      reportDesktopPreloadIssue(
        createDesktopPreloadIssueReport({
          channel,
          durationMs: Date.now() - startedAt,
          error,
          kind: "ipc-failure",
          payloadSummary: payload.length === 0 ? null : summarizeDesktopSentryPayload(payload[0]),
        }),
      );
    }
    throw error;
  }
}
