import { loadNativePart } from "./native-parts.ts";

const library = loadNativePart("core-clock");
const replaceClock = library?.func("replace_clock", "void", ["str"]);
const setSharedTime = library?.func("set_shared_time", "void", ["double"]);

/** Late enough for every console's calendar. */
const firstMoment = Date.UTC(2000, 0, 1) / 1000;

/** Cores read the clock of the computer again. */
export function useComputerClock(): void {
  setSharedTime?.(0);
}

/** Gives the loaded core a clock that shows every player the same, and moves only when told. */
export function useSharedClock(coreFilePath: string): void {
  replaceClock?.(coreFilePath);
  showSharedTime(0);
}

export function showSharedTime(secondsPlayed: number): void {
  setSharedTime?.(firstMoment + secondsPlayed);
}
