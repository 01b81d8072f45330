/*
 * Tests with fake timers when a page is reported as hanging and when as answering again.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HangWatch } from "./hang-watch.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a page hangs after three unanswered questions, until it answers again", () => {
  const noteChange = vi.fn();
  const watch = new HangWatch(() => {}, noteChange);
  watch.start();
  // Checks come every 5 seconds, so two have passed by now, which is still within patience. The
  // third, at 15 seconds, reports the hang, and later ones don't repeat it.
  vi.advanceTimersByTime(10_000);
  expect(noteChange).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(noteChange.mock.calls).toEqual([[true]]);
  watch.noteAnswer();
  expect(noteChange.mock.calls).toEqual([[true], [false]]);
});

test("a page that answers in time never hangs", () => {
  const noteChange = vi.fn();
  // The callback may name watch before it is assigned, as it first runs with the timer. Each of
  // the 120 checks is answered at once, which sets the count back to 0.
  const watch = new HangWatch(() => watch.noteAnswer(), noteChange);
  watch.start();
  vi.advanceTimersByTime(600_000);
  expect(noteChange).not.toHaveBeenCalled();
});
