/*
 * Runs two runners as a netplay pair, with the test in place of the server. Both are brought to
 * one saved state and switched to netplay; after that, each input that one sends is handed to
 * `carry`, which decides when the other gets it. Once both have sent their input for a frame, both
 * are told that the frame is released. Call `start` first, then `resume`, and `pause` with a new
 * sequence number each time.
 */
import { readFile } from "node:fs/promises";
import path from "node:path";
import type { RunnerEvents, RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import type { NetplayInputFrame } from "@retrovane/shared/netplay";
import { RunnerProcess } from "./runner-process.ts";

/**
 * Far longer than the usual wait, as the game must first play up to the frame of the pause.
 */
const longestPlayMs = 100_000;

/** One player's runner with the game that both play. */
class Player {
  readonly runner: RunnerProcess;
  sessionId = "";

  constructor(program: string) {
    this.runner = new RunnerProcess(program);
  }

  async saveState(filePath: string): Promise<Buffer> {
    const { sessionId } = this;
    const previewFilePath = `${filePath}.png`;
    const slot = { previewFilePath, sessionId, slotId: "netplay-sync", stateFilePath: filePath };
    await this.runner.send("saveState", slot);
    // The command has succeeded by now, so the file can be read.
    return await readFile(filePath);
  }

  async resume(): Promise<void> {
    await this.runner.send("resume", { sessionId: this.sessionId });
  }

  /**
   * In the order of sending, with any repeats.
   */
  listSentFrames(): number[] {
    return this.runner.messages.flatMap(({ name, payload }) =>
      name === "netplayLocalInputFrame" ? [payload.input.frame] : [],
    );
  }

  count(name: keyof RunnerEvents): number {
    return this.runner.messages.filter((message) => message.name === name).length;
  }
}

/** Two runners play one game, and what they say to each other passes through the test's hands. */
export class SharedGame {
  readonly players: readonly [Player, Player];
  /** May deliver an input whenever and as often as it likes. */
  carry: (deliver: () => void, input: NetplayInputFrame) => void = (deliver) => deliver();

  constructor(program: string) {
    this.players = [new Player(program), new Player(program)];
  }

  /** Both are at the same place of the game afterwards, and wait there for `resume`. */
  async start(launch: RunnerLoadRomPayload, startFrame: number): Promise<void> {
    const folder = path.dirname(launch.runtimeDirectoryPaths.saveDirectoryPath);
    const stateFilePath = path.join(folder, "start.ss");
    // One after the other, as the second player loads the state that the first has saved.
    for (const [localPlayerIndex, player] of this.players.entries()) {
      const { runner } = player;
      // Each runner has its own folder, `player-1` or `player-2`, so that neither writes over the
      // other's saves.
      const saveDirectoryPath = path.join(folder, `player-${localPlayerIndex + 1}`);
      player.sessionId = await runner.load({
        ...launch,
        runtimeDirectoryPaths: { ...launch.runtimeDirectoryPaths, saveDirectoryPath },
        saveDataMode: "netplay",
      });
      const { sessionId } = player;
      // The game must have got as far as showing its square before it is paused and saved.
      await runner.waitForPicture(({ squareX }) => squareX !== null);
      await runner.send("pause", { sessionId });
      if (localPlayerIndex === 0) await player.saveState(stateFilePath);
      // The first player loads its own state too, so that both come to this point in the same way.
      await runner.send("loadState", { sessionId, slotId: "netplay-sync", stateFilePath });
      await runner.send("startNetplayMode", {
        inputDelayFrames: 3,
        localPlayerIndex,
        playerCount: 2,
        sessionId,
        startFrame,
      });
    }
    this.#connect();
  }

  async resume(): Promise<void> {
    await Promise.all(this.players.map((player) => player.resume()));
  }

  /** Gives the frames at which the players' games stopped. */
  async pause(pauseAtFrame: number, sequence = 1): Promise<number[]> {
    return await Promise.all(
      this.players.map(async ({ runner, sessionId }) => {
        // Messages are kept, so a sequence number that was used before would find the earlier
        // pause and return at once.
        await runner.send("scheduleNetplayPause", { pauseAtFrame, sequence, sessionId });
        const reached = await runner.waitFor(
          () =>
            runner.messages.find(
              ({ name, payload }) =>
                name === "netplaySessionPauseReached" && payload.sequence === sequence,
            ),
          longestPlayMs,
        );
        return (reached.payload as RunnerEvents["netplaySessionPauseReached"]).pausedAtFrame;
      }),
    );
  }

  async stop(): Promise<void> {
    await Promise.all(this.players.map(({ runner }) => runner.stop()));
  }

  #connect(): void {
    const [first, second] = this.players;
    // Frames for which at least one input has been seen. The first input for frame 7 only adds it
    // here; the second releases it. This counts on each player sending a frame's input once.
    const sent = new Set<number>();
    for (const [from, to] of [
      [first, second],
      [second, first],
    ] as const) {
      from.runner.onMessage = (message) => {
        if (message.name !== "netplayLocalInputFrame") return;
        const { input } = message.payload;
        const { sessionId } = to;
        // Only the delivery is in the hands of `carry`. The release below doesn't wait for it, so
        // a runner may be told of a frame before it has the other's input.
        this.carry(() => to.runner.post("submitNetplayInputFrame", { input, sessionId }), input);
        if (sent.has(input.frame)) this.#release(input.frame);
        sent.add(input.frame);
      };
    }
  }

  /** Both players have sent their input for it. */
  #release(frame: number): void {
    for (const { runner, sessionId } of this.players) {
      runner.post("updateNetplayServerFrame", { canonicalFrame: frame, frame, sessionId });
    }
  }
}
