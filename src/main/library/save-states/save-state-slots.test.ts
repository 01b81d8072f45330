/*
 * Runs the slot service on real files in a new user data folder for each test. The cases cover the
 * listing of empty slots, the comparison of a state's age with the game's saves, deletion across
 * the two folder layouts, and the refusal of bad ids. File times are set by hand, since the age
 * rule depends on them.
 */
import { readdir, utimes } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { SaveStateSlot, SaveStateSlotsRequest } from "@retrovane/shared/emulation";
import { app } from "electron";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopSaveStateSlotService } from "./save-state-slots.ts";

/**
 * Built once, before beforeEach sets userData, so the tests rely on the resolver looking that
 * folder up when it is used.
 */
const slots = new DesktopSaveStateSlotService(new DesktopManagedLibraryPathResolver());
const ofCore: SaveStateSlotsRequest = { coreId: "core", gameId: "game" };
const ofNetplay: SaveStateSlotsRequest = { ...ofCore, saveDataMode: "netplay" };
let folder: string;

beforeEach(async () => {
  const userData = await createTestFolder();
  app.setPath("userData", userData);
  folder = path.join(userData, "managed-library", "save-states");
});

// Puts the real Date.now back after the test that freezes it.
afterEach(() => vi.restoreAllMocks());

/** Where each filled slot's files are, and under which address its preview shows. */
function describeFilled(listed: SaveStateSlot[]): string[] {
  // A filled slot becomes one line, such as "slot-1: game/slot-1.ss, no preview".
  return listed
    .filter((slot) => slot.exists)
    .map(({ previewImageUrl, slotId, stateFilePath, updatedAt }) => {
      // A missing updatedAt parses to NaN, which fails this comparison.
      expect(Date.parse(updatedAt ?? "")).toBeGreaterThan(0);
      const preview = previewImageUrl?.replace("retrovane-state-preview://managed/", "");
      // Windows separators are replaced so that the expected paths hold on every platform.
      const statePath = path.relative(folder, stateFilePath ?? "").replaceAll(path.sep, "/");
      // The version at the end of the address varies with the file, so it is cut off before
      // comparing.
      return `${slotId}: ${statePath}, ${preview?.replace(/\?v=[\d.]+$/, "") ?? "no preview"}`;
    });
}

// Without a core, the states lie directly in the game's folder. Netplay has no quick save and
// lists its autosave first.
it.each([
  [
    ofCore,
    ["slot-1", "slot-2", "slot-3", "slot-4", "slot-5", "quick-save", "autosave"],
    "game/core",
  ],
  [
    { gameId: "game" },
    ["slot-1", "slot-2", "slot-3", "slot-4", "slot-5", "quick-save", "autosave"],
    "game",
  ],
  [
    ofNetplay,
    ["autosave", "slot-1", "slot-2", "slot-3", "slot-4", "slot-5"],
    ".netplay/game/core/netplay",
  ],
])("lists %j as empty slots and makes their folder", async (request, slotIds, directoryPath) => {
  const listed = await slots.listSaveStates(request);
  expect(listed.map(({ slotId }) => slotId)).toEqual(slotIds);
  expect(listed[0]).toEqual({
    exists: false,
    isOlderThanGameSave: false,
    previewImageUrl: null,
    slotId: slotIds[0],
    stateFilePath: null,
    updatedAt: null,
  });
  // readdir would throw if listing had not made the folder.
  expect(await readdir(path.join(folder, directoryPath))).toEqual([]);
});

