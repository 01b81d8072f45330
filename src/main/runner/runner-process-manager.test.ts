/*
 * Tests the runner's process manager against a fake runner that is a real child process, so pipes,
 * signals and exits take their real course. `startHost` makes the host and `play` launches a game
 * in it; bracketed switches, given to the host or within a game's title, make the fake runner
 * refuse, delay or ignore a command, or exit. The tests then look at the status snapshots, the
 * commands the runner received and the diagnostics reported. Each test has its own user data
 * folder, and the runners it started are stopped before that folder is removed.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { mkdir, readdir, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import {
  type EmulatorInputState,
  type FrameReadyEventPayload,
  idleClipCaptureStatusSnapshot,
  type RunnerCommandName,
} from "@retrovane/shared/emulation";
import { defaultDesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { app } from "electron";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { FakeRunnerHost } from "../../../tests/fake-runner/fake-runner-host.ts";
import { captureDesktopRunnerDiagnostic } from "../observability/crash-reporting.ts";

// With `spy` the module's functions keep working and only record their calls.
vi.mock("../observability/crash-reporting.ts", { spy: true });

const report = vi.mocked(captureDesktopRunnerDiagnostic);
let userDataPath: string;
/**
 * Filled by `startHost` and emptied after each test, so that a test which fails halfway leaves no
 * child process running.
 */
const hosts: FakeRunnerHost[] = [];

function startHost(switches?: string): FakeRunnerHost {
  const host = new FakeRunnerHost(switches);
  hosts.push(host);
  return host;
}

beforeEach(() => {
  userDataPath = mkdtempSync(path.join(tmpdir(), "runner-host-"));
  app.setPath("userData", userDataPath);
  // The spy belongs to the module and outlives a test, so without this the "exactly once" checks
  // would count the reports of earlier tests.
  report.mockClear();
});

afterEach(() => {
  // Comes first, because a test with controlled timers would otherwise hand them on to the next
  // one.
  vi.useRealTimers();
  for (const { runner } of hosts.splice(0)) runner.stop();
  rmSync(userDataPath, { force: true, recursive: true });
});

async function receivedCommands(host: FakeRunnerHost, wantedName: RunnerCommandName) {
  return (await host.receivedCommands()).filter(({ name }) => name === wantedName);
}

/** Timers are ours, while pipes and sockets stay real. */
function controlTimers(): void {
  // `setImmediate` and `process.nextTick` are left out of the list, because Node's streams need
  // them to go on while the clock stands still.
  vi.useFakeTimers({
    toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"],
  });
}

