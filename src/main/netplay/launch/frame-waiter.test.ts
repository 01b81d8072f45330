/*
 * Drives the waiter through two listener sets that take the runner's place, so each test decides
 * which frames and statuses arrive and in what order. Timers are fake, so the timeout passes
 * without real waiting. One waiter serves all tests because a wait keeps its count and
 * subscriptions to itself.
 */
import type { FrameReadyEventPayload, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ListenerSet } from "../../listener-set.ts";
import { RunnerFrameWaiter } from "./frame-waiter.ts";

const frames = new ListenerSet<FrameReadyEventPayload>();
const statuses = new ListenerSet<RunnerStatusSnapshot>();
const waiter = new RunnerFrameWaiter({
  subscribe: (listener) => statuses.add(listener),
  subscribeToFrames: (listener) => frames.add(listener),
});
const frame = (sessionId: string, frameIndex: number) =>
  ({ frameIndex, sessionId }) as FrameReadyEventPayload;
/**
 * A null id gives a status without an active session, since `null && ...` stays null.
 */
const status = (sessionId: string | null) =>
  ({ activeSession: sessionId && { sessionId } }) as RunnerStatusSnapshot;

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it("completes with the third frame of its session", async () => {
  const waiting = waiter.waitForSessionFrames({ sessionId: "own" });
  // The other session's frame comes first in each round. If it counted too, the third frame seen
  // would be the other game's frame 2, not this session's frame 3.
  for (const index of [1, 2, 3]) {
    frames.notify(frame("another", index));
    frames.notify(frame("own", index));
  }
  expect(await waiting).toEqual(frame("own", 3));
  // No timer is left, so the timeout was cleared when the wait ended.
  expect(vi.getTimerCount()).toBe(0);
});

it("fails when another game takes over, but not when the game closes", async () => {
  const waiting = waiter.waitForSessionFrames({ sessionId: "own" });
  statuses.notify(status(null));
  statuses.notify(status("another"));
  await expect(waiting).rejects.toThrow("Emulator session changed before netplay warmup finished.");
});

it.each([
  [0, "Timed out waiting for netplay startup frames; no frames were rendered."],
  [2, "Timed out waiting for netplay startup frames; 2 frame(s) rendered."],
])("tells after 5 seconds that %i frames came", async (frameCount, message) => {
  const waiting = waiter.waitForSessionFrames({ sessionId: "own" });
  for (let index = 0; index < frameCount; index += 1) frames.notify(frame("own", index));
  vi.advanceTimersByTime(5_000);
  await expect(waiting).rejects.toThrow(message);
});
