/*
 * Lays out a real folder tree, runs one clearing with a stubbed room and runner, and compares what
 * is left on disk.
 */
import path from "node:path";
import { createTestFolder, readFiles } from "@retrovane/node-kit/testing/test-files";
import { defaultDesktopNetplayStateSnapshot } from "@retrovane/shared/netplay";
import { expect, it } from "vitest";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { BorrowedGameData } from "./borrowed-game-data.ts";

// HERE belongs to the open room, RUNS to the running session, and GONE to neither.
it("clears what borrowed games have saved, unless they are played or launched", async () => {
  const kept = {
    "netplay-saves/snes9x/netplay-temp-HERE-01-abc/HERE-01/player-2/game.srm": "launched",
    "save-state-library/netplay-temp-GONE-01-abc/1/state.ss": "copy",
    "save-states/.netplay/netplay-temp-RUNS-01-abc/snes9x/slot-1.ss": "runs",
    "save-states/game/slot-1.ss": "own",
    "saves/snes9x/game/game.srm": "own",
  };
  // One GONE folder for each place that is searched: both save-state levels, and below a core's
  // folder in both kinds of save data.
  const folder = await createTestFolder({
    ...kept,
    "netplay-saves/snes9x/netplay-temp-GONE-01-abc/GONE-01/player-2/game.srm": "",
    "save-states/.netplay/netplay-temp-GONE-01-abc/snes9x/slot-1.ss": "",
    "save-states/netplay-temp-GONE-01-abc/autosave.ss": "",
    "saves/snes9x/netplay-temp-GONE-01-abc/game.srm": "",
  });
  // The save-state library is not among these paths, so the GONE copy in it survives.
  const paths = {
    coreNetplaySaveDataDirectoryPath: path.join(folder, "netplay-saves"),
    coreSaveDataDirectoryPath: path.join(folder, "saves"),
    saveStatesDirectoryPath: path.join(folder, "save-states"),
  };
  // The invite code alone protects nothing; the phase "connecting" below makes the room count as
  // active.
  const room = { ...defaultDesktopNetplayStateSnapshot, inviteCode: "HERE-01" };
  await new BorrowedGameData(
    { getPaths: () => paths } as DesktopManagedLibraryPathResolver,
    { getSnapshot: () => ({ ...room, phase: "connecting" }) },
    {
      // RUNS has another code than the room, so its session id alone keeps it.
      getStatusSnapshot: () => ({ activeSession: { gameId: "netplay-temp-RUNS-01-abc" } }) as never,
    },
  ).clear();
  // Compares the whole tree, so a file too many fails the test just like one too few.
  expect(await readFiles(folder)).toEqual(kept);
});
