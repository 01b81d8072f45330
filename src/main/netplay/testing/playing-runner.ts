/*
 * Runs a small simulated game behind the runner interface, so that two back ends can be checked
 * for equal play. A timer steps the ScriptedGame, whose callbacks pass hashes, inputs and reached
 * pauses to the listener sets inherited from the base class. startNetplayMode creates the game
 * stopped, resume lets it run, and stopNetplayMode moves its state back into coreState. The
 * overrides neither record commands nor change the run state of the session.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { ScriptedGame } from "@retrovane/local-services/testing/scripted-game";
import type { RunnerCommands, RunnerEvents } from "@retrovane/shared/emulation";
import { vi } from "vitest";
import { ScriptedRunner } from "./scripted-runner.ts";

type Payload<Name extends keyof RunnerCommands> = RunnerCommands[Name]["payload"];

const frameMs = 4;

/** Plays a game whose state follows from both players' inputs, faster than any console. */
export class PlayingRunner extends ScriptedRunner {
  /** How much its states weigh. */
  stateBytes = 100;
  /** What the core holds while no netplay mode is on. */
  private coreState = 0;
  private game: ScriptedGame | null = null;
  /** Those from before the game goes on: the relay doesn't take them yet. */
  private unsentInputs: RunnerEvents["netplayLocalInputFrame"][] | null = null;
  /**
   * Ticks about every 4 ms from construction until end(), and does nothing while there is no game.
   */
  private readonly timer = setInterval(() => this.game?.step(), frameMs);

  get frame(): number {
    return this.game?.frame ?? 0;
  }

  get gameState(): number {
    return this.game?.state ?? this.coreState;
  }

  set gameState(state: number) {
    if (this.game) this.game.state = state;
    else this.coreState = state;
  }

  end(): void {
    clearInterval(this.timer);
  }

  /**
   * A field like the one it overrides: a prototype method would be hidden by the base's own
   * instance field.
   */
  override startNetplayMode = vi.fn(async (payload: Payload<"startNetplayMode">) => {
    const { inputDelayFrames, localPlayerIndex: playerIndex, sessionId, startFrame } = payload;
    // Hashes are padded to the 64 characters of a SHA-256 in hex: 77 becomes 62 zeros and "77".
    const game = new ScriptedGame(playerIndex, {
      onHash: (frame, hash) =>
        this.stateHashes.notify({ frame, sessionId, sha256: String(hash).padStart(64, "0") }),
      onInput: (frame, bytes) => {
        const event = { input: { frame, payload: bytes, playerIndex }, sessionId };
        if (this.unsentInputs) this.unsentInputs.push(event);
        else this.inputFrames.notify(event);
      },
      onPaused: (pausedAtFrame, sequence) =>
        this.pausesReached.notify({ pausedAtFrame, sequence, sessionId }),
    });
    // Set before the game starts, so that an input it reports before resume is queued instead of
    // notified.
    this.unsentInputs = [];
    // this.game is replaced last, so the getter still yields the state from before this start.
    game.state = this.gameState;
    game.start(startFrame, inputDelayFrames);
    game.stop();
    this.game = game;
  });
  override stopNetplayMode = vi.fn(async () => {
    // Read before the game is dropped; afterwards the getter would return the old coreState.
    this.coreState = this.gameState;
    this.game = null;
  });
  override resume = vi.fn(async () => {
    // Queued inputs go out before the game moves on, which keeps frames in order. On later resumes
    // the queue is null and the loop is empty.
    for (const event of this.unsentInputs ?? []) this.inputFrames.notify(event);
    this.unsentInputs = null;
    this.game?.resume();
  });
  override pause = vi.fn(async () => this.game?.stop());
  override scheduleNetplayPause = vi.fn(async (payload: Payload<"scheduleNetplayPause">) =>
    this.game?.schedulePause(payload.pauseAtFrame, payload.sequence),
  );
  override submitNetplayInputFrame = vi.fn(({ input }: Payload<"submitNetplayInputFrame">) =>
    this.game?.takeInput(input),
  );
  override saveStateToFile = vi.fn(({ stateFilePath }: Payload<"saveState">) =>
    this.save(this.gameState, stateFilePath),
  );
  /**
   * A frame that is no longer kept is written as "NaN", which loads as NaN again.
   */
  override saveNetplayStateFrameToFile = vi.fn(
    ({ frame, stateFilePath }: Payload<"saveNetplayStateFrame">) =>
      this.save(this.game?.keptStates.get(frame) ?? Number.NaN, stateFilePath),
  );
  override loadStateFromFile = vi.fn(async ({ stateFilePath }: Payload<"loadState">) => {
    this.gameState = Number.parseInt(await readFile(stateFilePath, "utf8"), 10);
  });

  private async save(state: number, stateFilePath: string): Promise<void> {
    await mkdir(path.dirname(stateFilePath), { recursive: true });
    // Padding gives the file its weight without changing its value: 77 becomes "77" and 98 spaces
    // at the default size, and parseInt stops at the first space.
    await writeFile(stateFilePath, String(state).padEnd(this.stateBytes));
  }
}
