/*
 * Drives recordPlay through a small hand-made runner and checks which events come out. The helpers
 * push statuses and frames through two listener sets, while the runner's snapshot hands back the
 * last status pushed. Each test begins with fresh listener sets and a new recordPlay, so no
 * remembered crash or picture carries over.
 */
import type { FrameReadyEventPayload, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { beforeEach, expect, it, vi } from "vitest";
import { ListenerSet } from "../listener-set.ts";
import { recordPlay } from "./play-telemetry.ts";

const recordEvent = vi.fn();
let statuses: ListenerSet<RunnerStatusSnapshot>;
let frames: ListenerSet<FrameReadyEventPayload>;
let status: RunnerStatusSnapshot;

beforeEach(() => {
  recordEvent.mockClear();
  statuses = new ListenerSet();
  frames = new ListenerSet();
  const runner = {
    getStatusSnapshot: () => status,
    subscribe: (listener: (status: RunnerStatusSnapshot) => void) => statuses.add(listener),
    subscribeToFrames: (listener: (frame: FrameReadyEventPayload) => void) => frames.add(listener),
  };
  recordPlay(runner, { recordEvent });
});

function change(phase: string, detail: string, sessionId?: string): void {
  const activeSession = sessionId ? { coreId: "nestopia", platformId: "nes", sessionId } : null;
  // Set before the listeners are told, because the frame listener compares a frame's session with
  // the snapshot.
  status = { activeSession, detail, phase } as RunnerStatusSnapshot;
  statuses.notify(status);
}

it("records each crash once, and no error that only says that there is no game", () => {
  change("error", "No active emulator session.");
  expect(recordEvent).not.toHaveBeenCalled();
  change("error", "No active emulator session.", "a");
  change("error", "No active emulator session.", "a");
  // A stop doesn't forget the last crash, so the same error after it adds no event.
  change("stopped", "");
  change("error", "No active emulator session.", "a");
  expect(recordEvent).toHaveBeenCalledExactlyOnceWith("runner_crashed", {
    coreId: "nestopia",
    detail: "No active emulator session.",
    hasActiveSession: true,
    phase: "error",
    platformId: "nes",
  });
  // Being ready does forget it, so the same text then counts as a second crash.
  change("ready", "");
  change("error", "No active emulator session.", "a");
  expect(recordEvent).toHaveBeenCalledTimes(2);
});

it("records how a game's picture arrives, and again when that changes", () => {
  const show = (width: number, sessionId = "a") =>
    frames.notify({ sessionId, transport: "raw-rgba", width } as FrameReadyEventPayload);
  change("ready", "", "a");
  for (const width of [256, 256, 512, 512]) show(width);
  // The status still names session a, so this frame is dropped and the remembered picture stays.
  show(640, "another");
  // Loading forgets the picture, which is why 512 is recorded twice.
  change("loading", "", "a");
  show(512);
  expect(recordEvent.mock.calls.map(([, { width }]) => width)).toEqual([256, 512, 512]);
});
