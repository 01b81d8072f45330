/*
 * Decides from the gameplay settings and the running session whether a game is autosaved at
 * intervals, and how far apart. The functions keep no state, so a caller can ask again after each
 * change of settings.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { type CoreId, platformTraits } from "@retrovane/shared/platform";
import {
  type DesktopAppSettingsSnapshot,
  shortestAutosaveIntervalSeconds,
} from "@retrovane/shared/settings";

type GameplaySettings = DesktopAppSettingsSnapshot["gameplay"];

/** Their states are so large that writing one is felt in the game. */
const intervalHeavyCoreIds: readonly CoreId[] = [
  "azahar",
  "desmume",
  "dolphin",
  "flycast",
  "mednafen-saturn",
  "panda3ds",
  "pcsx2",
  "play",
  "ppsspp",
];

export function shouldAutosaveOnInterval({ autosaveEnabled, autosaveTiming }: GameplaySettings) {
  return autosaveEnabled && autosaveTiming !== "exitOnly";
}

/**
 * Rounds to whole seconds, then applies the lower bound: 90.4 gives 90000 ms, unless the shortest
 * interval is longer.
 */
export function resolveAutosaveIntervalMs({ autosaveIntervalSeconds }: GameplaySettings): number {
  return Math.max(shortestAutosaveIntervalSeconds, Math.round(autosaveIntervalSeconds)) * 1000;
}

export function shouldSkipIntervalAutosaveForSession({
  coreId,
  platformId,
}: RunnerActiveSession): boolean {
  // Either is enough: a listed core, or a platform marked as having large states.
  return intervalHeavyCoreIds.includes(coreId) || platformTraits[platformId].hasLargeStates;
}
