/*
 * Replaces the emulator process with an object that answers immediately and keeps a log of
 * commands. Commands that affect the session go through show, which stores a new status and
 * notifies the subscribers. Events in the other direction come from the test, which notifies the
 * public listener sets, such as inputFrames or stateHashes. The commands are vi.fn fields, so a
 * test can also inspect or replace each of them.
 */
import { mkdir, writeFile } from "node:fs/promises";
import path from "node:path";
import type {
  RunnerActiveSession,
  RunnerCommands,
  RunnerEvents,
  RunnerLoadRomPayload,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import { vi } from "vitest";
import { ListenerSet } from "../../listener-set.ts";
import type {
  RunnerNetplayStatus,
  RunnerProcessManager,
} from "../../runner/runner-process-manager.ts";

type Payload<Name extends keyof RunnerCommands> = RunnerCommands[Name]["payload"];

/** Does at once what it is told, and tells what the test says. */
export class ScriptedRunner {
  /** Every command, with what of its payload can differ between two tests. */
  readonly commands: [string, ...unknown[]][] = [];
  /**
   * The bytes that writeState puts into every state file; a test may assign others. The text
   * equals the default of sendState in the room scene.
   */
  state = Buffer.from("state of the host");

  readonly inputFrames = new ListenerSet<RunnerEvents["netplayLocalInputFrame"]>();
  readonly pausesReached = new ListenerSet<RunnerEvents["netplaySessionPauseReached"]>();
  readonly stateHashes = new ListenerSet<RunnerEvents["netplayStateHash"]>();
  readonly netplayStatuses = new ListenerSet<RunnerNetplayStatus>();
  readonly frames = new ListenerSet<never>();
  private readonly statuses = new ListenerSet<RunnerStatusSnapshot>();
  private status: RunnerStatusSnapshot = {
    activeSession: null,
    detail: "",
    phase: "ready",
    supportedPlatformIds: [],
  };
  private sessionCount = 0;

  /**
   * The cast lets this class stand where the process manager is expected, so the compiler doesn't
   * notice when a method the back end uses is absent here.
   */
  get host(): RunnerProcessManager {
    return this as unknown as RunnerProcessManager;
  }

  get sessionId(): string | null {
    return this.status.activeSession?.sessionId ?? null;
  }

  getStatusSnapshot = () => this.status;
  /**
   * Fields are set up from top to bottom, so the listener sets have to stay above these lines.
   * Binding lets the functions be passed on without their object.
   */
  subscribe = this.statuses.add.bind(this.statuses);
  subscribeToFrames = this.frames.add.bind(this.frames);
  subscribeToNetplayInputFrames = this.inputFrames.add.bind(this.inputFrames);
  subscribeToNetplayPauseReached = this.pausesReached.add.bind(this.pausesReached);
  subscribeToNetplayStateHashes = this.stateHashes.add.bind(this.stateHashes);
  subscribeToNetplayStatus = this.netplayStatuses.add.bind(this.netplayStatuses);

  /**
   * Every start gets a new id, session-1, then session-2, even for the same game, so code holding
   * an old id can be told apart from code holding the current one.
   */
  play(game: Pick<RunnerActiveSession, "coreId" | "gameId" | "platformId">): void {
    this.sessionCount += 1;
    this.show({
      ...game,
      runState: "running",
      sessionId: `session-${this.sessionCount}`,
      title: "Harbor Lights",
    });
  }

  stopPlaying(): void {
    this.show(null);
  }

  /**
   * The key is logged because it ties the load to a room. The command is in the log before
   * subscribers hear of the new session.
   */
  loadRom = vi.fn(async (payload: RunnerLoadRomPayload) => {
    this.commands.push(["loadRom", payload.netplaySessionKey]);
    this.play(payload);
  });
  pause = vi.fn(async () => this.run("pause", "paused"));
  resume = vi.fn(async () => this.run("resume", "running"));
  startNetplayMode = vi.fn(async ({ startFrame }: Payload<"startNetplayMode">) => {
    this.commands.push(["startNetplayMode", startFrame]);
  });
  stopNetplayMode = vi.fn(async () => {
    this.commands.push(["stopNetplayMode"]);
  });
  scheduleNetplayPause = vi.fn(async ({ pauseAtFrame }: Payload<"scheduleNetplayPause">) => {
    this.commands.push(["scheduleNetplayPause", pauseAtFrame]);
  });
  closeRom = vi.fn(async () => {
    this.commands.push(["closeRom"]);
    this.show(null);
  });
  /**
   * Ends the session without an entry in commands; a test can see the call on the mock itself.
   */
  forceStop = vi.fn(() => this.show(null));
  saveState = vi.fn(async ({ slotId }: { slotId: string }) => {
    this.commands.push(["saveState", slotId]);
  });
  saveStateToFile = vi.fn(({ slotId, stateFilePath }: Payload<"saveState">) =>
    this.writeState(["saveState", slotId], stateFilePath),
  );
  saveNetplayStateFrameToFile = vi.fn(
    ({ frame, stateFilePath }: Payload<"saveNetplayStateFrame">) =>
      this.writeState(["saveNetplayStateFrame", frame], stateFilePath),
  );
  /**
   * The file isn't read: loading leaves a trace in the log and does not change state.
   */
  loadStateFromFile = vi.fn(async ({ slotId }: Payload<"loadState">) => {
    this.commands.push(["loadState", slotId]);
  });
  /**
   * Logs the frame number alone; the cast is needed to reach it through the payload's type.
   */
  submitNetplayInputFrame = vi.fn(({ input }: Payload<"submitNetplayInputFrame">) => {
    this.commands.push(["submitNetplayInputFrame", (input as { frame: number }).frame]);
  });
  updateNetplayServerFrame = vi.fn();

  /**
   * Without a session the command is still logged, but no status is sent.
   */
  private run(command: string, runState: RunnerActiveSession["runState"]): void {
    this.commands.push([command]);
    const { activeSession } = this.status;
    if (activeSession) this.show({ ...activeSession, runState });
  }

  /**
   * Logged before the file is written, so a command in the log doesn't yet mean that its file
   * exists.
   */
  private async writeState(command: [string, unknown], stateFilePath: string): Promise<void> {
    this.commands.push(command);
    await mkdir(path.dirname(stateFilePath), { recursive: true });
    await writeFile(stateFilePath, this.state);
  }

  /**
   * Makes a new status object, so a snapshot taken earlier keeps its values.
   */
  private show(activeSession: RunnerActiveSession | null): void {
    this.status = { ...this.status, activeSession };
    this.statuses.notify(this.status);
  }
}
