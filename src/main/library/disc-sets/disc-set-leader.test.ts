import { utimes } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import { beforeEach, describe, expect, it } from "vitest";
import { startTestLibrary, type TestLibrary, useUserDataFolder } from "../testing/test-library.ts";
import { isPlayed } from "./disc-set-leader.ts";
import { withSavedPlay } from "./saved-games.ts";

let folder: string;
let library: TestLibrary;

beforeEach(async () => {
  folder = await createTestFolder();
  useUserDataFolder(path.join(folder, "user-data"));
  library = startTestLibrary();
  for (const number of [1, 2, 3]) {
    await writeFiles(folder, {
      [`Lake (Disc ${number}).cue`]: `FILE "${number}.bin" BINARY\n`,
      [`${number}.bin`]: `PLAYSTATION, disc ${number}`,
    });
  }
});

async function addDiscs(...numbers: number[]): Promise<LibraryGame> {
  const { libraryGames } = await library.snapshotService.addImportedSourcePaths(
    numbers.map((number) => path.join(folder, `Lake (Disc ${number}).cue`)),
  );
  return libraryGames[0] as LibraryGame;
}

const run = (gameId: string | null) =>
  library.playMetricsTracker.handleRunnerStatusSnapshot({
    activeSession: gameId && { gameId, runState: "paused", sessionId: "1" },
  } as RunnerStatusSnapshot);

const save = (...names: string[]) =>
  writeFiles(
    library.paths.rootDirectoryPath,
    Object.fromEntries(names.map((name) => [name, "saved"])),
  );

describe("after a deletion, the disc that is started first", () => {
  it.each([
    { seconds: 299, state: "autosave", leads: false },
    { seconds: 300, state: "autosave", leads: true },
    { seconds: 0, state: "slot-1", leads: true },
  ])("leads if it is played: %o", async ({ leads, seconds, state }) => {
    const { id: formerId } = await addDiscs(1, 2, 3);
    await save(`core-data/saves/beetle/${formerId}/card.mcr`);
    await library.snapshotService.deleteLibraryGame({ libraryGameId: formerId });

    const third = await addDiscs(3);
    await library.snapshotService.updateLibraryGameMetadata({
      ...third,
      libraryGameId: third.id,
      title: "My Lake",
    });
    await run(third.id);
    await addDiscs(1, 2);
    await save(`save-states/${third.id}/beetle/${state}.ss`);
    await library.playMetricsFile.addPlayedSeconds(third.id, seconds);
    await run(null);
    expect((await library.snapshotService.getSnapshot()).libraryGames).toMatchObject([
      {
        discSet: { discCount: 3 },
        id: leads ? third.id : formerId,
        playMetrics: { playCount: 1, secondsPlayed: seconds },
        title: "My Lake",
      },
    ]);
  });
});

describe("a disc that was opened for a moment", () => {
  const card = "core-data/saves/beetle/ID/card.mcr";
  const begun = "core-data/saves/beetle/ID/core.txt";

  it.each([
    ["counts as played by the saves of another evening", { [begun]: 10, [card]: 20 }, true],
    ["doesn't by the memory card that its core made", { [begun]: 10, [card]: 10 }, false],
    ["doesn't by one that goes on under another name", { [begun]: 10, [card]: -16_800 }, false],
    ["doesn't by an autosave", { "save-states/ID/beetle/autosave.ss": 20 }, false],
    ["does by a kept state", { "save-state-library/ID/entry/state.ss": 20 }, true],
  ])("%s", async (_name, days, expected) => {
    const game = await addDiscs(1);
    await library.playMetricsFile.recordSessionStarted(game.id, new Date());
    for (const [name, day] of Object.entries(days)) {
      const file = name.replace("ID", game.id);
      await save(file);
      const time = new Date(2026, 1, day);
      await utimes(path.join(library.paths.rootDirectoryPath, file), time, time);
    }
    const discs = await library.snapshotService.readSingleDiscs();
    const [disc] = await withSavedPlay(discs, library.paths);
    expect(disc && isPlayed(disc)).toBe(expected);
  });
});
