import { randomUUID } from "node:crypto";
import type { CheatSet } from "@retrovane/shared/cheats";
import type {
  DiscControlSnapshot,
  EmulatorInputState,
  RunnerActiveSession,
  RunnerCommands,
  RunnerLoadRomPayload,
} from "@retrovane/shared/emulation";
import type { Speaker } from "../audio/speaker.ts";
import { showSharedTime } from "../core/core-clock.ts";
import { noDiscDrive } from "../core/disc-drive.ts";
import type { FrameInput } from "../core/loaded-core.ts";
import { HashedStates } from "../netplay/hashed-states.ts";
import { NetplayMode } from "../netplay/netplay-mode.ts";
import type { SendMessage } from "../protocol/message-writer.ts";
import { ClipRecorder } from "../recording/clip-recorder.ts";
import type { FrameOutput, NewestFrame } from "../video/frame-output.ts";
import { convertPicture, type Picture } from "../video/pixels.ts";
import { createCheatCodes } from "./cheat-codes.ts";
import { FrameClock } from "./frame-clock.ts";
import type { OpenedGame } from "./opened-game.ts";
import { createPadInput, idlePad, isUsed, noInput, readPads } from "./player-input.ts";
import { takeChecksum } from "./state-checksum.ts";
import { takeCoreName } from "./state-core.ts";
import { loadWithDisc } from "./state-disc.ts";

const framesBetweenBatteryChecks = 20;
const longestFrameMs = 2000;