describe("playing", () => {
  it("starts the runner, loads a game, shows its frames and closes it", async () => {
    const host = startHost();
    // Subscribed before the game loads, since a frame may arrive before `play` resolves and isn't
    // repeated for later listeners.
    const frame = new Promise<FrameReadyEventPayload>((resolve) =>
      host.runner.subscribeToFrames(resolve),
    );

    await host.play();

    expect(host.runner.getStatusSnapshot()).toMatchObject({
      activeSession: { runState: "running", title: "Harbor Lights" },
      detail: "Harbor Lights loaded (32768 bytes)",
      phase: "ready",
      supportedPlatformIds: expect.arrayContaining(["gb", "ps1"]),
    });
    expect(await frame).toMatchObject({ height: 4, sessionId: host.sessionId, width: 4 });

    const { sessionId } = host;
    await host.runner.pause({ sessionId });
    expect(host.runner.getStatusSnapshot().activeSession?.runState).toBe("paused");
    await host.runner.closeRom({ sessionId });
    expect(host.runner.getStatusSnapshot()).toMatchObject({
      activeSession: null,
      detail: `Session closed: ${sessionId}`,
      phase: "ready",
    });
    // The first two are posted by the start of the process itself, so they come before the command
    // that caused the start.
    expect((await host.receivedCommands()).map(({ name }) => name)).toEqual([
      "initializeRunner",
      "pingRunner",
      "loadRom",
      "pause",
      "closeRom",
    ]);
  });

  it("writes only the newest input sample of a turn, and none for another session", async () => {
    const host = startHost();
    await host.play();
    // Only the field that the test compares is filled in; the cast stands in for the rest of the
    // input state.
    const sample = (capturedAt: string) => ({ capturedAt }) as EmulatorInputState;

    host.runner.setInputState({ inputState: sample("first"), sessionId: host.sessionId });
    // A null session id means whichever game is running, so this sample replaces "first". The
    // "stray" one below names another session and is dropped before it can replace "second".
    host.runner.setInputState({ inputState: sample("second"), sessionId: null });
    host.runner.setInputState({ inputState: sample("stray"), sessionId: "another" });
    // Lets the current turn end, which is when the sample that was kept is written.
    await new Promise(setImmediate);
    // Commands are read in the order they are written, so once the pause is answered the input
    // sample has been received too.
    await host.runner.pause({ sessionId: host.sessionId });

    expect(await receivedCommands(host, "setInputState")).toMatchObject([
      {
        payload: {
          inputState: { capturedAt: "second" },
          mainForwardedAtEpochMs: expect.any(Number),
          mainReceivedAtEpochMs: expect.any(Number),
          sessionId: null,
        },
      },
    ]);
  });

  it("goes on with the game before when the runner refuses another, and is no broken runner", async () => {
    const host = startHost();
    await expect(host.play("Broken [refuse loadRom]")).rejects.toThrow("refuses loadRom");
    // A refusal leaves the phase at "ready" and not "error": the process still answers and can
    // load the next game.
    expect(host.runner.getStatusSnapshot()).toMatchObject({ activeSession: null, phase: "ready" });

    await host.play();
    // Drops the statuses gathered so far, so that the list below holds just what the second
    // refusal caused.
    host.statuses.length = 0;
    await expect(host.play("Broken [refuse loadRom]")).rejects.toThrow("refuses loadRom");
    expect(host.statuses).toMatchObject([
      { activeSession: { title: "Harbor Lights" }, phase: "loading" },
      {
        activeSession: { title: "Harbor Lights" },
        detail: "The fake runner refuses loadRom.",
        phase: "ready",
      },
    ]);
  });

  it("goes on loading when only the launch before it fails", async () => {
    // The delay keeps the first refusal back until the second launch has put its own title in the
    // status.
    const host = startHost("[delay loadRom 50]");
    await host.play();
    const first = host.play("First [refuse loadRom]");
    // The runner leaves this launch without an answer, so it is still loading when the first one
    // fails and ends only through the `stop` below.
    const second = host.play("Second [refuse loadRom] [ignore loadRom]");
    await expect(first).rejects.toThrow("refuses loadRom");
    expect(host.runner.getStatusSnapshot()).toMatchObject({
      detail: expect.stringContaining("Loading Second"),
      phase: "loading",
    });
    host.runner.stop();
    await expect(second).rejects.toThrow("Native runner stopped.");
  });
});

describe("without a game", () => {
  it("neither starts a runner nor troubles a running one for what only a game needs", async () => {
    const host = startHost();
    // Run twice: first with no process at all, then with an idle one. The commands must have no
    // effect in either case.
    const changeAll = async () => {
      const session = { sessionId: "none" };
      const { audio } = defaultDesktopAudioVideoSettingsSnapshot;
      await host.runner.pause(session);
      await host.runner.setAudioSettings({ audioSettings: audio, sessionId: null });
      await host.runner.setPlaybackSpeed({ playbackSpeedRatio: 2, sessionId: null });
      host.runner.setInputState({ inputState: {} as EmulatorInputState, sessionId: null });
      // Compares by identity: without a game nothing is asked of the runner, and the shared idle
      // snapshot itself comes back.
      expect(await host.runner.startClipRecording(session)).toBe(idleClipCaptureStatusSnapshot);
      await expect(host.runner.getDiscControlSnapshot(session)).rejects.toThrow("No active");
    };
    await changeAll();
    // A start would have shown the "starting" phase, so an empty list proves that none was tried.
    expect(host.statuses).toEqual([]);

    // Controller metadata needs a runner but no game, which makes it a way to get an idle process.
    await host.runner.getControllerMetadata();
    await changeAll();
    expect((await host.receivedCommands()).map(({ name }) => name)).toEqual([
      "initializeRunner",
      "pingRunner",
      "getControllerMetadata",
    ]);
  });

  it("says that there is nothing to save or to capture", async () => {
    const host = startHost();
    // The runner has to be there, because without one the failure is thrown but the status is left
    // alone.
    await host.runner.getControllerMetadata();
    const session = { sessionId: "none" };
    const failure = "No active emulator session.";
    await expect(host.runner.saveState({ ...session, slotId: "slot-1" })).rejects.toThrow(failure);
    await expect(host.runner.captureScreenshot(session)).rejects.toThrow(failure);
    expect(host.runner.getStatusSnapshot()).toMatchObject({ detail: failure, phase: "error" });
  });
});

