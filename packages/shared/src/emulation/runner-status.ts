import type { CoreId, PlatformId } from "../platform/index.ts";
import type { DesktopCoreGraphicsProfile } from "../settings/index.ts";
import type { SaveDataMode } from "./save-states.ts";

export type RunnerPhase = "missing" | "starting" | "ready" | "loading" | "error" | "stopped";

/** The game that the runner plays, as the runner reports it. */
export interface RunnerActiveSession {
  /** Name and version of the core that really plays, also where it stands in for another. */
  coreBuild?: string;
  coreGraphicsProfile?: DesktopCoreGraphicsProfile;
  coreId: CoreId;
  gameId: string;
  platformId: PlatformId;
  runState: "running" | "paused";
  saveDataMode?: SaveDataMode;
  sessionId: string;
  title: string;
}

/** Replaced whole on every change. */
export interface RunnerStatusSnapshot {
  activeSession: RunnerActiveSession | null;
  detail: string;
  phase: RunnerPhase;
  supportedPlatformIds: PlatformId[];
}
