/** The shape of a payload, never its values. */
export type DesktopSentryPayloadSummary =
  { kind: "array"; length: number } | { keys: string[]; kind: "object" } | { kind: string };

/** A fault of the bridge, as the bridge reports it to the back end. */
export interface DesktopPreloadIssueReport {
  channel: string | null;
  durationMs: number | null;
  kind: "ipc-failure" | "preload-error" | "preload-unhandled-rejection";
  message: string;
  name: string;
  payloadSummary: DesktopSentryPayloadSummary | null;
  stack: string | null;
}
