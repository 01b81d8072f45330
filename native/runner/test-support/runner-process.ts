/*
 * Starts the runner, writes commands to its standard input as lines of JSON and collects the
 * messages that it prints. When it announces its frame stream, a socket is opened with the token,
 * and the bytes are cut into frames of which the newest is kept. All waiting goes through one loop
 * that looks again whenever a message or frame data arrives or the process closes. Call `stop` at
 * the end, as it closes both the socket and the process.
 */
import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { once } from "node:events";
import { connect, type Socket } from "node:net";
import path from "node:path";
import { createInterface } from "node:readline";
import type {
  EmulatorInputState,
  RawFrameStreamReadyPayload,
  RunnerCommandName,
  RunnerCommands,
  RunnerEventEnvelope,
  RunnerEventName,
  RunnerEvents,
  RunnerLoadRomPayload,
} from "@retrovane/shared/emulation";
import { type EmulatorButtonId, emulatorButtonIds } from "@retrovane/shared/input";
import { readTestGamePicture, type TestGamePicture } from "../../../tests/fixtures/games/build.ts";
import { longestWaitMs } from "../../../tests/longest-wait.ts";

export const coreFolderPath = "/usr/lib/x86_64-linux-gnu/libretro";

export interface Frame {
  frameIndex: number;
  height: number;
  pixels: Buffer;
  /**
   * Milliseconds on the test process's own `performance.now()` clock, not since the epoch.
   */
  receivedAt: number;
  sessionId: string;
  width: number;
}

/** The real program, driven over its streams as the host drives it. */
export class RunnerProcess {
  readonly process: ChildProcessWithoutNullStreams;
  /**
   * In order of arrival and never shortened, so a search from the start may find a message from an
   * earlier step.
   */
  readonly messages: RunnerEventEnvelope[] = [];
  errorOutput = "";
  /**
   * Called after the message is listed and before those who wait look again.
   */
  onMessage: (message: RunnerEventEnvelope) => void = () => {};
  #frameSocket: Socket | null = null;
  /**
   * Bytes that don't yet make up a whole frame.
   */
  #received = Buffer.alloc(0);
  newestFrame: Frame | null = null;
  #wakers = new Set<() => void>();
  #requests = 0;

