/*
 * Puts what is known about a fault onto a report and turns thrown values into errors. Contexts and
 * extra data pass through the sanitizer on their way to the scope, while options left out cause no
 * call. The scope is only written to, so whatever client offers these setters can stand behind it.
 */
import type { ReportSanitizer } from "./report-sanitizer.ts";

/** Null and undefined leave a tag as it was. */
export type ReportTags = Record<string, string | number | boolean | null | undefined>;

export interface DesktopSentryCaptureOptions {
  contexts?: Record<string, unknown>;
  extra?: Record<string, unknown>;
  /** What makes two reports one problem. */
  fingerprint?: readonly string[];
  level?: "fatal" | "error" | "warning" | "log" | "info" | "debug";
  tags?: ReportTags;
}

/** What goes with a report, as both processes' clients keep it. */
export interface ReportScope {
  setContext(name: string, context: Record<string, unknown> | null): unknown;
  setExtras(extra: Record<string, unknown>): unknown;
  setFingerprint(fingerprint: string[]): unknown;
  setLevel(level: NonNullable<DesktopSentryCaptureOptions["level"]>): unknown;
  setTag(name: string, value: string): unknown;
}

export function describeReport(
  scope: ReportScope,
  { contexts = {}, extra, fingerprint, level, tags = {} }: DesktopSentryCaptureOptions,
  { sanitizeDesktopSentryValue }: ReportSanitizer,
): void {
  const sanitize = (record: unknown) =>
    sanitizeDesktopSentryValue(record) as Record<string, unknown>;
  if (level) scope.setLevel(level);
  if (fingerprint) scope.setFingerprint([...fingerprint]);
  for (const [name, value] of Object.entries(tags)) {
    // A plain truth test would lose false and 0, which go out as "false" and "0".
    if (value != null) scope.setTag(name, String(value));
  }
  for (const [name, context] of Object.entries(contexts)) {
    scope.setContext(name, sanitize(context));
  }
  // Cleaned as one record, so a private name among the top-level keys takes its whole entry out.
  if (extra) scope.setExtras(sanitize(extra));
}

/**
 * An Error comes back as the same object, with its own stack. Of other values only null and
 * undefined take the fallback; a thrown 0 gives the message "0".
 */
export function createDesktopSentryError(thrown: unknown, fallbackMessage: string): Error {
  if (thrown instanceof Error) return thrown;
  return new Error(thrown == null ? fallbackMessage : String(thrown));
}
