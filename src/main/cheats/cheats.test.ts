/*
 * Checks cheats from the service down to the JSON on disk, with real cheat files and running-game
 * logic but a faked catalogue, library, settings and runner. The fakes read variables that a test
 * can change midway, such as the active session. Building the services anew over the same folder
 * shows what was really stored, as nothing held in memory carries over.
 */
import { createTestFolder, readFiles, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { CheatSet } from "@retrovane/shared/cheats";
import {
  type DesktopAppSettingsSnapshot,
  defaultDesktopAppSettingsSnapshot,
} from "@retrovane/shared/settings";
import { app } from "electron";
import { beforeEach, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { DesktopRemoteCheatCatalogClient } from "./cheat-catalog-client.ts";
import { DesktopCheatService } from "./cheat-service.ts";
import { type CheatImportOption, DesktopCheatSetFile } from "./cheat-set-file.ts";
import { RunningGameCheats } from "./running-cheats.ts";

const game = { id: "game", systemId: "nes" };
const manual = { enabled: true, gameId: "game", platformId: "nes", type: "LIBRETRO" } as const;
const option = (name: string, ...lines: string[]): CheatImportOption => ({
  enabledBySource: true,
  lines,
  name,
  type: "LIBRETRO",
});

let folder: string;
let catalog: CheatImportOption[];
let activeSession: { coreId: string; gameId: string; sessionId: string } | null;
let settings: DesktopAppSettingsSnapshot;
/**
 * Records what would be sent to the running game, so the tests can look at the last call.
 */
const syncCheats = vi.fn(async (_sent: { cheatSets: CheatSet[]; sessionId: string }) => {});

beforeEach(async () => {
  // Clears the recorded calls, which would otherwise carry over from the test before.
  syncCheats.mockClear();
  folder = await createTestFolder();
  app.setPath("userData", folder);
  activeSession = null;
  // A copy, because tests switch settings in place and would otherwise change the shared defaults.
  settings = structuredClone(defaultDesktopAppSettingsSnapshot);
});

function createCheats() {
  const file = new DesktopCheatSetFile(new DesktopManagedLibraryPathResolver());
  // The same file object goes to both the running cheats and the service, so the two work on the
  // same stored sets.
  const runningCheats = new RunningGameCheats(file, {
    getStatusSnapshot: () => ({ activeSession }),
    syncCheats,
  } as unknown as RunnerProcessManager);
  const cheats = new DesktopCheatService(
    file,
    { loadCandidate: async () => catalog } as unknown as DesktopRemoteCheatCatalogClient,
    runningCheats,
    { getSnapshot: async () => ({ libraryGames: [game] }) } as never,
    { getSettings: async () => settings },
  );
  return { cheats, runningCheats };
}

/**
 * Leaves out ids and times, which differ from run to run, so that whole lists can be compared.
 */
const describe = (sets: readonly CheatSet[]) =>
  sets.map(({ enabled, lines, name }) => [name, enabled, ...lines]);

it("imports what the catalogue has once, and keeps what the user typed", async () => {
  const { cheats } = createCheats();
  await cheats.saveManualCheatSet({ ...manual, input: "AAA", name: " " });
  // The second option differs from the first in case and spaces alone, and the third has no lines,
  // so one of the three is added. The typed set has the same code but another source and name, and
  // stays.
  catalog = [option("Lives", "AAA"), option(" LIVES ", "AAA "), option("Empty")];
  expect(describe(await cheats.importCheatCandidate("game", "42"))).toEqual([
    ["Manual Cheat", true, "AAA"],
    ["Lives", false, "AAA"],
  ]);
  // A new service finds the import on disk and adds nothing, which leaves the typed set and
  // "Lives".
  expect(await createCheats().cheats.importCheatCandidate("game", "42")).toHaveLength(2);

  settings.services.cheatsEnabled = false;
  await expect(cheats.importCheatCandidate("game", "42")).rejects.toThrow("disabled in Settings");
  await expect(cheats.saveManualCheatSet({ ...manual, input: " ", name: "" })).rejects.toThrow(
    "Enter at least one valid cheat line.",
  );
  await expect(cheats.listCheatSets("../other")).rejects.toThrow("not valid");
});

it("keeps changes that are made at once, also in a file of an older version", async () => {
  const stored = {
    createdAt: "t",
    name: "Old",
    platformId: "nes",
    type: "LIBRETRO",
    updatedAt: "t",
  };
  // The bare list is the older form. In the first set the text "true" is read as off and the 5 is
  // dropped; the third has no code left and disappears.
  const sets = [
    { ...stored, enabled: "true", id: "a", lines: [" A ", 5], source: "manual" },
    { ...stored, enabled: true, id: "b", lines: ["B"], source: "server" },
    { ...stored, enabled: true, id: "c", lines: [" "], source: "server" },
  ];
  await writeFiles(folder, { "managed-library/cheats/game/cheats.json": JSON.stringify(sets) });
  const { cheats } = createCheats();
  // Both updates start before either is finished. If one overwrote the other, "A" would still be
  // off or "B" still on.
  await Promise.all([
    cheats.updateCheatSet({ cheatSetId: "a", enabled: true, gameId: "game" }),
    cheats.updateCheatSet({ cheatSetId: "b", enabled: false, gameId: "game" }),
  ]);
  expect(describe(await createCheats().cheats.listCheatSets("game"))).toEqual([
    ["Old", true, "A"],
    ["Old", false, "B"],
  ]);
});

it("holds cheats back at the start, each until the user switches it on", async () => {
  const { cheats, runningCheats } = createCheats();
  await cheats.saveManualCheatSet({ ...manual, input: "AAA", name: "First" });
  const [, second] = await cheats.saveManualCheatSet({ ...manual, input: "BBB", name: "Second" });
  const before = await readFiles(folder);
  // Both sets were saved without an active session, so there was no game to send them to.
  expect(syncCheats).not.toHaveBeenCalled();

  activeSession = { coreId: "fceumm", gameId: "game", sessionId: "one" };
  settings.gameplay.appliedCheatsStartEnabled = false;
  await runningCheats.syncAtStart("game", settings);
  const allOff = [
    ["First", false, "AAA"],
    ["Second", false, "BBB"],
  ];
  expect(describe(syncCheats.mock.lastCall?.[0].cheatSets ?? [])).toEqual(allOff);
  expect(describe(await cheats.listCheatSets("game"))).toEqual(allOff);
  // Holding back is a matter of the session: the stored files keep both cheats on.
  expect(await readFiles(folder)).toEqual(before);

  // The file already has this cheat as on, so the update changes what is sent by ending the hold
  // on it. The first cheat stays held.
  await cheats.updateCheatSet({ cheatSetId: second?.id ?? "", enabled: true, gameId: "game" });
  expect(describe(syncCheats.mock.lastCall?.[0].cheatSets ?? [])).toEqual([
    ["First", false, "AAA"],
    ["Second", true, "BBB"],
  ]);
  // With the session over nothing is held back, and the list shows the stored values again.
  activeSession = null;
  expect((await cheats.listCheatSets("game")).map(({ enabled }) => enabled)).toEqual([true, true]);
});
