import type {
  FramePresentationEventPayload,
  FrameReadyEventPayload,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import { createStore, type StoreApi } from "zustand/vanilla";
import { FrameCommits } from "./frame-commits.ts";
import { createRawFrameSource, type RawFrameSource } from "./raw-frame-source.ts";

export interface RunnerStatusState {
  runnerStatusSnapshot: RunnerStatusSnapshot | undefined;
  /** Changes at most four times a second for raw frames: who draws them reads `rawFrameSource`. */
  latestFrame: FramePresentationEventPayload | undefined;
}

export interface RunnerStatusDependencies {
  runnerStatusEvents: Pick<
    RetrovaneDesktopApi,
    | "getRunnerStatusSnapshot"
    | "onEmulatorFrameReady"
    | "onRawEmulatorFrameReady"
    | "onRunnerStatusChanged"
  >;
  /** Called when frames of another game, or none, may be shown from now on. */
  onFrameSessionChanged(): void;
}

export interface RunnerStatusController {
  store: StoreApi<RunnerStatusState>;
  rawFrameSource: RawFrameSource;
  refreshRunnerStatusSnapshot(): Promise<RunnerStatusSnapshot>;
  /** Follows the runner until the returned step is called. */
  start(): () => void;
}

/** What the runner does, and the pictures that it sends. */
export function createRunnerStatusController({
  onFrameSessionChanged,
  runnerStatusEvents,
}: RunnerStatusDependencies): RunnerStatusController {
  const store = createStore<RunnerStatusState>(() => ({
    latestFrame: undefined,
    runnerStatusSnapshot: undefined,
  }));
  const rawFrameSource = createRawFrameSource();
  const commits = new FrameCommits((latestFrame) => store.setState({ latestFrame }));
  let frameSessionId: string | undefined;

  const clearFrames = () => {
    rawFrameSource.clear();
    commits.clear();
  };

  /** A runner that rests or begins names no consoles; what the last one could play still holds. */
  const keepKnownPlatforms = (snapshot: RunnerStatusSnapshot): RunnerStatusSnapshot => {
    const { phase, supportedPlatformIds } = snapshot;
    const isUnavailable = phase === "missing" || phase === "error";
    const known = store.getState().runnerStatusSnapshot?.supportedPlatformIds;
    if (!known || isUnavailable || supportedPlatformIds.length > 0) return snapshot;
    return { ...snapshot, supportedPlatformIds: known };
  };

  const apply = (runnerStatusSnapshot: RunnerStatusSnapshot) => {
    const nextSessionId = resolveActiveFrameSessionId(runnerStatusSnapshot);
    const hasChanged = nextSessionId !== frameSessionId || !store.getState().runnerStatusSnapshot;
    if (nextSessionId !== frameSessionId) {
      frameSessionId = nextSessionId;
      clearFrames();
    }
    store.setState({ runnerStatusSnapshot: keepKnownPlatforms(runnerStatusSnapshot) });
    if (hasChanged) onFrameSessionChanged();
  };

  const accept = (frame: FrameReadyEventPayload) => {
    if (frame.sessionId !== frameSessionId) return;
    if (frame.transport === "raw-rgba") rawFrameSource.publish(frame);
    commits.enqueue(frame);
  };

  const refreshRunnerStatusSnapshot = async () => {
    const snapshot = await runnerStatusEvents.getRunnerStatusSnapshot();
    apply(snapshot);
    return snapshot;
  };

  return {
    rawFrameSource,
    refreshRunnerStatusSnapshot,
    start() {
      const subscriptions = [
        runnerStatusEvents.onRunnerStatusChanged(apply),
        runnerStatusEvents.onEmulatorFrameReady(accept),
        runnerStatusEvents.onRawEmulatorFrameReady(accept),
      ];
      refreshRunnerStatusSnapshot().catch(() => {}); // the next change brings it
      return () => {
        for (const end of subscriptions) end();
        clearFrames();
      };
    },
    store,
  };
}

export function selectActiveSession({ runnerStatusSnapshot }: RunnerStatusState) {
  return runnerStatusSnapshot?.activeSession ?? undefined;
}

/** The session whose frames may be shown: none while a game still loads. */
export function resolveActiveFrameSessionId(
  snapshot: RunnerStatusSnapshot | undefined,
): string | undefined {
  return snapshot?.phase === "loading" ? undefined : snapshot?.activeSession?.sessionId;
}