// The margin is 10 seconds: a save 11 seconds later makes the state older, one 9 seconds later
// doesn't. A memory card in a subfolder counts, but the clock file and the copies under
// earlier-saves don't.
it.each([
  { isOlder: true, name: "battery.srm", seconds: 11 },
  { isOlder: false, name: "battery.srm", seconds: 9 },
  { isOlder: false, name: "battery.srm", seconds: 100_000_000 }, // by a clock that was ahead
  { isOlder: true, name: "cards/Memory card.mcr", seconds: 60 },
  { isOlder: false, name: "clock.rtc", seconds: 60 },
  { isOlder: false, name: "earlier-saves/copy/battery.srm", seconds: 60 },
])(
  "a state is older than $name written $seconds s later: $isOlder",
  async ({ isOlder, name, seconds }) => {
    const saves = path.join(folder, "../core-data/saves/core/game");
    await writeFiles(folder, { "game/core/autosave.ss": "" });
    await writeFiles(saves, { [name]: "" });
    // An hour back leaves room for saves that are later than the state and yet not in the future.
    const hourAgo = Date.now() / 1000 - 3600;
    // Writing a file renews its time, so the times are set after both files exist.
    await utimes(path.join(folder, "game/core/autosave.ss"), hourAgo, hourAgo);
    await utimes(path.join(saves, name), hourAgo + seconds, hourAgo + seconds);
    const autosave = (await slots.listSaveStates(ofCore)).find(({ exists }) => exists);
    expect(autosave?.isOlderThanGameSave).toBe(isOlder);
  },
);

it("a state from a clock that was ahead is older than what the game saved after it", async () => {
  const saves = path.join(folder, "../core-data/saves/core/game");
  await writeFiles(folder, { "game/core/autosave.ss": "" });
  await writeFiles(saves, { "battery.srm": "" });
  const now = Date.now();
  vi.spyOn(Date, "now").mockReturnValue(now);
  // File times keep fractions of a millisecond that Date.now() drops, so a file written just now
  // can seem slightly ahead. Half a millisecond must not make the save count as one from the
  // future.
  const justNow = (now + 0.5) / 1000;
  await utimes(path.join(saves, "battery.srm"), justNow, justNow);
  const tomorrow = now / 1000 + 24 * 3600;
  await utimes(path.join(folder, "game/core/autosave.ss"), tomorrow, tomorrow);
  const autosave = (await slots.listSaveStates(ofCore)).find(({ exists }) => exists);
  expect(autosave?.isOlderThanGameSave).toBe(true);
});

it("uncovers the state of an older version when the core's own is deleted", async () => {
  await writeFiles(folder, {
    "game/slot-1.ss": "",
    "game/slot-1.png": "",
    "game/core/slot-1.ss": "",
    "game/core/slot-1.png": "",
    ".netplay/game/core/netplay/slot-1.ss": "",
  });
  const slot = { ...ofCore, slotId: "slot-1" };
  // The awaits run in order, so each result shows what the step before it left. The first delete
  // removes only the core's files, the second the older ones, and neither touches the netplay
  // state.
  const steps = [
    await slots.listSaveStates(ofCore),
    await slots.deleteSaveState(slot),
    await slots.deleteSaveState(slot),
    await slots.listSaveStates(ofNetplay),
    await slots.deleteSaveState({ ...ofNetplay, slotId: "slot-1" }),
  ];
  expect(steps.map(describeFilled)).toEqual([
    ["slot-1: game/core/slot-1.ss, game/core/slot-1.png"],
    ["slot-1: game/slot-1.ss, game/slot-1.png"],
    [],
    ["slot-1: .netplay/game/core/netplay/slot-1.ss, no preview"],
    [],
  ]);
});

it.each([
  [{ gameId: ".." }, "Invalid save state identifier."],
  [{ gameId: "." }, "Invalid save state identifier."],
  [{ coreId: "", gameId: "game" }, "Invalid save state identifier."],
  [{ gameId: "game", slotId: "a/b" }, "Invalid save state identifier."],
  [{ gameId: "game", saveDataMode: "netplay" }, "Netplay save states require a core."],
] as const)("refuses %j", async (request, message) => {
  // The case is spread last so that it can replace the default slotId. The netplay case has valid
  // ids and so gets as far as the core check.
  await expect(slots.deleteSaveState({ slotId: "slot-1", ...request })).rejects.toThrow(message);
});