describe("when the runner can't be had", () => {
  const notBuilt =
    "Native runner binary not found yet. Build native/runner to enable emulation IPC.";

  it("says that it isn't built, and finds it once it is", async () => {
    const host = startHost();
    const { binaryPath } = host;
    host.binaryPath = undefined;
    await expect(host.play()).rejects.toThrow(notBuilt);
    // The same failure that rejects a launch comes back here as a value, since metadata is always
    // answered with a snapshot.
    expect(await host.runner.getControllerMetadata()).toMatchObject({
      error: notBuilt,
      providerAvailable: false,
    });
    expect(host.runner.getStatusSnapshot().phase).toBe("missing");

    // The path is resolved again at each start, so the same manager finds the program without
    // being made anew.
    host.binaryPath = binaryPath;
    await host.play();
    expect(host.runner.getStatusSnapshot().phase).toBe("ready");
  });

  // The first path doesn't exist and the second is a file without the right to execute. The third
  // uses that plain file as if it were a folder, for which Node's spawn can throw at once instead
  // of emitting an error later, so both ways of failing are covered.
  it.each([
    { name: "is gone", fileMode: null, binaryName: "retrovane_runner" },
    { name: "may not be run", fileMode: 0o644, binaryName: "retrovane_runner" },
    { name: "can't even be tried", fileMode: 0o644, binaryName: "retrovane_runner/inside" },
  ])("fails what waits when the program $name, and starts anew", async (program) => {
    const host = startHost();
    const { binaryPath } = host;
    host.binaryPath = path.join(userDataPath, program.binaryName);
    if (program.fileMode !== null) {
      await writeFile(path.join(userDataPath, "retrovane_runner"), "", { mode: program.fileMode });
    }

    await expect(host.play()).rejects.toThrow(/spawn/);
    expect(host.runner.getStatusSnapshot()).toMatchObject({ activeSession: null, phase: "error" });
    // Exactly one report also shows that no runner exit was reported on top of the failed start.
    expect(report).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ commandName: "runnerProcessError" }),
    );

    host.binaryPath = binaryPath;
    await host.play();
    expect(host.runner.getStatusSnapshot().phase).toBe("ready");
  });
});

