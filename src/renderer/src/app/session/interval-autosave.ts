/*
 * Autosaves the running game once enough time has passed since the last autosave began. A session
 * gets one repeating timer, and its beats ask for the settings anew and compare the time elapsed
 * with the interval found there. A pause stops neither the timer nor the clock: beats that fall
 * into it do nothing, and going on brings an extra beat at once.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import { describeFailure } from "../../plain-failures.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import {
  resolveAutosaveIntervalMs,
  shouldAutosaveOnInterval,
  shouldSkipIntervalAutosaveForSession,
} from "./autosave-rules.ts";
import type { SaveStates } from "./save-states.ts";

/**
 * How often the interval is checked, not the interval itself: an autosave due after 50 seconds is
 * written at the 60-second beat.
 */
const autosaveHeartbeatIntervalMs = 15_000;

interface IntervalAutosaveDependencies {
  getActiveSession(): RunnerActiveSession | undefined;
  loadAppSettings(): Promise<DesktopAppSettingsSnapshot>;
  saveStates: Pick<SaveStates, "canAutosave" | "writeAutosave">;
  showToast: ShowToast;
}

/** Autosaves the running game from time to time. Pauses don't start the interval anew. */
export class IntervalAutosave {
  readonly #dependencies: IntervalAutosaveDependencies;
  #sessionId: string | undefined;
  #lastAutosaveAt = 0;
  #isBusy = false;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(dependencies: IntervalAutosaveDependencies) {
    this.#dependencies = dependencies;
  }

  /** To be called whenever a game starts, ends, pauses or goes on. */
  followSession(session: RunnerActiveSession | undefined): void {
    if (session?.sessionId !== this.#sessionId) {
      clearInterval(this.#timer);
      this.#sessionId = session?.sessionId;
      // A new session waits a full interval for its first autosave. When a game ends, the old
      // timer is cleared and none follows.
      this.#lastAutosaveAt = performance.now();
      if (session) this.#timer = setInterval(() => this.#beat(), autosaveHeartbeatIntervalMs);
    } else if (session?.runState === "running") {
      this.#beat(); // one may have fallen into the pause
    }
  }

  async #beat(): Promise<void> {
    const { getActiveSession, loadAppSettings, saveStates, showToast } = this.#dependencies;
    const session = getActiveSession();
    if (this.#isBusy || !session || session.runState !== "running") return;
    if (shouldSkipIntervalAutosaveForSession(session) || !saveStates.canAutosave(session)) return;
    // Set before the first await, so a beat from going on and one from the timer can't both write.
    this.#isBusy = true;
    try {
      const { gameplay } = await loadAppSettings();
      const isDue = performance.now() - this.#lastAutosaveAt >= resolveAutosaveIntervalMs(gameplay);
      if (!isDue || !shouldAutosaveOnInterval(gameplay)) return;
      // Noted before the write, so a failed autosave is tried again after a full interval, not at
      // the next beat.
      this.#lastAutosaveAt = performance.now();
      await saveStates.writeAutosave(session.sessionId);
    } catch (error) {
      showToast({ message: describeFailure(error), title: "Autosave failed", tone: "danger" });
    } finally {
      this.#isBusy = false;
    }
  }
}
