import { randomUUID } from "node:crypto";
import type { CheatSet } from "@retrovane/shared/cheats";
import type {
  DiscControlSnapshot,
  EmulatorInputState,
  RunnerActiveSession,
  RunnerLoadRomPayload,
} from "@retrovane/shared/emulation";
import type { Speaker } from "../audio/speaker.ts";
import { noDiscDrive } from "../core/disc-drive.ts";
import { ClipRecorder } from "../recording/clip-recorder.ts";
import type { FrameOutput, NewestFrame } from "../video/frame-output.ts";
import { convertPicture, type Picture } from "../video/pixels.ts";
import { createCheatCodes } from "./cheat-codes.ts";
import { FrameClock } from "./frame-clock.ts";
import type { OpenedGame } from "./opened-game.ts";
import { createFrameInput, noInput } from "./player-input.ts";

const framesBetweenBatteryChecks = 20;

/** One game being played: runs its core frame by frame and hands pictures and sound on. */
export class GameSession {
  readonly id = randomUUID();
  readonly recorder: ClipRecorder;
  readonly speaker: Speaker;
  readonly #game: OpenedGame;
  readonly #launch: RunnerLoadRomPayload;
  readonly #frames: FrameOutput;
  readonly #newestFrame: NewestFrame;
  readonly #clock = new FrameClock(() => this.#runFrame());
  #input = noInput;
  #speed: number;
  #timing;

  constructor(
    game: OpenedGame,
    launch: RunnerLoadRomPayload,
    frames: FrameOutput,
    speaker: Speaker,
  ) {
    this.#game = game;
    this.#launch = launch;
    this.#frames = frames;
    this.speaker = speaker;
    this.#speed = launch.playbackSpeedRatio;
    this.#timing = game.core.timing;
    this.#newestFrame = { frameIndex: 0, picture: game.core.picture, sessionId: this.id };
    this.recorder = new ClipRecorder(launch.clipRecordingSettings, this.#timing);
  }

  /** Names the core of the launch even if another stands in: the game's states are kept under it. */
  describe(): RunnerActiveSession {
    const { coreGraphicsProfile, coreId, gameId, platformId, saveDataMode, title } = this.#launch;
    return {
      coreGraphicsProfile,
      coreId,
      gameId,
      platformId,
      runState: this.#clock.running ? "running" : "paused",
      saveDataMode: saveDataMode ?? "singlePlayer",
      sessionId: this.id,
      title,
    };
  }

  resume(): void {
    const { framesPerSecond, sampleRate } = this.#timing;
    this.speaker.setSampleRate(sampleRate * this.#speed);
    this.#clock.start(framesPerSecond * this.#speed);
  }

  pause(): void {
    this.#clock.stop();
  }

  setSpeed(ratio: number): void {
    this.#speed = ratio;
    if (this.#clock.running) this.resume();
  }

  setInput(state: EmulatorInputState): void {
    this.#input = createFrameInput(state);
  }

  setCheats(cheatSets: readonly CheatSet[]): void {
    this.#game.core.setCheats(createCheatCodes(cheatSets));
  }

  startRecording(): Promise<void> {
    return this.recorder.startRecording(this.#game.core.picture);
  }

  takePicture(): Picture {
    return convertPicture(this.#game.core.picture);
  }

  saveState(): Buffer {
    return this.#game.core.saveState();
  }

  loadState(state: Uint8Array): void {
    this.#game.core.loadState(state);
  }

  getDiscs(): DiscControlSnapshot {
    return this.#game.core.discDrive?.getSnapshot() ?? noDiscDrive;
  }

  insertDisc(imageIndex: number): DiscControlSnapshot {
    const drive = this.#game.core.discDrive;
    if (!drive) throw new Error("This game has no other discs.");
    drive.insert(imageIndex);
    return drive.getSnapshot();
  }

  async close(): Promise<void> {
    this.#clock.stop();
    this.speaker.stop();
    await this.recorder.close();
    await this.#game.close();
  }

  #runFrame(): void {
    const { core, saves } = this.#game;
    const sound = core.runFrame(this.#input);
    this.#newestFrame.frameIndex++;
    this.#frames.offer(this.#newestFrame);
    this.speaker.play(sound);
    const seconds = 1 / this.#timing.framesPerSecond;
    this.recorder.add({ picture: core.picture, seconds, sound });
    if (this.#newestFrame.frameIndex % framesBetweenBatteryChecks === 0) saves.writeChanges();
    if (core.timing !== this.#timing) {
      this.#timing = core.timing;
      this.resume();
    }
  }
}