describe("the end of the runner", () => {
  it("fails what waits, tells its last words and reports the exit; the next launch works", async () => {
    const host = startHost();
    await expect(host.play("[exit Out of video memory]")).rejects.toThrow(
      "Runner exited: code=3 signal=null",
    );
    // The error of the waiting launch has only the exit summary, while the status adds the last
    // stderr line. `toEqual` also checks that the platforms of the dead runner are gone.
    expect(host.runner.getStatusSnapshot()).toEqual({
      activeSession: null,
      detail: "Runner exited: code=3 signal=null. Last runner stderr: Out of video memory",
      phase: "stopped",
      supportedPlatformIds: [],
    });
    expect(report).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({
        commandName: "runnerExit",
        extra: expect.objectContaining({
          exitCode: 3,
          pendingCommandNames: ["loadRom"],
          stderrTail: "Out of video memory",
        }),
      }),
    );

    await host.play();
    expect(host.runner.getStatusSnapshot().phase).toBe("ready");
  });

  it("waits for last words that come after the exit", async () => {
    const host = startHost();
    host.binaryPath = path.join(userDataPath, "retrovane_runner");
    // The shell exits with code 3 at once, but its background child keeps stderr open and writes
    // to it 0.1 seconds later. An exit handled before stderr ends would miss the line.
    const script = '#!/bin/sh\n(sleep 0.1; echo "Out of luck" >&2) & exit 3';
    await writeFile(host.binaryPath, script, { mode: 0o755 });
    // Starts to wait before the runner is started, so the status can't slip by.
    const stopped = host.nextStatus(({ phase }) => phase === "stopped");
    host.runner.startIfPresent();
    expect((await stopped).detail).toMatch(/code=3 .* Out of luck$/);
  });

  it("completes the commands that a stop makes pointless and fails the others", async () => {
    // The runner answers neither command, so both are still waiting when the stop comes.
    const host = startHost("[ignore pause] [ignore saveState]");
    await host.play();
    const { sessionId } = host;
    const paused = host.runner.pause({ sessionId });
    const saved = host.runner.saveState({ sessionId, slotId: "slot-1" });
    const exited = host.nextStatus(({ detail }) => detail.startsWith("Runner exited"));

    host.runner.stop();

    // Already set when `stop` returns; the exit of the process comes later and then replaces this
    // detail.
    expect(host.runner.getStatusSnapshot().detail).toBe("Native runner stopped.");
    await expect(paused).resolves.toBeUndefined();
    await expect(saved).rejects.toThrow("Native runner stopped.");
    expect((await exited).phase).toBe("stopped");
    // A requested stop marks the exit as expected, so it isn't reported as a crash.
    expect(report).not.toHaveBeenCalled();
  });

  it("ignores the exit of a runner that was replaced", async () => {
    const host = startHost();
    await host.play();
    host.runner.stop();
    // The new process takes its place before the old one is gone, and the launch waits for the old
    // one. Its exit therefore arrives while another runner is current and must not touch the
    // status.
    await host.play("The next game");
    expect(host.statuses.filter(({ detail }) => detail.startsWith("Runner exited"))).toEqual([]);
    expect(host.runner.getStatusSnapshot().activeSession?.title).toBe("The next game");
  });

  it("stops a runner by force that doesn't answer a close within 2.5 seconds", async () => {
    controlTimers();
    const host = startHost("[ignore closeRom]");
    await host.play();
    const closed = host.runner.closeRom({ sessionId: host.sessionId });

    // One millisecond short of the 2,500 that a close may take, so the session is still there; the
    // next millisecond brings the forced stop.
    await vi.advanceTimersByTimeAsync(2_499);
    expect(host.runner.getStatusSnapshot().activeSession).not.toBeNull();
    await vi.advanceTimersByTimeAsync(1);

    // The game is gone either way, so the caller sees a completed close and not an error.
    await expect(closed).resolves.toBeUndefined();
    expect(host.runner.getStatusSnapshot().detail).toBe("Native runner force-stopped.");
    expect(report).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ message: "Native runner force-stopped: closeRomTimeout" }),
    );
  });

  it("lets a runner that closes slowly finish what it saves before the next game loads", async () => {
    controlTimers();
    const lastFilePath = path.join(userDataPath, "battery.srm");
    const host = startHost();
    // The runner doesn't answer the close and writes the file only after it was told to end. That
    // works because a close that times out ends it with SIGTERM, which a process can handle,
    // unlike SIGKILL.
    await host.play(`[ignore closeRom] [outlive ${lastFilePath}]`);
    const closed = host.runner.closeRom({ sessionId: host.sessionId });
    await vi.advanceTimersByTimeAsync(2_500);
    await closed;
    vi.useRealTimers();

    await host.play("The next game");
    // The next launch awaits `farewell` before it sends `loadRom`, so the file must exist by the
    // time `play` resolves.
    expect(existsSync(lastFilePath)).toBe(true);
  });

  it("ends with all runners that still save, and begins no game that waited for them", async () => {
    const lastFilePath = path.join(userDataPath, "battery.srm");
    const host = startHost();
    await host.play(`[outlive ${lastFilePath}]`);
    host.runner.stop();
    // Starts a second process at once, but its launch is held up until the first one has finished
    // saving.
    const next = host.play("The next game");
    // Marks the rejection as handled, as it may come before the assertion below looks at it.
    next.catch(() => {});
    await new Promise(setImmediate);
    // Ends the second process while its launch waits. `farewell` now covers both runners, the one
    // that still saves included.
    host.runner.stop();
    await host.runner.farewell;
    expect(existsSync(lastFilePath)).toBe(true);
    await expect(next).rejects.toThrow("stopped before it began");
    expect(host.runner.getStatusSnapshot().phase).toBe("stopped");
  });

  it("begins no game when it ends while the one before is still being finished", async () => {
    const host = startHost();
    // The first launch ends no session and so doesn't call this. The second does, and finds itself
    // stopped before it has sent anything.
    host.runner.beforeSessionEnds(async () => host.runner.stop());
    await host.play();
    await expect(host.play("The next game")).rejects.toThrow("stopped before it began");
    expect(host.runner.getStatusSnapshot().phase).toBe("stopped");
  });

  it("first does what must be done before a game ends, whoever ends it", async () => {
    const host = startHost();
    const gamesEnded: (string | undefined)[] = [];
    host.runner.beforeSessionEnds(async () => {
      // Gives up a turn, so the title read next proves that the caller really waits and keeps the
      // session until the callback is done.
      await new Promise(setImmediate);
      gamesEnded.push(host.runner.getStatusSnapshot().activeSession?.title);
    });
    await host.play();
    await host.play("Ghost Lights");
    await host.runner.closeRom({ sessionId: host.sessionId });
    // Two entries for three calls: the first launch had no game to end, the second ended "Harbor
    // Lights" and the close ended "Ghost Lights".
    expect(gamesEnded).toEqual(["Harbor Lights", "Ghost Lights"]);
  });

  it("has closed a game whose runner ends meanwhile", async () => {
    const host = startHost();
    // The session is gone when the callback returns, so there is nothing left to send a close for.
    host.runner.beforeSessionEnds(async () => host.runner.forceStop());
    await host.play();
    await expect(host.runner.closeRom({ sessionId: host.sessionId })).resolves.toBeUndefined();
  });

  it("gives a close all the time it needs while a clip is encoded", async () => {
    controlTimers();
    const host = startHost("[ignore saveReplayClip] [ignore closeRom]");
    await host.play();
    const { sessionId } = host;
    const clip = host.runner.saveReplayClipToFile({
      outputFilePath: path.join(userDataPath, "clip.mp4"),
      replayLengthSeconds: 30,
      sessionId,
      thumbnailFilePath: path.join(userDataPath, "thumbnail.png"),
    });
    const closed = host.runner.closeRom({ sessionId });
    // Attached before time moves on, so that neither rejection is ever without a handler.
    const failures = Promise.allSettled([clip, closed]);

    // With a clip being encoded the close gets the long limit of 900,000 ms, or 15 minutes, in
    // place of 2.5 seconds. Its session is still there one millisecond before that.
    await vi.advanceTimersByTimeAsync(899_999);
    expect(host.runner.getStatusSnapshot().activeSession).not.toBeNull();
    await vi.advanceTimersByTimeAsync(1);

    expect(await failures).toMatchObject([
      { reason: { message: "Runner command timed out: saveReplayClip" } },
      { reason: { message: "Runner command timed out: closeRom" } },
    ]);
  });

  it("stops an idle runner after 5 seconds, but only one that has played", async () => {
    controlTimers();
    const host = startHost();
    const ready = host.nextStatus(({ phase }) => phase === "ready");
    host.runner.startIfPresent();
    await ready;
    // Twelve times the idle limit passes without effect, because this process hasn't had a game
    // yet.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(host.runner.getStatusSnapshot().phase).toBe("ready");

    await host.play();
    await host.runner.closeRom({ sessionId: host.sessionId });
    // Stays below the limit of 5 seconds. The launch that follows must cancel the countdown, or
    // the runner would be stopped one second into the new game.
    await vi.advanceTimersByTimeAsync(4_000);
    await host.play();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(host.runner.getStatusSnapshot().phase).toBe("ready");

    await host.runner.closeRom({ sessionId: host.sessionId });
    await vi.advanceTimersByTimeAsync(5_000);
    expect(host.runner.getStatusSnapshot().detail).toBe("Native runner stopped while idle.");
  });
});

