/*
 * Checks what the page is told, and in which order, as the runner's status changes and frames come
 * in, with the background work and the page's listeners both running. They are started once, on
 * load, with services that mostly do nothing; the two listener sets let a test play the runner.
 * What is sent is read from the fake window's `calls`, and fake timers decide when a waiting frame
 * may go out.
 */
import type {
  FrameReadyEventPayload,
  RunnerPhase,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startBackgroundWork } from "../boot/background-work.ts";
import type { DesktopServices } from "../create-services.ts";
import { DesktopClipCaptureStatusService } from "../library/clips/clip-capture-status.ts";
import { ListenerSet } from "../listener-set.ts";
import { FakeWindow } from "../windows/testing/fake-window.ts";
import { tellPage } from "./tell-page.ts";

vi.mock("electron", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BrowserWindow: (await import("../windows/testing/fake-window.ts")).FakeWindow,
}));

const handleRunnerStatusSnapshot = vi.fn();
const statuses = new ListenerSet<RunnerStatusSnapshot>();
const frames = new ListenerSet<FrameReadyEventPayload>();
let status: RunnerStatusSnapshot;

/**
 * One object under two keys below, so code that reaches it through `library` and code that takes
 * the service directly meet the same one.
 */
const snapshotService = { initializeWatching: async () => {}, subscribeToChanges: () => {} };
/**
 * The clip status service is the real one, because the first test needs its update to travel on to
 * the page. The others only have the methods that are called on start, with subscriptions that
 * never report anything.
 */
const services = {
  desktopBackupProgressService: { subscribe: () => {} },
  desktopClipCaptureStatusService: new DesktopClipCaptureStatusService(),
  desktopLibraryEnrichmentService: { start: () => {}, subscribeToProgress: () => {} },
  desktopLibrarySnapshotService: snapshotService,
  desktopNetplayCoordinator: { subscribe: () => {} },
  desktopNetplayDiagnosticsService: { start: () => {} },
  desktopNetplayLobbyCoordinator: { subscribe: () => {} },
  desktopPresenceService: { start: () => {} },
  desktopPublicLobbyDirectory: { subscribe: () => {} },
  desktopTelemetryService: { recordEvent: () => {} },
  library: {
    directoryService: { ensureReady: async () => {} },
    playMetricsTracker: { handleRunnerStatusSnapshot },
    snapshotService,
  },
  runnerProcessManager: {
    beforeSessionEnds: () => {},
    getStatusSnapshot: () => status,
    subscribe: (listener: (status: RunnerStatusSnapshot) => void) => statuses.add(listener),
    subscribeToFrames: (listener: (frame: FrameReadyEventPayload) => void) => frames.add(listener),
  },
} as unknown as DesktopServices;
startBackgroundWork(services);
tellPage(services);

let window: FakeWindow;

beforeEach(() => {
  vi.useFakeTimers();
  // The subscriptions made above last for all tests, so earlier windows are closed and only the
  // new one records.
  FakeWindow.closeAll();
  window = new FakeWindow();
});
afterEach(() => vi.useRealTimers());

function change(phase: RunnerPhase, sessionId?: string): void {
  // The snapshot is replaced before the listeners run, so one that asks the runner for its status
  // gets the same object it was told of.
  status = { activeSession: sessionId ? { sessionId } : null, phase } as RunnerStatusSnapshot;
  statuses.notify(status);
}

it("ends the clip capture before it tells the page that no game runs", () => {
  // Writes into the window's own list, which puts the metrics call and the sent messages in one
  // order. It stays in place for the next test, where the filter by channel leaves these entries
  // out.
  handleRunnerStatusSnapshot.mockImplementation(() => window.calls.push(["metrics"]));
  change("ready", "session");
  change("ready");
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
  // Comes from another session while frame 1 may still be waiting; the test expects neither of
  // them to be shown.
  show(2, "earlier session");
  vi.advanceTimersByTime(100);
  show(3, "session");
  vi.advanceTimersByTime(100);
  show(4, "session");
  // The launch starts before the clock moves on, so frame 4 must be dropped and not sent late. Of
  // the four frames, only 3 had its 100 ms undisturbed.
  change("loading", "session");
  vi.advanceTimersByTime(100);
  const shown = window.calls.filter(([, channel]) => channel === "retrovane:emulator-frame-ready");
  expect(shown.map(([, , frame]) => (frame as FrameReadyEventPayload).frameIndex)).toEqual([3]);
});
