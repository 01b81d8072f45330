import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import {
  idleClipCaptureStatusSnapshot,
  type LoadRomPayload,
  type RunnerLoadRomPayload,
  type RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import { defaultDesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { launchGame } from "./launch-game.ts";
import { createLaunchServices } from "./testing/launch-services.ts";

const request: LoadRomPayload = {
  coreId: "mgba",
  gameId: "game-1",
  platformId: "gb",
  source: { filePath: "/games/harbor-lights.gb", kind: "file" },
  title: "Harbor Lights",
};

const {
  appSettings,
  getClipCaptureStatusSnapshot,
  loadRom,
  prepareBiosForLaunch,
  resolveRuntime,
  services,
  syncStartupCheatsForActiveGame,
} = createLaunchServices();

// This forgets recorded calls but keeps the mocks' implementations, which the shared services go
// on using.
beforeEach(() => vi.clearAllMocks());

async function launch(change: Partial<LoadRomPayload> = {}): Promise<RunnerLoadRomPayload> {
  await launchGame(services, { ...request, ...change });
  // The command is read from the last recorded call, so this is undefined if the launch never got
  // as far as `loadRom`.
  return loadRom.mock.lastCall?.[0] as RunnerLoadRomPayload;
}

describe("the runner's command", () => {
  it("completes the request by the settings and the managed library", async () => {
    const command = await launch();
    // The speed of 1.5 comes from the saved settings, as the request names none. The replay buffer
    // is off because no GStreamer runtime was found.
    expect(command).toMatchObject({
      ...request,
      audioSettings: defaultDesktopAudioVideoSettingsSnapshot.audio,
      clipRecordingSettings: { gstreamerRuntime: null, replayBufferEnabled: false },
      controllerDeviceId: null,
      coreGraphicsProfile: "native",
      playbackSpeedRatio: 1.5,
    });
    const { saveDirectoryPath, systemDirectoryPath } = command.runtimeDirectoryPaths;
    // The dots match any character and so either kind of path separator.
    expect(saveDirectoryPath).toMatch(/core-data.saves.mgba.game-1$/);
    // The BIOS has to go into the same system folder that the runner is told to use.
    expect(prepareBiosForLaunch).toHaveBeenCalledWith({
      coreId: "mgba",
      platformId: "gb",
      systemDirectoryPath,
    });
  });

  it("keeps a replay buffer only with a runtime to encode it", async () => {
    const runtime = { launchExecutablePath: "gst-launch-1.0" };
    // The runtime is there for this launch alone; later ones get the usual answer again.
    resolveRuntime.mockResolvedValueOnce(runtime);
    expect((await launch()).clipRecordingSettings).toMatchObject({
      gstreamerRuntime: runtime,
      replayBufferEnabled: true,
    });
  });

  // Without a device in the request, the console's mapping profile decides: Wii gets a sideways
  // remote and GameCube none. A device in the request wins over the profile.
  it.each([
    [{ coreId: "dolphin", platformId: "wii" }, "dolphin-wiimote-sideways"],
    [{ coreId: "dolphin", platformId: "gamecube" }, null],
    [{ controllerDeviceId: "mine", coreId: "dolphin", platformId: "wii" }, "mine"],
  ] as const)("for %o, plugs in the controller %s", async (change, controllerDeviceId) => {
    expect((await launch(change)).controllerDeviceId).toBe(controllerDeviceId);
  });
});

describe("a launch", () => {
  it("never reaches the runner without the console's BIOS", async () => {
    prepareBiosForLaunch.mockRejectedValueOnce(new Error("PlayStation needs a BIOS"));
    await expect(launch()).rejects.toThrow("PlayStation needs a BIOS");
    expect(loadRom).not.toHaveBeenCalled();
  });

  it("succeeds once the game runs, whatever fails after that", async () => {
    // Silences the expected warnings and counts them: one for the clip status, one for the cheats.
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    getClipCaptureStatusSnapshot.mockRejectedValueOnce(new Error("No clip status"));
    syncStartupCheatsForActiveGame.mockRejectedValueOnce(new Error("No cheats"));
    await launch();
    expect(syncStartupCheatsForActiveGame).toHaveBeenCalledWith("game-1", appSettings);
    expect(warn).toHaveBeenCalledTimes(2);
    warn.mockRestore();
  });

  it("doesn't wait for the clip status, which counts as long as its game runs", async () => {
    const status = { ...idleClipCaptureStatusSnapshot, encoderAvailable: true };
    // Each status request waits until the test calls its entry here, the first launch's at index 0
    // and the second's at index 1.
    const answers: (() => void)[] = [];
    getClipCaptureStatusSnapshot.mockImplementation(
      () => new Promise((resolve) => answers.push(() => resolve(status))),
    );
    const getStatus = () => services.desktopClipCaptureStatusService.getSnapshot();
    const runnerStatus = vi.spyOn(services.runnerProcessManager, "getStatusSnapshot");
    await launch();
    // The first game ends before its clip status arrives.
    runnerStatus.mockReturnValue({ activeSession: null } as RunnerStatusSnapshot);
    answers[0]?.();
    // Lets the promise callbacks run, so that a late answer would have shown its effect by the
    // next line.
    await new Promise(setImmediate);
    expect(getStatus()).toBe(idleClipCaptureStatusSnapshot);

    // With the real session status back, the second game still counts as running when its answer
    // comes.
    runnerStatus.mockRestore();
    await launch();
    answers[1]?.();
    // The launch doesn't wait for the status, so the test has to poll for it.
    await expect.poll(getStatus).toBe(status);
  });
});

describe("a disc image", () => {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(path.join(tmpdir(), "disc-image-"));
  });
  afterEach(() => rmSync(folder, { recursive: true }));

  // The cue sheet names `trackCount` tracks, but only those in `presentTracks` are written to
  // disk.
  async function launchDisc(trackCount: number, presentTracks: string[] = []): Promise<void> {
    const filePath = path.join(folder, "game.cue");
    const tracks = Array.from({ length: trackCount }, (_, index) => `track ${index + 1}.bin`);
    writeFileSync(filePath, tracks.map((name) => `FILE "${name}" BINARY\n`).join(""));
    for (const name of presentTracks) writeFileSync(path.join(folder, name), "");
    await launch({ source: { filePath, kind: "file" } });
  }

  const incomplete =
    "Disc image is incomplete. Reimport this game so Retrovane can restore the missing disc";

  // With six tracks missing, four are named and the dots stand for the rest.
  it.each([
    [1, [], `${incomplete} file: track 1.bin`],
    [3, ["track 2.bin"], `${incomplete} files: track 1.bin, track 3.bin`],
    [6, [], `${incomplete} files: track 1.bin, track 2.bin, track 3.bin, track 4.bin, ...`],
  ])(
    "of %i tracks, of which %j are there, names what is missing",
    async (count, present, message) => {
      // Given an `Error`, `toThrow` compares the whole message; a string would match a mere part
      // of it.
      await expect(launchDisc(count, present)).rejects.toThrow(new Error(message));
      expect(loadRom).not.toHaveBeenCalled();
    },
  );

  // The fixed text takes 94 characters with "files: ". Two names of 69 letters, a comma with space
  // and ", ..." bring it to 94 + 138 + 2 + 5 = 239, while all three names would need 305. A single
  // name of 200 letters is too long even alone, so its beginning is shown, followed by dots.
  it.each([
    [69, 3, /files: 1a+, 2a+, \.\.\.$/],
    [200, 1, /file: 1a{100,}\.\.\.$/],
  ])("names with %i letters what there is room for, of %i files", async (length, count, end) => {
    const filePath = path.join(folder, "game.cue");
    // Each name starts with its own digit, by which the patterns above tell which names are shown.
    const names = [1, 2, 3].slice(0, count).map((start) => `${start}`.padEnd(length, "a"));
    writeFileSync(filePath, names.map((name) => `FILE "${name}" BINARY\n`).join(""));
    // Turning the rejection into a value allows both the text and the length of its message to be
    // checked.
    const failure = await launch({ source: { filePath, kind: "file" } }).catch((error) => error);
    expect(failure.message).toMatch(end);
    expect(failure.message.length).toBeLessThanOrEqual(240);
  });

  it("plays when it is complete", async () => {
    await launchDisc(1, ["track 1.bin"]);
    expect(loadRom).toHaveBeenCalledOnce();
  });
});
