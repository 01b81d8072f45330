/*
 * Tests that quick, overlapping presses leave the shown cheats and the stored ones in agreement. A
 * small back end answers late, so that changes really overlap, and the tests compare the store
 * with what that back end holds in the end.
 */
import type { CheatSet } from "@retrovane/shared/cheats";
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { expect, test, vi } from "vitest";
import { Cheats, type CheatsDependencies } from "./cheats.ts";

const lives = { enabled: false, id: "lives" } as CheatSet;

/** A back end that stores each change, and takes its time. */
function createCheats() {
  let stored: CheatSet[] = [lives];
  // Five milliseconds are enough for the next press to come before the answer to the one before.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 5));
  const backEnd = {
    listCheatSets: async () => stored,
    saveManualCheatSet: vi.fn(async () => {
      await settle();
      stored = [...stored, { enabled: false, id: `manual-${stored.length}` } as CheatSet];
      return stored;
    }),
    async updateCheatSet(_gameId: string, cheatSetId: string, enabled: boolean) {
      await settle();
      stored = stored.map((it) => (it.id === cheatSetId ? { ...it, enabled } : it));
      return stored;
    },
  };
  const cheats = new Cheats({
    ...backEnd,
    // Without a sessionId both sides of the check for a changed session are undefined, so the
    // answers count as current.
    getActiveSession: () => ({ gameId: "game", platformId: "snes" }) as RunnerActiveSession,
    prepareCheatsPanel: () => () => {},
    showToast: vi.fn(),
  } as unknown as CheatsDependencies);
  return { backEnd, cheats, readStored: () => stored };
}

test("each of several quick presses on one cheat means the opposite of the one before", async () => {
  const { cheats, readStored } = createCheats();
  await cheats.openCheatsPanel();
  const isOn = () => Boolean(cheats.store.getState().cheatSets[0]?.enabled);
  // The presses ask for on, off and on, as each reads what the one before has just shown.
  const presses = [1, 2, 3].map(() => cheats.toggleCheatSet("lives", !isOn()));
  expect(isOn()).toBe(true);
  await presses[0];
  // The second change, to off, is still to be answered here; its list must not show through
  // either.
  expect(isOn()).toBe(true);
  await Promise.all(presses);
  expect([isOn(), readStored()[0]?.enabled]).toEqual([true, true]);
});

test("a double click adds a typed cheat once", async () => {
  const { backEnd, cheats } = createCheats();
  cheats.setManualCheatInput("7E0DBE63");
  // The second call starts while the first one waits, and returns without asking the back end.
  await Promise.all([cheats.saveManualCheat(), cheats.saveManualCheat()]);
  expect(backEnd.saveManualCheatSet).toHaveBeenCalledOnce();
  expect(cheats.store.getState().cheatSets).toHaveLength(2);
});