/** One game being played: runs its core frame by frame and hands pictures and sound on. */
export class GameSession {
  readonly id = randomUUID();
  readonly recorder: ClipRecorder;
  readonly speaker: Speaker;
  readonly #game: OpenedGame;
  readonly #launch: RunnerLoadRomPayload;
  readonly #frames: FrameOutput;
  readonly #newestFrame: NewestFrame;
  readonly #send: SendMessage;
  readonly #clock = new FrameClock(
    () => this.#inTurn(() => this.#runFrame()),
    () => this.#netplay,
  );
  #input = noInput;
  /** With others, what this computer's player does, whichever player that is. */
  #firstPad = idlePad;
  #netplay: NetplayMode | null = null;
  #speed: number;
  #lastTurn: Promise<unknown> = Promise.resolve();
  #frameStartedAt: number | null = null;
  #timing;

  constructor(
    game: OpenedGame,
    launch: RunnerLoadRomPayload,
    frames: FrameOutput,
    speaker: Speaker,
    send: SendMessage,
  ) {
    this.#game = game;
    this.#launch = launch;
    this.#frames = frames;
    this.speaker = speaker;
    this.#send = send;
    this.#speed = launch.playbackSpeedRatio;
    this.#timing = game.core.timing;
    this.#newestFrame = { frameIndex: 0, picture: game.core.picture, sessionId: this.id };
    this.recorder = new ClipRecorder(launch.clipRecordingSettings, this.#timing);
  }

  /** Names the core of the launch even if another stands in: the game's states are kept under it. */
  describe(): RunnerActiveSession {
    const { coreGraphicsProfile, coreId, gameId, platformId, saveDataMode, title } = this.#launch;
    return {
      coreBuild: this.#game.coreBuild,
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
    void this.#clock.start(framesPerSecond * this.#speed);
  }

  /** Resolves after the last frame. */
  pause(): Promise<void> {
    this.#clock.stop();
    const lastFrame = this.#inTurn(() => {});
    this.#inTurn(() => this.#game.saves.finish()).catch(() => {}); // has been reported
    return lastFrame;
  }

  setSpeed(ratio: number): void {
    this.#speed = ratio;
    if (this.#clock.running) this.resume();
  }

  setInput(state: EmulatorInputState): void {
    const pads = readPads(state);
    this.#firstPad = pads[0] ?? idlePad;
    if (state.pointer?.pressed || pads.some(isUsed)) this.#game.saves.notePlay();
    this.#input = createPadInput(pads, state.pointer);
  }

  setCheats(cheatSets: readonly CheatSet[]): Promise<void> {
    return this.#inTurn(() => this.#game.core.setCheats(createCheatCodes(cheatSets)));
  }

  startRecording(): Promise<void> {
    return this.recorder.startRecording(this.#game.core.picture);
  }

  takePicture(): Picture {
    return convertPicture(this.#game.core.picture);
  }

  saveState(): Promise<Buffer> {
    return this.#inTurn(() => this.#game.saveState());
  }

  noteState(slotId: string, stateFilePath: string): Promise<void> {
    return this.#game.note.keep(slotId, stateFilePath);
  }

  /** Takes a state's file: its content and its date. */
  loadState(content: Buffer, date: Date): Promise<void> {
    const { core, coreName, note, saves } = this.#game;
    return this.#inTurn(async () => {
      const checked = takeChecksum(content);
      // Most cores bring back the battery's content too, at once or with the game's next save.
      await saves.finish();
      const isShared = this.#launch.saveDataMode === "netplay";
      if (isShared) await saves.keepCopy();
      const ownFolderName = isShared ? null : this.#launch.gameId;
      await loadWithDisc(checked ?? content, core.discDrive, ownFolderName, async (noted) => {
        const { missingCoreName } = note;
        const state = takeCoreName(noted, { coreName, isShared, missingCoreName });
        const mayFitMissingCore = state === noted && missingCoreName !== undefined;
        const load = () => core.loadState(state, { isWhole: checked !== null, mayFitMissingCore });
        // A core must do nothing else while others compute the same game.
        await (isShared ? load() : saves.loadState(state, load));
        if (!this.#clock.running) await this.#showState(state);
      });
      await saves.finish({ stateDate: date }).catch(() => {}); // has been reported
    });
  }

  getDiscs(): Promise<DiscControlSnapshot> {
    return this.#inTurn(() => this.#game.core.discDrive?.getSnapshot() ?? noDiscDrive);
  }

  insertDisc(imageIndex: number): Promise<DiscControlSnapshot> {
    return this.#inTurn(() => {
      const drive = this.#game.core.discDrive;
      if (!drive) throw new Error("This game has no other discs.");
      drive.insert(imageIndex);
      return drive.getSnapshot();
    });
  }

  /** From now on its frames are numbered, and the first of them runs with the next `resume`. */
  startNetplay(settings: RunnerCommands["startNetplayMode"]["payload"]): void {
    this.stopNetplay();
    const states = new HashedStates(this.#launch);
    this.#netplay = new NetplayMode(settings, states, () => this.#firstPad, this.#send);
  }

  stopNetplay(): void {
    const netplay = this.#netplay;
    this.#netplay = null;
    netplay?.interrupt();
  }

  get netplay(): NetplayMode {
    if (!this.#netplay) throw new Error("This game is not played together with others.");
    return this.#netplay;
  }

  scheduleNetplayPause(pause: Parameters<NetplayMode["schedulePause"]>[0]): void {
    const { netplay } = this;
    netplay.schedulePause(pause);
    // A running game notices by itself.
    if (!this.#clock.running && netplay.isPauseDue) setImmediate(() => netplay.reportPause());
  }

  /** Also shows the newest frame again, since a paused game draws no other. */
  async showFrames(): Promise<void> {
    await this.#frames.announce(this.id);
    this.#frames.offer(this.#newestFrame);
  }

  /** Cores draw only as time goes on: one frame shows the state, which then takes its place again. */
  async #showState(state: Uint8Array): Promise<void> {
    const { core } = this.#game;
    await core.runFrame(noInput);
    this.#offerFrame();
    await core.loadState(state);
  }

  /** Fails, and lets the game go on, while what it saved is not on the disk. */
  async stop(): Promise<void> {
    const wasRunning = this.#clock.running;
    this.#clock.stop();
    try {
      await this.#inTurn(() => this.#game.saves.finish());
    } catch (error) {
      if (wasRunning) this.resume();
      throw error;
    }
  }

  /** A core that hangs never ends its frame. */
  get hangs(): boolean {
    return (
      this.#frameStartedAt !== null && performance.now() - this.#frameStartedAt > longestFrameMs
    );
  }

  /** Doesn't wait for the frame to end, which may have left them damaged. */
  async rescueSaves(): Promise<void> {
    await this.#game.saves.keepCopy().catch(() => {}); // there is no other chance to write them
    await this.#game.saves.finish({ coreHangs: true });
  }

  async close(): Promise<void> {
    this.speaker.stop();
    await this.recorder.close();
    await this.#inTurn(() => this.#game.close());
  }

  /** Frames and whatever else touches the core come one after the other. */
  #inTurn<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    const turn = this.#lastTurn.then(work);
    this.#lastTurn = turn.catch(() => {});
    return turn;
  }

  #offerFrame(): void {
    this.#newestFrame.frameIndex++;
    this.#frames.offer(this.#newestFrame);
  }

  /** Null when the frame must not run now. */
  async #takeInput(): Promise<FrameInput | null> {
    const netplay = this.#netplay;
    if (!netplay) return this.#input;
    showSharedTime(netplay.frame / this.#timing.framesPerSecond);
    if (netplay.isPauseDue) {
      void this.pause();
      netplay.reportPause();
      return null;
    }
    if (netplay.isStateDue) netplay.keepState(await this.#game.saveState());
    return netplay.takeInput();
  }

  async #runFrame(): Promise<void> {
    const { core, saves } = this.#game;
    const input = await this.#takeInput();
    if (!input) return;
    this.#frameStartedAt = performance.now();
    const sound = await core.runFrame(input);
    this.#frameStartedAt = null;
    this.#offerFrame();
    this.speaker.play(sound);
    const seconds = 1 / this.#timing.framesPerSecond;
    this.recorder.add({ picture: core.picture, seconds, sound });
    if (this.#newestFrame.frameIndex % framesBetweenBatteryChecks === 0) await saves.writeChanges();
    if (core.timing !== this.#timing) {
      this.#timing = core.timing;
      if (this.#clock.running) this.resume();
    }
  }
}
