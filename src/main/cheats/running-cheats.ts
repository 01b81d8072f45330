import type { CheatSet } from "@retrovane/shared/cheats";
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { DesktopCheatSetFile } from "./cheat-set-file.ts";

/** This core takes no cheats while it runs. */
const coreWithoutCheats = "panda3ds";

/**
 * Tells the running game of its cheats. Those that the settings held back at its start are off until
 * the user switches them on; the game's file stays as it is.
 */
export class RunningGameCheats {
  private sessionId: string | undefined;
  private heldBackIds: ReadonlySet<string> = new Set();

  constructor(
    private readonly file: DesktopCheatSetFile,
    private readonly runner: Pick<RunnerProcessManager, "getStatusSnapshot" | "syncCheats">,
  ) {}

  syncAtStart = async (gameId: string, { gameplay }: DesktopAppSettingsSnapshot): Promise<void> => {
    const session = this.findSession(gameId);
    if (!session) return;
    const cheatSets = await this.file.listCheatSets(gameId);
    this.sessionId = session.sessionId;
    this.heldBackIds = new Set(
      gameplay.appliedCheatsStartEnabled ? [] : cheatSets.map(({ id }) => id),
    );
    await this.sync(gameId, cheatSets);
  };

  /** The user has decided about it. */
  release(gameId: string, cheatSetId: string): void {
    if (!this.findSession(gameId)) return;
    this.heldBackIds = new Set([...this.heldBackIds].filter((id) => id !== cheatSetId));
  }

  /** The sets as they are in the game. */
  present(gameId: string, cheatSets: readonly CheatSet[]): CheatSet[] {
    const isOwn = this.findSession(gameId)?.sessionId === this.sessionId;
    return cheatSets.map((set) =>
      isOwn && this.heldBackIds.has(set.id) ? { ...set, enabled: false } : set,
    );
  }

  async sync(gameId: string, cheatSets: readonly CheatSet[]): Promise<CheatSet[]> {
    const presented = this.present(gameId, cheatSets);
    const session = this.findSession(gameId);
    if (session && session.coreId !== coreWithoutCheats) {
      await this.runner.syncCheats({ cheatSets: presented, sessionId: session.sessionId });
    }
    return presented;
  }

  private findSession(gameId: string): RunnerActiveSession | undefined {
    const { activeSession } = this.runner.getStatusSnapshot();
    return activeSession?.gameId === gameId ? activeSession : undefined;
  }
}
