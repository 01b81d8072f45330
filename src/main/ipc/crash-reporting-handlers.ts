/*
 * Answers a page's requests about crash reporting: one reads the configuration, the other goes
 * directly to the capture function.
 */
import {
  captureDesktopPreloadIssue,
  getDesktopSentryRuntimeConfig,
} from "../observability/crash-reporting.ts";
import { findKnownFolders } from "../observability/cut-private-paths.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createCrashReportingHandlers(): PageRequestHandlers<"crashReporting"> {
  return {
    // The folders are looked up anew for each request and added last.
    getDesktopSentryConfiguration: () => ({
      ...getDesktopSentryRuntimeConfig(),
      knownFolders: findKnownFolders(),
    }),
    reportDesktopPreloadIssue: captureDesktopPreloadIssue,
  };
}
