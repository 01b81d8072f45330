/*
 * Computes a tiny deterministic game whose state is one unsigned 32-bit number. Two games with the
 * same state and the same inputs stay equal, and a difference in state persists, so their hashes
 * show whether players have drifted apart. start fills the first frames; after that each step
 * waits for both inputs, plays one frame and presses a button for a later one.
 */
import type { NetplayInputFrame } from "@retrovane/netplay-sdk";

const hashEveryFrames = 60;

interface GameEvents {
  onHash(frame: number, state: number): void;
  onInput(frame: number, payload: number[]): void;
  onPaused(frame: number, sequence: number): void;
}

/** Stands for a runner: each state follows from the one before and from both players' inputs. */
export class ScriptedGame {
  frame = 0;
  state = 0;
  /** Keeps the states that were hashed, for a repair. */
  readonly keptStates = new Map<number, number>();
  #isRunning = false;
  #inputDelayFrames = 3;
  #inputs = new Map<number, number[]>();
  #pause: { pauseAtFrame: number; sequence: number } | null = null;

  constructor(
    private readonly playerIndex: number,
    private readonly events: GameEvents,
  ) {}

  start(startFrame: number, inputDelayFrames: number): void {
    this.frame = startFrame;
    this.#inputDelayFrames = inputDelayFrames;
    // Inputs taken before the start are lost here, so early ones have to be handed in afterwards.
    this.#inputs = new Map();
    this.#pause = null;
    this.#isRunning = true;
    // A press lands inputDelayFrames later, so no step could supply the first frames. With a start
    // at 240 and a delay of 3, this fills 240 to 242, and the step at 240 presses for 243.
    for (let ahead = 0; ahead < inputDelayFrames; ahead++) this.#press(startFrame + ahead, 0);
  }

  stop(): void {
    this.#isRunning = false;
  }

  resume(): void {
    this.#isRunning = true;
  }

  schedulePause(pauseAtFrame: number, sequence: number): void {
    this.#pause = { pauseAtFrame, sequence };
  }

  takeInput({ frame, payload, playerIndex }: NetplayInputFrame): void {
    const inputs = this.#inputs.get(frame) ?? [];
    inputs[playerIndex] = payload[0] ?? 0;
    this.#inputs.set(frame, inputs);
  }

  /** Plays the next frame, once both inputs for it are there. */
  step(): void {
    if (!this.#isRunning) return;
    // Checked before the inputs, so that the pause frame stays unplayed and is the first one after
    // resume. The >= also catches a pause whose frame has already gone by.
    if (this.#pause && this.frame >= this.#pause.pauseAtFrame) {
      const { sequence } = this.#pause;
      this.#pause = null;
      this.#isRunning = false;
      this.events.onPaused(this.frame, sequence);
      return;
    }
    // If only the second player's input is there, the first slot is a hole and reads as undefined.
    // The frame then stays as it is until a later call.
    const [first, second] = this.#inputs.get(this.frame) ?? [];
    if (first === undefined || second === undefined) return;
    if (this.frame % hashEveryFrames === 0) {
      // This is the state before the frame is played, so a repair at frame 60 replays frame 60
      // itself.
      this.keptStates.set(this.frame, this.state);
      this.events.onHash(this.frame, this.state);
    }
    this.#inputs.delete(this.frame);
    // Math.imul and >>> 0 wrap the result to 32 bits. State 1 with inputs 2 and 5 gives 31 + 512 +
    // 5 + 1 = 549; the + 1 moves state 0 even when no button is pressed.
    this.state = (Math.imul(this.state, 31) + first * 256 + second + 1) >>> 0;
    this.#press(this.frame + this.#inputDelayFrames, (this.frame * 7 + this.playerIndex) % 256);
    this.frame += 1;
  }

  #press(frame: number, button: number): void {
    this.takeInput({ frame, payload: [button], playerIndex: this.playerIndex });
    this.events.onInput(frame, [button]);
  }
}