  constructor(programPath: string, environment: NodeJS.ProcessEnv = {}) {
    // The given environment comes last and so wins over the test's defaults, which win over the
    // inherited one.
    this.process = spawn(programPath, {
      env: {
        ...process.env,
        RETROVANE_AUDIO_SINK: "fakesink",
        RETROVANE_CORE_BUNDLE_DIR: coreFolderPath,
        ...environment,
      },
    });
    this.process.stderr.on("data", (text) => {
      this.errorOutput += text;
    });
    createInterface({ input: this.process.stdout }).on("line", (line) => {
      // Other output on the same stream is passed over.
      if (!line.startsWith("{")) return;
      const message: RunnerEventEnvelope = JSON.parse(line);
      this.messages.push(message);
      this.onMessage(message);
      if (message.name === "rawFrameStreamReady") this.#readFrames(message.payload);
      this.#wake();
    });
    // Without this, those who wait would notice the end only at their next timed look.
    this.process.on("close", () => this.#wake());
  }

  /** The reply's result; a refusal rejects with its message. */
  async send<Name extends RunnerCommandName>(
    name: Name,
    payload: RunnerCommands[Name]["payload"],
  ): Promise<RunnerCommands[Name]["result"]> {
    const requestId = this.post(name, payload);
    // The reply is found by its request id, so several commands may be under way at once.
    const reply = await this.waitFor(() =>
      this.messages.find(
        (message) =>
          (message.name === "commandSucceeded" || message.name === "commandFailed") &&
          message.payload.requestId === requestId,
      ),
    );
    if (reply.name === "commandFailed") throw new Error(reply.payload.message);
    return (reply as { payload: RunnerEvents["commandSucceeded"] }).payload.result as never;
  }

  /** Waits for no reply. */
  post<Name extends RunnerCommandName>(
    name: Name,
    payload: RunnerCommands[Name]["payload"],
  ): string {
    // The count is shared by all commands: a third request that pauses is `pause:3`.
    const requestId = `${name}:${++this.#requests}`;
    this.process.stdin.write(`${JSON.stringify({ name, payload, requestId })}\n`);
    return requestId;
  }

  /** Loads the game and gives the new session's id. */
  async load(launch: RunnerLoadRomPayload): Promise<string> {
    await this.send("loadRom", launch);
    // Relies on `romLoaded` being listed before the reply to the command; otherwise this throws or
    // gives an earlier session.
    return this.getNewest("romLoaded").session.sessionId;
  }

  getNewest<Name extends RunnerEventName>(name: Name): RunnerEvents[Name] {
    const message = this.messages.findLast((candidate) => candidate.name === name);
    if (!message) throw new Error(`The runner sent no ${name}. ${this.errorOutput}`);
    return message.payload as RunnerEvents[Name];
  }

  /**
   * Sends the whole state rather than a change, so calling it without lists lets go of every
   * button.
   */
  press(...buttonsByPlayer: EmulatorButtonId[][]): void {
    this.post("setInputState", {
      inputState: holdButtons(...buttonsByPlayer),
      mainForwardedAtEpochMs: Date.now(),
      mainReceivedAtEpochMs: Date.now(),
      sessionId: null,
    });
  }

  /** The next frame whose picture of the test game fits. */
  async waitForPicture(fits: (picture: TestGamePicture) => boolean = () => true) {
    return this.waitForFrame((frame) => {
      const picture = readTestGamePicture(frame.pixels, frame.width);
      return picture && fits(picture) ? { frame, ...picture } : null;
    });
  }

  /** What is read from the next frame that has it. */
  async waitForFrame<Value>(read: (frame: Frame) => Value | null): Promise<Value> {
    // The frame that is already there doesn't count. Frames that arrive in one chunk replace each
    // other before anyone looks, so not every frame is read.
    let last = this.newestFrame;
    return this.waitFor(() => {
      const frame = this.newestFrame;
      if (!frame || frame === last) return null;
      last = frame;
      return read(frame);
    });
  }

  /**
   * Anything falsy counts as not found yet, so a `find` that gives 0, false or an empty string
   * waits on until the time is up.
   */
  async waitFor<Value>(
    find: () => Value | null | undefined,
    timeoutMs = longestWaitMs,
  ): Promise<Value> {
    const deadline = Date.now() + timeoutMs;
    for (;;) {
      // Looked for before the process is checked, so that a message sent just before the end is
      // still found.
      const found = find();
      if (found) return found;
      if (this.process.exitCode !== null || this.process.signalCode !== null) {
        throw new Error(`The runner has ended. ${this.errorOutput}`);
      }
      if (Date.now() > deadline) throw new Error(`Waited in vain. ${this.errorOutput}`);
      await new Promise<void>((resolve) => {
        const wake = () => {
          clearTimeout(timer);
          this.#wakers.delete(wake);
          resolve();
        };
        // Looks again after 100 ms even if nothing arrives, which lets the deadline pass in a
        // silent runner too.
        const timer = setTimeout(wake, 100);
        this.#wakers.add(wake);
      });
    }
  }

  async stop(signal: NodeJS.Signals = "SIGTERM"): Promise<void> {
    this.#frameSocket?.destroy();
    if (this.process.exitCode !== null || this.process.signalCode !== null) return;
    // Listened for before the signal is sent, so that the event can't be missed.
    const closed = once(this.process, "close");
    this.process.kill(signal);
    await closed;
  }

  #wake(): void {
    for (const wake of [...this.#wakers]) wake();
  }

  #readFrames({ host, port, token }: RawFrameStreamReadyPayload): void {
    // A new announcement has a new token. The rest of a half-received frame goes with the old
    // socket, or the next header would be read from the wrong place.
    this.#frameSocket?.destroy();
    this.#received = Buffer.alloc(0);
    const socket = connect(port, host, () => socket.write(`${token}\n`));
    this.#frameSocket = socket;
    // A socket error without a listener would be thrown and end the test process.
    socket.on("error", () => {});
    socket.on("data", (chunk) => {
      this.#received = Buffer.concat([this.#received, chunk]);
      while (this.#takeFrame());
      this.#wake();
    });
  }

  #takeFrame(): boolean {
    const data = this.#received;
    if (data.length < 36) return false;
    // With a name of 10 bytes, a format of 8 and a picture of 2 by 2, the name ends at 46, the
    // pixels start at 54 and the frame ends at 70.
    const nameEnd = 36 + data.readUInt16BE(28);
    const pixelsStart = nameEnd + data.readUInt16BE(30);
    const end = pixelsStart + data.readUInt32BE(32);
    if (data.length < end) return false;
    // The pixels are a view of the received bytes. Later chunks are joined into a new buffer, so a
    // frame that a test has kept doesn't change.
    this.newestFrame = {
      frameIndex: Number(data.readBigUInt64BE(8)),
      height: data.readUInt32BE(20),
      pixels: data.subarray(pixelsStart, end),
      receivedAt: performance.now(),
      sessionId: data.toString("utf8", 36, nameEnd),
      width: data.readUInt32BE(16),
    };
    this.#received = data.subarray(end);
    return true;
  }
}

/** A launch as the host sends it, with folders below `folderPath`. */
export function createLaunch(
  folderPath: string,
  game: Pick<RunnerLoadRomPayload, "coreId" | "platformId"> & { filePath: string },
): RunnerLoadRomPayload {
  const { coreId, filePath, platformId } = game;
  return {
    audioSettings: {
      emulatorVolume: 80,
      outputDeviceId: "systemDefault",
      outputDeviceLabel: null,
      startMuted: false,
    },
    clipRecordingSettings: {
      cacheDirectoryPath: path.join(folderPath, "clip-cache"),
      gstreamerRuntime: {
        binDirectoryPath: null,
        launchExecutablePath: "gst-launch-1.0",
        pluginDirectoryPath: null,
        pluginScannerPath: null,
      },
      quality: "standard",
      replayBufferEnabled: false,
      replayLengthSeconds: 30,
    },
    controllerDeviceId: null,
    coreGraphicsProfile: "native",
    coreId,
    gameId: "a-game",
    hardwareRenderFrameRateLimit: 60,
    platformId,
    playbackSpeedRatio: 1,
    runtimeDirectoryPaths: {
      saveDirectoryPath: path.join(folderPath, "saves"),
      systemDirectoryPath: path.join(folderPath, "system"),
    },
    source: { filePath, kind: "file" },
    title: "Test game",
    videoPerformanceMode: "auto",
  };
}

/** A sample in which each player holds the buttons of one list. */
export function holdButtons(...buttonsByPlayer: EmulatorButtonId[][]): EmulatorInputState {
  const rest = { x: 0, y: 0 };
  // There are four players whatever is passed; those without a list hold nothing.
  const players = [0, 1, 2, 3].map((playerIndex) => ({
    analog: { left: rest, right: rest },
    buttons: emulatorButtonIds.map((buttonId) => ({
      buttonId,
      pressed: buttonsByPlayer[playerIndex]?.includes(buttonId) ?? false,
    })),
    playerIndex,
  }));
  const [first] = players;
  if (!first) throw new Error("No players");
  // The first player's buttons and sticks stand at the top level as well as in the list.
  return { ...first, capturedAt: new Date().toISOString(), players, pointer: null };
}
