/** What is looked at in an event of the error-tracking client. */
export interface ReportedEvent {
  /**
   * Only the first exception is looked at.
   */
  exception?: { values?: { type?: unknown; value?: unknown }[] | null } | null;
  fingerprint?: unknown[] | null;
  message?: unknown;
  transaction?: unknown;
}

interface StormGuardOptions {
  maxEventsPerFingerprintPerMinute: number;
  maxEventsPerMinute: number;
  /**
   * Milliseconds; Date.now when left out.
   */
  now?: () => number;
}

const windowMs = 60_000;

/** Lets only so many events through each minute, in all and of one kind. */
export class DesktopSentryStormGuard {
  /**
   * Counts only what was let through, so within a window it never holds more entries than the
   * overall limit.
   */
  private readonly fingerprintCounts = new Map<string, number>();
  private readonly now: () => number;
  private totalCount = 0;
  private windowStartedAt: number;

  constructor(private readonly options: StormGuardOptions) {
    this.now = options.now ?? Date.now;
    this.windowStartedAt = this.now();
  }

  /**
   * Asking counts: each true uses up a place, so call it once for an event that is about to be
   * sent. A refusal changes no count.
   */
  shouldSend(event: ReportedEvent): boolean {
    this.refreshWindow();
    if (this.totalCount >= this.options.maxEventsPerMinute) return false;
    const fingerprint = createEventFingerprint(event);
    const count = this.fingerprintCounts.get(fingerprint) ?? 0;
    if (count >= this.options.maxEventsPerFingerprintPerMinute) return false;
    this.totalCount += 1;
    this.fingerprintCounts.set(fingerprint, count + 1);
    return true;
  }

  private refreshWindow(): void {
    const now = this.now();
    const elapsedMs = now - this.windowStartedAt;
    // A clock that was set back must not keep the window open.
    if (elapsedMs >= 0 && elapsedMs < windowMs) return;
    // The new window starts with the event that found the old one over, not on a fixed beat.
    this.windowStartedAt = now;
    this.totalCount = 0;
    this.fingerprintCounts.clear();
  }
}

/**
 * The event's own fingerprint comes first, then type and value of the exception, then message,
 * then transaction. Events without any of these share "unknown" and thus one limit.
 */
export function createEventFingerprint(event: ReportedEvent): string {
  if (Array.isArray(event.fingerprint)) return event.fingerprint.join(":");
  const exception = event.exception?.values?.[0];
  const names = [exception?.type, exception?.value].filter((it) => it && typeof it === "string");
  if (names.length > 0) return names.join(":");
  const text = [event.message, event.transaction].find((it) => typeof it === "string");
  return text === undefined ? "unknown" : String(text);
}
