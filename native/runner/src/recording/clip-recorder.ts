/*
 * Feeds the played frames to up to two consumers: a replay buffer that can be saved to a file
 * later, and a recording started and finished on request. Both get the same format, built once per
 * recorder; the constructor starts the search for working encoders, which runs GStreamer
 * processes. Frames that arrive before it ends are dropped, while asking for the status, saving a
 * replay and starting a recording wait for it.
 */
import type { ClipCaptureStatusSnapshot, ClipRecordingSettings } from "@retrovane/shared/emulation";
import type { CorePicture, Timing } from "../core/loaded-core.ts";
import type { ClipFormat, PlayedFrame } from "./clip-encoder.ts";
import { findEncoders } from "./encoders.ts";
import { ManualRecording } from "./manual-recording.ts";
import { ReplayBuffer } from "./replay-buffer.ts";

/**
 * The lines are a target, not the final height: a picture of 224 lines is enlarged 2 times to 448
 * for standard and 3 times to 672 for high.
 */
const qualities = {
  standard: { bitsPerSecond: 3_000_000, lines: 480 },
  high: { bitsPerSecond: 8_000_000, lines: 720 },
};

/** Records the game at its own speed, whatever speed it is played at. */
export class ClipRecorder {
  readonly #settings: ClipRecordingSettings;
  readonly #ready: Promise<void>;
  /** Null when this machine cannot encode clips, and until that is known. */
  #format: ClipFormat | null = null;
  #replay: ReplayBuffer | null = null;
  #recording: ManualRecording | null = null;

  constructor(settings: ClipRecordingSettings, timing: Timing) {
    this.#settings = settings;
    this.#ready = createFormat(settings, timing).then((format) => {
      this.#format = format;
    });
  }

  get isRecording(): boolean {
    return this.#recording !== null;
  }

  add(frame: PlayedFrame): void {
    if (frame.picture.width === 0) return;
    if (this.#format && this.#settings.replayBufferEnabled) {
      // Made only now because it takes a first picture, which the constructor does not have.
      this.#replay ??= new ReplayBuffer(
        this.#format,
        frame.picture,
        this.#settings.replayLengthSeconds,
      );
      this.#replay.add(frame);
    }
    this.#recording?.add(frame);
  }

  async getStatus(): Promise<ClipCaptureStatusSnapshot> {
    // Before the search ends a null format says nothing yet, and #explainFault would report
    // missing encoders.
    await this.#ready;
    // An enabled replay buffer that has had no frame yet counts as active, since undefined is not
    // false.
    return {
      encoderAvailable: this.#format !== null,
      manualRecordingActive: this.isRecording,
      replayBufferActive:
        this.#format !== null &&
        this.#settings.replayBufferEnabled &&
        this.#replay?.works !== false,
      replayLengthSeconds: this.#settings.replayLengthSeconds,
      statusMessage: this.#explainFault(),
    };
  }

  async saveReplay(filePath: string, seconds: number): Promise<number> {
    await this.#ready;
    // Null until a picture is drawn, and for good when replays are off or no encoder was found.
    if (!this.#replay) throw new Error("There is nothing to replay yet.");
    return await this.#replay.save(filePath, seconds);
  }

  async startRecording(picture: CorePicture): Promise<void> {
    await this.#ready;
    if (!this.#format) throw new Error("Clip recording is not available for this session.");
    // No await stands between this check and the assignment, so two calls that waited together
    // can't both start a recording.
    if (this.#recording) throw new Error("A recording is already running.");
    if (picture.width === 0) throw new Error("The game has not drawn a picture yet.");
    this.#recording = new ManualRecording(this.#format, picture, this.#settings.cacheDirectoryPath);
  }

  async finishRecording(filePath: string): Promise<number> {
    const recording = this.#recording;
    if (!recording) throw new Error("No recording is running.");
    // Cleared before the wait, so that no further frame is added and a new recording can start
    // meanwhile. It stays cleared if finishing fails.
    this.#recording = null;
    return await recording.finish(filePath);
  }

  async close(): Promise<void> {
    this.#replay?.stop();
    await this.#recording?.discard();
  }

  #explainFault(): string | null {
    // Asked first, because without a runtime the format is null too.
    if (!this.#settings.gstreamerRuntime) return "Clips need GStreamer, which is not installed.";
    if (!this.#format) return "The installed GStreamer has no encoders for clips.";
    const failed = this.#replay?.works === false || this.#recording?.works === false;
    return failed ? "The clip encoder has stopped." : null;
  }
}

async function createFormat(
  { gstreamerRuntime: runtime, quality }: ClipRecordingSettings,
  { framesPerSecond, sampleRate }: Timing,
): Promise<ClipFormat | null> {
  if (!runtime) return null;
  const { bitsPerSecond, lines } = qualities[quality];
  const encoders = await findEncoders(runtime, bitsPerSecond);
  return encoders && { encoders, framesPerSecond, lines, runtime, sampleRate };
}
