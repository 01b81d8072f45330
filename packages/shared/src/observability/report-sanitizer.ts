/*
 * Copies values bound for a report, leaving out members with private names and cleaning each
 * string that remains. Records are walked recursively, with limits on depth, list length and text
 * length, so even a circular value comes to an end. Whole events take the same walk, after which
 * their stack frames are put back from the original, cleaned in a walk of their own.
 */
import type { CutPaths } from "./cut-paths.ts";

const longestText = 500;
const longestList = 50;
const deepestLevel = 4;

/** Looked for anywhere in a key, so "from" and "chrome" are dropped with "rom". */
const privateKey =
  /authorization|cookie|email|folder|invite.?code|license|path|private.?grant|rom|secret|token|url/is;

interface StackTrace {
  frames?: unknown[];
}

interface EventWithStackTraces {
  exception?: { values?: { stacktrace?: StackTrace | null }[] | null } | null;
}

/** Takes private data out of reports and keeps them small. */
export class ReportSanitizer {
  constructor(private readonly cutPaths: CutPaths) {}

  readonly sanitizeSentryString = (text: string): string => {
    // Replacement comes before shortening; the other way round, an address split at the limit
    // might no longer be recognised.
    const cleanText = this.cutPaths(text)
      .replace(/(?<![\w.%+-])[\w.%+-]+@[a-z0-9.-]+\.[a-z]{2,}/gi, "[email]")
      .replace(/\bbearer\s+[\w.~+/=-]+/gi, "Bearer [token]");
    return cleanText.length > longestText ? `${cleanText.slice(0, longestText)}...` : cleanText;
  };

  readonly sanitizeDesktopSentryValue = (value: unknown, depth = 0): unknown => {
    if (value === null || typeof value === "boolean" || typeof value === "number") return value;
    if (typeof value === "string") return this.sanitizeSentryString(value);
    // Text, numbers and booleans were handled above and so pass at any depth they are reached;
    // undefined and functions end up as null.
    if (typeof value !== "object" || depth > deepestLevel) return null;
    const sanitizeMember = (member: unknown) => this.sanitizeDesktopSentryValue(member, depth + 1);
    if (Array.isArray(value)) return value.slice(0, longestList).map(sanitizeMember);
    const members = Object.entries(value).filter(([key]) => !privateKey.test(key));
    return Object.fromEntries(members.map(([key, member]) => [key, sanitizeMember(member)]));
  };

  readonly sanitizeDesktopSentryEvent = <Event extends object>(event: Event): Event => {
    const sanitized = this.sanitizeDesktopSentryValue(event) as Event & EventWithStackTraces;
    // Stack frames lie deeper than anything else that may be sent.
    const exceptions = (event as EventWithStackTraces).exception?.values ?? [];
    sanitized.exception?.values?.forEach(({ stacktrace }, index) => {
      // Read from the original, because in the copy the frames sit at depth 5 and have become
      // null. Positions match, as lists are shortened only at their end.
      const frames = exceptions[index]?.stacktrace?.frames;
      if (stacktrace && frames) stacktrace.frames = this.sanitizeFrames(frames);
    });
    return sanitized;
  };

  /** The last frame is where it failed. */
  private sanitizeFrames(frames: unknown[]): unknown[] {
    // Cut from the front first, since the walk itself would keep the first 50. Depth starts again
    // at 0, which leaves room for each frame's members.
    return this.sanitizeDesktopSentryValue(frames.slice(-longestList)) as unknown[];
  }
}
