/*
 * Exercises the sanitizer from single strings through records to whole events. The strings show
 * what is replaced and where text is cut, the records show which keys fall away and how deep
 * nesting may go, and the event shows that stack frames survive although they lie below that
 * depth. No known folders are given, so paths are recognised only by how they start.
 */
import { describe, expect, it } from "vitest";
import { createPathCutter } from "./cut-paths.ts";
import { ReportSanitizer } from "./report-sanitizer.ts";

/**
 * The methods may be taken off their object because they are arrow functions that keep their
 * "this".
 */
const { sanitizeDesktopSentryEvent, sanitizeDesktopSentryValue, sanitizeSentryString } =
  new ReportSanitizer(createPathCutter());

it.each([
  ["Ask ann.b+c@mail.example.org now", "Ask [email] now"],
  ["sent bearer abc.DEF-1=", "sent Bearer [token]"],
  ["/home/ann/game.sfc", "[path]"],
  ["a".repeat(500), "a".repeat(500)],
  ["a".repeat(600), `${"a".repeat(500)}...`],
])("cleans %j", (text, clean) => {
  expect(sanitizeSentryString(text)).toBe(clean);
});

it("drops what its name calls private", () => {
  const privateNames =
    "romPath from userEmail AUTH_TOKEN Cookie inviteCode invite_code privateGrant downloadUrl";
  // The last three must stay: "platformId" and "roomIdHash" look close to "rom" but don't contain
  // it, whereas "from" does.
  const names = [...privateNames.split(" "), "platformId", "roomIdHash", "fingerprint"];
  const record = Object.fromEntries(names.map((name) => [name, 1]));
  expect(sanitizeDesktopSentryValue(record)).toEqual({
    fingerprint: 1,
    platformId: 1,
    roomIdHash: 1,
  });
});

it("keeps lists short and records flat, also one that holds itself", () => {
  const endless: Record<string, unknown> = { count: 1 };
  endless.next = endless;
  const level = (next: unknown) => ({ count: 1, next });
  // Five records, at depths 0 to 4; the sixth would be at depth 5 and becomes null, which also
  // ends the circle.
  expect(sanitizeDesktopSentryValue(endless)).toEqual(level(level(level(level(level(null))))));
  expect(sanitizeDesktopSentryValue(Array.from({ length: 60 }, () => 1))).toHaveLength(50);
});

describe("an event", () => {
  it("keeps the 50 stack frames nearest the failure, and their files' names as elsewhere", () => {
    const frames = Array.from({ length: 60 }, (_, lineno) => ({
      abs_path: "/home/ann/app.js",
      filename: "/home/ann/app.js",
      lineno,
    }));
    const event = {
      debug_meta: { images: [{ code_file: "/home/ann/app.js", debug_id: "1" }] },
      exception: { values: [{ stacktrace: { frames }, value: "broken" }, { value: "its cause" }] },
    };
    const { debug_meta, exception } = sanitizeDesktopSentryEvent(event);
    const sentFrames = exception.values[0]?.stacktrace?.frames;
    expect(sentFrames).toHaveLength(50);
    // Line numbers 10 to 59 remain. "abs_path" is dropped for its key, while "filename" stays with
    // its value cleaned.
    expect(sentFrames?.at(-1)).toEqual({ filename: "[path]", lineno: 59 });
    expect(debug_meta.images).toEqual([{ code_file: "[path]", debug_id: "1" }]);
    expect(event.exception.values[0]?.stacktrace?.frames).toHaveLength(60);
  });
});
