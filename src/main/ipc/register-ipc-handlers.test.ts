/*
 * Checks which channels get a handler, and what a window is told, and in which order, when the
 * runner's status changes or a frame arrives. The handlers are registered once, on load, against a
 * fake runner whose two listener sets the tests notify by hand. What the wiring sends ends up in
 * `calls` of the current fake window, where the tests read it back. Timers are fake, so a waiting
 * frame goes out only when a test moves the clock.
 */
import type {
  FrameReadyEventPayload,
  RunnerPhase,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import {
  DesktopIpcChannel,
  type DesktopIpcFamily,
  desktopIpcRequests,
} from "@retrovane/shared/ipc";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { ListenerSet } from "../runner/listener-set.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import { FakeWindow } from "../windows/testing/fake-window.ts";
import { registerDesktopIpcHandlers } from "./register-ipc-handlers.ts";
import { receivePageRequests } from "./testing/page-requests.ts";

/**
 * Vitest moves `vi.mock` above the imports, so a mock that a factory uses is made with
 * `vi.hoisted` to exist by then.
 */
const handleRunnerStatusSnapshot = vi.hoisted(() => vi.fn());

vi.mock("electron", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BrowserWindow: (await import("../windows/testing/fake-window.ts")).FakeWindow,
}));
vi.mock("../library/create-library.ts", () => ({
  createDesktopLibrary: () => ({
    directoryService: { ensureReady: async () => {} },
    playMetricsTracker: { handleRunnerStatusSnapshot },
    snapshotService: { initializeWatching: async () => {}, subscribeToChanges: () => {} },
  }),
}));

const statuses = new ListenerSet<RunnerStatusSnapshot>();
const frames = new ListenerSet<FrameReadyEventPayload>();
let status: RunnerStatusSnapshot;

const { channels } = receivePageRequests();
registerDesktopIpcHandlers(
  {
    getStatusSnapshot: () => status,
    subscribe: (listener: (status: RunnerStatusSnapshot) => void) => statuses.add(listener),
    subscribeToFrames: (listener: (frame: FrameReadyEventPayload) => void) => frames.add(listener),
  } as unknown as RunnerProcessManager,
  new DesktopManagedLibraryPathResolver(),
);

let window: FakeWindow;

beforeEach(() => {
  vi.useFakeTimers();
  // The listeners stay registered from test to test, so a window left open would go on being told
  // of later changes.
  FakeWindow.closeAll();
  window = new FakeWindow();
});
afterEach(() => vi.useRealTimers());

function change(phase: RunnerPhase, sessionId?: string): void {
  // Set before the listeners hear of it, because the frame listener asks `getStatusSnapshot` for
  // the running session.
  status = { activeSession: sessionId ? { sessionId } : null, phase } as RunnerStatusSnapshot;
  statuses.notify(status);
}

it("answers every request whose service is there", () => {
  const waiting: DesktopIpcFamily[] = [
    "metadata",
    "bios",
    "cheats",
    "gamerTag",
    "updateCheck",
    "feedback",
    "backup",
    "netplay",
    "crashReporting",
  ];
  const answered = Object.entries(desktopIpcRequests)
    .filter(([family]) => !waiting.includes(family as DesktopIpcFamily))
    .flatMap(([, requests]) => Object.keys(requests))
    .map((key) => DesktopIpcChannel[key as keyof typeof DesktopIpcChannel]);
  // Both lists are sorted, so the order of registration doesn't matter, but a missing handler and
  // a surplus one each fail the test.
  expect([...channels.keys()].sort()).toEqual(answered.sort());
});

it("ends the clip capture before it tells the page that no game runs", () => {
  handleRunnerStatusSnapshot.mockImplementation(() => window.calls.push(["metrics"]));
  change("ready", "session");
  change("ready");
  // The metrics entry has no channel, so its name is taken instead and one list shows the order of
  // both kinds of call.
  const told = window.calls.map(([name, channel]) => channel ?? name);
  expect(told).toEqual([
    "metrics",
    "retrovane:runner-status-changed",
    "metrics",
    "retrovane:clip-capture-status-changed",
    "retrovane:runner-status-changed",
  ]);
});

it("shows only frames of the running game, and none from before a launch", () => {
  const show = (frameIndex: number, sessionId: string) =>
    frames.notify({ frameIndex, sessionId, transport: "png-data-url" } as FrameReadyEventPayload);
  change("ready", "session");
  show(1, "session");
  // Frame 1 still waits when this one arrives. A frame of another session clears the scheduler, so
  // neither goes out in the next 100 ms.
  show(2, "earlier session");
  vi.advanceTimersByTime(100);
  show(3, "session");
  vi.advanceTimersByTime(100);
  show(4, "session");
  // Loading drops frame 4 while it waits, which leaves frame 3 as the only one sent.
  change("loading", "session");
  vi.advanceTimersByTime(100);
  const shown = window.calls.filter(([, channel]) => channel === "retrovane:emulator-frame-ready");
  expect(shown.map(([, , frame]) => (frame as FrameReadyEventPayload).frameIndex)).toEqual([3]);
});
