import type { RunnerCommands } from "@retrovane/shared/emulation";
import type { NetplayInputFrame } from "@retrovane/shared/netplay";
import type { FrameInput } from "../core/loaded-core.ts";
import type { SendMessage } from "../protocol/message-writer.ts";
import type { Pace } from "../session/frame-clock.ts";
import { createPadInput, idlePad, type Pad } from "../session/player-input.ts";
import type { HashedStates } from "./hashed-states.ts";
import { decodePad, encodePad } from "./pad-payload.ts";

const longestQuietWaitMs = 250;
const framesBehindToCatchUp = 3;
const mostFramesAhead = 60;
const catchUpSpeed = 1.25;
/** Nobody honest is that early; more would only fill the memory. */
const mostEarlyFrames = 600;

type Settings = RunnerCommands["startNetplayMode"]["payload"];
type Pause = Omit<RunnerCommands["scheduleNetplayPause"]["payload"], "sessionId">;

/**
 * Keeps several players' games in step: a frame is played once everybody's input for it is there.
 * What a player does reaches the game some frames later, so that it can arrive everywhere in time.
 */
export class NetplayMode implements Pace {
  /** The one that is played next. */
  frame: number;
  #nextLocalFrame: number;
  #releasedFrame: number;
  #pause: Pause | null = null;
  #hasStalled = false;
  #wait: { ended: Promise<void>; end(): void } | null = null;
  /** For each frame to come, the pads by their player's index. */
  readonly #pads = new Map<number, Pad[]>();
  readonly #settings: Settings;
  readonly #states: HashedStates;
  readonly #readOwnPad: () => Pad;
  readonly #send: SendMessage;

  constructor(settings: Settings, states: HashedStates, readOwnPad: () => Pad, send: SendMessage) {
    this.#settings = settings;
    this.#states = states;
    this.#readOwnPad = readOwnPad;
    this.#send = send;
    this.frame = settings.startFrame;
    this.#nextLocalFrame = settings.startFrame;
    this.#releasedFrame = settings.startFrame;
  }

  get speed(): number {
    const framesBehind = this.#releasedFrame - this.#newestLocalFrame;
    return framesBehind >= framesBehindToCatchUp ? catchUpSpeed : 1;
  }

  async awaitFrame(): Promise<boolean> {
    if (!this.isPauseDue) this.#sendOwnPad();
    if (this.#canGoOn) return false;
    this.#wait ??= this.#startWait();
    await this.#wait.ended;
    return true;
  }

  interrupt(): void {
    this.#wait?.end();
  }

  /** Null while someone's input is missing. */
  takeInput(): FrameInput | null {
    if (!this.#canPlay) return null;
    const pads = this.#pads.get(this.frame) ?? [];
    this.#pads.delete(this.frame);
    this.frame++;
    if (this.#hasStalled) this.#tell("netplayResumed");
    this.#hasStalled = false;
    return createPadInput(pads);
  }

  /** Takes what another player's runner has sent, in any order. */
  receiveInput(input: unknown): void {
    const { frame, payload, playerIndex } = (input ?? {}) as Partial<NetplayInputFrame>;
    const { localPlayerIndex, playerCount } = this.#settings;
    const pad = decodePad(payload);
    if (!pad || !isIndex(frame) || !isIndex(playerIndex)) return;
    if (playerIndex >= playerCount || playerIndex === localPlayerIndex) return;
    if (frame < this.frame || frame > this.frame + mostEarlyFrames) return;
    this.#keepPad(frame, playerIndex, pad);
    this.#endWaitIfReady();
  }

  /** Up to this frame everybody's input has reached the room. */
  receiveReleasedFrame(frame: number): void {
    this.#releasedFrame = Math.max(this.#releasedFrame, frame);
    this.#endWaitIfReady();
  }

  schedulePause(pause: Pause): void {
    this.#pause = pause;
    this.#endWaitIfReady();
  }

  get isPauseDue(): boolean {
    return this.#pause !== null && this.frame >= this.#pause.pauseAtFrame;
  }

  reportPause(): void {
    if (!this.#pause) return;
    const { sequence } = this.#pause;
    this.#pause = null;
    const { sessionId } = this.#settings;
    this.#send("netplaySessionPauseReached", { pausedAtFrame: this.frame, sequence, sessionId });
  }

  get isStateDue(): boolean {
    return this.#states.isDue(this.frame);
  }

  keepState(state: Buffer): void {
    const sha256 = this.#states.add(this.frame, state);
    const { sessionId } = this.#settings;
    this.#send("netplayStateHash", { frame: this.frame, sessionId, sha256 });
  }

  /** Only the newest states whose hashes were sent are kept. */
  getState(frame: number): Buffer {
    return this.#states.get(frame);
  }

  get #newestLocalFrame(): number {
    return this.#nextLocalFrame - 1;
  }

  get #canPlay(): boolean {
    const { playerCount } = this.#settings;
    const pads = this.#pads.get(this.frame);
    for (let player = 0; player < playerCount; player++) if (!pads?.[player]) return false;
    return this.#newestLocalFrame - this.#releasedFrame <= mostFramesAhead;
  }

  get #canGoOn(): boolean {
    return this.isPauseDue || this.#canPlay;
  }

  /** The first frames come before the player could do anything for them. */
  #sendOwnPad(): void {
    const { inputDelayFrames, localPlayerIndex, sessionId, startFrame } = this.#settings;
    while (this.#nextLocalFrame <= this.frame + inputDelayFrames) {
      const frame = this.#nextLocalFrame++;
      const pad = frame < startFrame + inputDelayFrames ? idlePad : this.#readOwnPad();
      this.#keepPad(frame, localPlayerIndex, pad);
      const input = { frame, payload: encodePad(pad), playerIndex: localPlayerIndex };
      this.#send("netplayLocalInputFrame", { input, sessionId });
    }
  }

  /** What came first counts. */
  #keepPad(frame: number, playerIndex: number, pad: Pad): void {
    const pads = this.#pads.get(frame) ?? [];
    pads[playerIndex] ??= pad;
    this.#pads.set(frame, pads);
  }

  #startWait() {
    const stall = setTimeout(() => {
      if (!this.#hasStalled) this.#tell("netplayStalled");
      this.#hasStalled = true;
    }, longestQuietWaitMs);
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = () => {
        clearTimeout(stall);
        this.#wait = null;
        resolve();
      };
    });
    return { end, ended };
  }

  #endWaitIfReady(): void {
    if (this.#canGoOn) this.#wait?.end();
  }

  #tell(name: "netplayResumed" | "netplayStalled"): void {
    this.#send(name, { sessionId: this.#settings.sessionId });
  }
}

function isIndex(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}