describe("what a game leaves behind", () => {
  it("never writes one screenshot over another", async () => {
    // Only the date is fixed, so the three screenshots get the same time in their names while the
    // delays still run. Months count from 0, which makes this 2 January.
    vi.useFakeTimers({ now: new Date(2026, 0, 2, 3, 4, 5), toFake: ["Date"] });
    const host = startHost("[delay captureScreenshot 20]");
    await host.play();
    const { sessionId } = host;
    // Both are under way before either file is written, so looking at the disk alone would give
    // them the same name.
    await Promise.all([
      host.runner.captureScreenshot({ sessionId }),
      host.runner.captureScreenshot({ sessionId }),
    ]);
    await host.runner.captureScreenshot({ sessionId });

    const [gameFolder = ""] = await readdir(path.join(userDataPath, "managed-library/screenshots"));
    const fileNames = await readdir(
      path.join(userDataPath, "managed-library/screenshots", gameFolder),
    );
    // A space sorts before a full stop, which puts the numbered names ahead of the plain one.
    expect(fileNames.sort()).toEqual([
      "Harbor Lights - Screenshot - 2026-01-02 03-04-05 (2).png",
      "Harbor Lights - Screenshot - 2026-01-02 03-04-05 (3).png",
      "Harbor Lights - Screenshot - 2026-01-02 03-04-05.png",
    ]);
  });

  it("loads a slot from the core's folder, or from where older versions kept it", async () => {
    const host = startHost();
    await host.play();
    const { sessionId } = host;
    const gameFolder = path.join(userDataPath, "managed-library/save-states", "a".repeat(40));
    await mkdir(gameFolder, { recursive: true });
    // Only the older location has the slot at first. The save below writes to the core's folder,
    // and from then on that file is preferred though the older one still exists.
    await writeFile(path.join(gameFolder, "slot-2.ss"), "older");

    await host.runner.loadState({ sessionId, slotId: "slot-2" });
    await host.runner.saveState({ sessionId, slotId: "slot-2" });
    await host.runner.loadState({ sessionId, slotId: "slot-2" });

    const corePath = path.join(gameFolder, "mgba", "slot-2.ss");
    expect(existsSync(corePath)).toBe(true);
    expect(await receivedCommands(host, "loadState")).toMatchObject([
      { payload: { stateFilePath: path.join(gameFolder, "slot-2.ss") } },
      { payload: { stateFilePath: corePath } },
    ]);
  });
});
