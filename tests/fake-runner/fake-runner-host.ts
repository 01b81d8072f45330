import path from "node:path";
import type {
  RunnerCommandEnvelope,
  RunnerLoadRomPayload,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import { defaultDesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { DesktopManagedLibraryPathResolver } from "../../src/main/library/managed/managed-library-paths.ts";
import { DesktopSaveStateSlotService } from "../../src/main/library/save-states/save-state-slots.ts";
import { ScreenshotPathAllocator } from "../../src/main/library/screenshots/screenshot-paths.ts";
import { RunnerProcessManager } from "../../src/main/runner/runner-process-manager.ts";

export const fakeRunnerPath = path.join(import.meta.dirname, "fake-runner.ts");

/** The real runner host over the fake runner, with what passes between them. */
export class FakeRunnerHost {
  binaryPath: string | undefined = fakeRunnerPath;
  readonly statuses: RunnerStatusSnapshot[] = [];
  readonly runner: RunnerProcessManager;
  private stderr = "";

  /** `switches` is explained in the fake runner itself. */
  constructor(switches = "") {
    const paths = new DesktopManagedLibraryPathResolver();
    this.runner = new RunnerProcessManager(
      new DesktopSaveStateSlotService(paths),
      new ScreenshotPathAllocator(paths),
      { resolveRunnerBinaryPath: () => this.binaryPath },
      {
        createRunnerProcessEnvironment: (environment) => ({
          ...environment,
          FAKE_RUNNER_SWITCHES: switches,
        }),
      },
    );
    this.runner.subscribe((status) => this.statuses.push(status));
    this.runner.subscribeToRunnerStderr((text) => {
      this.stderr += text;
    });
  }

  /** The commands that the runner has received and answered, in order. */
  async receivedCommands(): Promise<RunnerCommandEnvelope[]> {
    // Replies and error output come through two pipes: what was written before a reply may be read in
    // the turn after it.
    for (let turn = 0; turn < 2; turn++) await new Promise(setImmediate);
    return [...this.stderr.matchAll(/^received (.*)\n/gm)].map(([, command]) =>
      JSON.parse(command as string),
    );
  }

  get sessionId(): string {
    return this.runner.getStatusSnapshot().activeSession?.sessionId ?? "none";
  }

  async play(title = "Harbor Lights"): Promise<void> {
    await this.runner.loadRom(createLoadRomPayload(title));
  }

  /** Resolves with the first status from now on that fits. */
  nextStatus(fits: (status: RunnerStatusSnapshot) => boolean): Promise<RunnerStatusSnapshot> {
    return new Promise((resolve) => {
      const unsubscribe = this.runner.subscribe((status) => {
        if (!fits(status)) return;
        unsubscribe();
        resolve(status);
      });
    });
  }
}

export function createLoadRomPayload(title = "Harbor Lights"): RunnerLoadRomPayload {
  return {
    audioSettings: defaultDesktopAudioVideoSettingsSnapshot.audio,
    clipRecordingSettings: {
      cacheDirectoryPath: "/cache",
      gstreamerRuntime: null,
      quality: "standard",
      replayBufferEnabled: false,
      replayLengthSeconds: 30,
    },
    coreGraphicsProfile: "native",
    coreId: "mgba",
    gameId: "a".repeat(40),
    hardwareRenderFrameRateLimit: 60,
    platformId: "gb",
    playbackSpeedRatio: 1,
    runtimeDirectoryPaths: { saveDirectoryPath: "/saves", systemDirectoryPath: "/system" },
    source: { filePath: "/games/harbor-lights.gb", kind: "file" },
    title,
    videoPerformanceMode: "auto",
  };
}
