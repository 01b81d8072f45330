import { readFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { defaultDesktopNetplayStateSnapshot } from "@retrovane/shared/netplay";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ListenerSet } from "../../listener-set.ts";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { DesktopNetplayCoordinator } from "../coordinator.ts";
import { DesktopNetplayDiagnosticsService } from "./diagnostics-service.ts";
import { DesktopNetplayFrameRateTracker } from "./frame-rate-tracker.ts";

/**
 * Keeps the test output quiet and records the calls. All tests share it, so it is cleared before
 * each one.
 */
const info = vi.spyOn(console, "info").mockImplementation(() => {});
const stderr = new ListenerSet<string>();
const frames = new ListenerSet<{ frameIndex: number }>();
let folder: string;
let errorMessage: string | null;
let service: DesktopNetplayDiagnosticsService | undefined;

beforeEach(async () => {
  // With the clock at 0, the age of the audio and the timestamp come out as exact values.
  vi.useFakeTimers({ now: 0 });
  info.mockClear();
  folder = await createTestFolder();
  errorMessage = null;
});

afterEach(() => {
  // The listener sets outlive a test, so a service left running would hear the next test's output
  // too. Stopping one that never started does nothing.
  service?.stop();
  vi.useRealTimers();
});

function start(environment: NodeJS.ProcessEnv): void {
  const coordinator = {
    getDiagnosticsSnapshot: () => ({
      client: null,
      latestEventSeq: 7,
      latestLocalInputFrame: 620,
      reconnectTicketAvailable: true,
      socket: { controlBufferedBytes: 12, inputBufferedBytes: null },
    }),
    getSnapshot: () => ({
      ...defaultDesktopNetplayStateSnapshot,
      errorMessage,
      inviteCode: "AB12-CD",
      localPlayerIndex: 1,
      phase: "playing",
      role: "guest",
    }),
  };
  const runner = {
    getStatusSnapshot: () => ({
      activeSession: { coreId: "snes9x", saveDataMode: "netplay" },
      phase: "ready",
    }),
    subscribeToFrames: frames.add.bind(frames),
    subscribeToRunnerStderr: stderr.add.bind(stderr),
  };
  service = new DesktopNetplayDiagnosticsService(
    coordinator as unknown as DesktopNetplayCoordinator,
    runner as unknown as RunnerProcessManager,
    () => folder,
    environment,
  );
  service.start();
}

// "Yes" with a capital counts as off too. Two seconds would be time for two reports, and even the
// line that says it is enabled must not appear.
it.each([[undefined], ["0"], ["Yes"]])("is off when the variable is %s", async (value) => {
  start({ RV_NETPLAY_DIAGNOSTICS: value });
  await vi.advanceTimersByTimeAsync(2000);
  expect(info).not.toHaveBeenCalled();
});

it("tells every second how the room fares, on the terminal and in the file", async () => {
  // The path is set but blank, which asks for the default file name in the logs folder.
  start({ RV_NETPLAY_DIAGNOSTICS: "1", RV_NETPLAY_DIAGNOSTICS_PATH: " " });
  // The text breaks off in the middle of the metrics prefix, so the service has to join it with
  // the next piece. That one ends in a carriage return, which must not disturb the last number.
  stderr.notify("Desktop audio overflow: droppedFrames=3 totalDroppedFrames=9\nDesktop audio metr");
  stderr.notify("ics: bufferedFrames=2400 capacityFrames=4800 outputRate=48000 driftMs=-1.5\r\n");
  // 200 characters that have to shrink to 160: the blank becomes an underscore, "a_b" and 154
  // times "x" make 157, and three dots fill the rest.
  errorMessage = `${"a b".padEnd(200, "x")}`;
  await vi.advanceTimersByTimeAsync(1000);
  const line =
    "[netplay-diag] room=AB12-CD role=guest phase=playing status=none player=2 frame=620 " +
    "delay=n/a fps=0.0 frameP95=n/ams frameMax=n/ams skipped=0 ws=12/0B " +
    "audio=50.0/100ms underrunFrames=0 dropped=9 drift=-1.5ms age=1000ms error=a_b";
  expect(info.mock.lastCall?.[0]).toBe(`${line}${"x".repeat(154)}...`);
  const filePath = path.join(folder, "netplay-diagnostics.ndjson");
  // The disk works in real time, which the fake clock doesn't wait for.
  await vi.waitFor(async () =>
    expect(JSON.parse(await readFile(filePath, "utf8"))).toMatchObject({
      netplay: { latestEventSeq: 7, players: [] },
      runner: { coreId: "snes9x", statusPhase: "ready" },
      timestamp: "1970-01-01T00:00:01.000Z",
    }),
  );
});

it("counts frames, gaps between them and those that never came", () => {
  const tracker = new DesktopNetplayFrameRateTracker();
  // One frame in 500 ms makes 2 per second. A gap needs two frames, so there is none yet.
  tracker.recordFrame({ frameIndex: 1 }, 0);
  expect(tracker.takeSnapshot(500)).toMatchObject({
    emittedFrames: 1,
    fps: 2,
    intervalMsMax: null,
  });
  // Indexes go up by two, so 20 frames advance the index by 40 and 20 count as skipped. The first
  // gap reaches back across the snapshot, from 0 to 501; the others are 3, 5 and so on up to 39.
  // Sorted, the 19th of 20 is the 95th percentile: 39.
  for (let frame = 1; frame <= 20; frame++) {
    tracker.recordFrame({ frameIndex: 1 + frame * 2 }, 500 + frame * frame);
  }
  expect(tracker.takeSnapshot(1500)).toEqual({
    emittedFrames: 20,
    estimatedSkippedFrameEvents: 20,
    fps: 20,
    frameIndex: 41,
    intervalMsMax: 501,
    intervalMsP95: 39,
  });
});
