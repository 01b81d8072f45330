/*
 * Drives the guard with a clock that the test moves by hand, then checks separately how an event
 * gets its fingerprint. The first test is one continuous story: every step builds on the counts
 * and the window left by the one before, so its order matters.
 */
import { expect, it } from "vitest";
import {
  createEventFingerprint,
  DesktopSentryStormGuard,
  type ReportedEvent,
} from "./event-storm-guard.ts";

it("lets through 3 events of a kind and 30 in all, and starts anew after a minute", () => {
  let now = 5_000;
  const guard = new DesktopSentryStormGuard({
    maxEventsPerFingerprintPerMinute: 3,
    maxEventsPerMinute: 30,
    now: () => now,
  });
  const send = (count: number, name: (index: number) => string) =>
    Array.from({ length: count }, (_, index) => guard.shouldSend({ message: name(index) })).filter(
      Boolean,
    ).length;

  expect(send(5, () => "same")).toBe(3);
  now += 59_999;
  // Still the first window, at 59,999 ms. The 3 events sent before leave 27 of 30; the 2 refused
  // ones took up no room.
  expect(send(40, (index) => `other ${index}`)).toBe(27);
  now += 1;
  expect(send(5, () => "same")).toBe(3);
  now -= 3_600_000; // the clock was set back
  expect(send(5, () => "same")).toBe(3);
});

// Rows with several sources show which one wins. An empty message still beats the transaction,
// since it is a string, whereas an empty exception value is left out.
it.each<[ReportedEvent, string]>([
  [{ fingerprint: ["runner", null, "failed"], message: "other" }, "runner::failed"],
  [{ exception: { values: [{ type: "Timeout", value: "" }] }, message: "other" }, "Timeout"],
  [{ exception: { values: [{ type: "Error", value: "broken" }] } }, "Error:broken"],
  [{ exception: { values: [] }, message: "", transaction: "other" }, ""],
  [{ transaction: "start" }, "start"],
  [{ exception: null, fingerprint: null }, "unknown"],
])("tells %j by %j", (event, fingerprint) => {
  expect(createEventFingerprint(event)).toBe(fingerprint);
});
