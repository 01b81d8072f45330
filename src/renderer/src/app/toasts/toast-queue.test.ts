/*
 * Checks the toast queue through its public functions and the list in its store, with time moved
 * by hand. Each test makes a queue of its own, so ids start at 1 and follow the order of showing,
 * which is how holdToast is told its toast. The steps of 1 ms around a deadline pin down the exact
 * moment a toast goes.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createToastQueue, type DesktopToast } from "./toast-queue.ts";

// Countdown reads performance.now as well as setTimeout, so both must move together.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const toast = (title: string, more: Partial<DesktopToast> = {}): DesktopToast => ({
  message: "",
  title,
  tone: "default",
  ...more,
});

test("shows three, each for a while; persistent ones make room last", () => {
  const { dismissToastByKey, showToast, store } = createToastQueue();
  const titles = () => store.getState().toasts.map(({ title }) => title);
  showToast(toast("1"));
  showToast(toast("2"));
  showToast(toast("3", { dedupeKey: "kept", persistent: true }));
  showToast(toast("4"));
  expect(titles()).toEqual(["2", "3", "4"]);
  // Drops "2", the oldest that isn't persistent; "6" then drops "4", as "3" is passed over again.
  showToast(toast("5"));
  showToast(toast("6"));
  expect(titles()).toEqual(["3", "5", "6"]);
  vi.advanceTimersByTime(2200);
  expect(titles()).toEqual(["3"]);
  dismissToastByKey("kept");
  expect(titles()).toEqual([]);
});

test("a toast with the same key takes the place of the first, for a while of its own", () => {
  const { showToast, store } = createToastQueue();
  showToast(toast("Loading", { dedupeKey: "launch", loading: true, persistent: true }));
  showToast(toast("Other"));
  vi.advanceTimersByTime(2000);
  showToast(toast("Loaded", { dedupeKey: "launch" }));
  const [first] = store.getState().toasts;
  // The new toast replaces the old one whole: id and place stay, while loading and persistent are
  // gone.
  expect(first).toEqual({ ...toast("Loaded", { dedupeKey: "launch" }), id: 1 });
  // Now at 4100 ms: "Other" ended at 2200, and "Loaded", begun at 2000, has until 4200.
  vi.advanceTimersByTime(2100);
  expect(store.getState().toasts).toEqual([first]);
  vi.advanceTimersByTime(100);
  expect(store.getState().toasts).toEqual([]);
});

test("a problem stays until it can have been read, and while it is held", () => {
  const { holdToast, showToast, store } = createToastQueue();
  const titles = () => store.getState().toasts.map(({ title }) => title);
  showToast(toast("Brief", { tone: "danger" }));
  // 4 + 96 characters at 110 ms each make 11,000 ms; "Brief" gets the minimum of 6000.
  showToast(toast("Long", { message: "x".repeat(96), tone: "warning" }));
  showToast(toast("Saved", { tone: "success" }));
  holdToast(1, true);
  // Holding has no effect on a success, so "Saved" still goes at 2200.
  holdToast(3, true);
  vi.advanceTimersByTime(2200);
  expect(titles()).toEqual(["Brief", "Long"]);
  vi.advanceTimersByTime(8799);
  expect(titles()).toEqual(["Brief", "Long"]);
  vi.advanceTimersByTime(1);
  expect(titles()).toEqual(["Brief"]);
  // Equal tone and texts give the same key, so this is still toast 1 and still held: its new 6000
  // ms begin only at the release.
  showToast(toast("Brief", { tone: "danger" }));
  vi.advanceTimersByTime(10_000);
  holdToast(1, false);
  vi.advanceTimersByTime(5999);
  expect(titles()).toEqual(["Brief"]);
  vi.advanceTimersByTime(1);
  expect(titles()).toEqual([]);
});

test("a problem that is over goes once it was there for a while, but not from under the mouse", () => {
  const { holdToast, retireToast, showToast, store } = createToastQueue();
  const titles = () => store.getState().toasts.map(({ title }) => title);
  const showProblem = (title: string) =>
    showToast(toast(title, { dedupeKey: title, tone: "warning" }));
  showProblem("Old");
  showProblem("Read");
  holdToast(2, true);
  vi.advanceTimersByTime(3000);
  showProblem("New");
  // "Old" has had 3000 ms, more than 2200, and goes at once. "Read" was held from the start and
  // keeps 2200 for its release. "New" gets 2200 from now, and retiring it twice takes nothing more
  // off.
  for (const title of ["Old", "Read", "New", "New"]) retireToast(title);
  vi.advanceTimersByTime(1);
  expect(titles()).toEqual(["Read", "New"]);
  vi.advanceTimersByTime(2198);
  expect(titles()).toEqual(["Read", "New"]);
  vi.advanceTimersByTime(1);
  expect(titles()).toEqual(["Read"]);
  holdToast(2, false);
  vi.advanceTimersByTime(2200);
  expect(titles()).toEqual([]);
});
