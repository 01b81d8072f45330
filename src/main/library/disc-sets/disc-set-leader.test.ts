/*
 * Checks which disc stands for a multi-disc game after a deletion and a new import, and which
 * saves count as worth keeping. Each test gets its own folder with three small discs and a newly
 * started library. The helpers import discs, begin or end a session and put save files where the
 * library looks for them, so that a test can play out a user's steps in order.
 */
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import { beforeEach, describe, expect, it } from "vitest";
import { startTestLibrary, type TestLibrary, useUserDataFolder } from "../testing/test-library.ts";

let folder: string;
let library: TestLibrary;

beforeEach(async () => {
  folder = await createTestFolder();
  useUserDataFolder(path.join(folder, "user-data"));
  library = startTestLibrary();
  // Each sheet names its own image, and the images differ in content, so no two discs are equal.
  for (const number of [1, 2, 3]) {
    await writeFiles(folder, {
      [`Lake (Disc ${number}).cue`]: `FILE "${number}.bin" BINARY\n`,
      [`${number}.bin`]: `PLAYSTATION, disc ${number}`,
    });
  }
});

/**
 * Returns the first game of the library, which stands for the whole set once the discs are
 * grouped.
 */
async function addDiscs(...numbers: number[]): Promise<LibraryGame> {
  const { libraryGames } = await library.snapshotService.addImportedSourcePaths(
    numbers.map((number) => path.join(folder, `Lake (Disc ${number}).cue`)),
  );
  return libraryGames[0] as LibraryGame;
}

/**
 * An id reports a session of that game; null leaves `activeSession` null, which ends it.
 */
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
  // The first two rows lie on either side of the limit of 5 * 60 = 300 seconds. The third shows
  // that a state in a slot counts without any play time, whereas an autosave doesn't.
  it.each([
    { seconds: 299, state: "autosave", leads: false },
    { seconds: 300, state: "autosave", leads: true },
    { seconds: 0, state: "slot-1", leads: true },
  ])("leads if it is played: %o", async ({ leads, seconds, state }) => {
    const { id: formerId } = await addDiscs(1, 2, 3);
    // This memory card outlives the deletion, which gives the former leader a claim when it is
    // imported again.
    await save(`core-data/saves/beetle/${formerId}/card.mcr`);
    await library.snapshotService.deleteLibraryGame({ libraryGameId: formerId });

    const third = await addDiscs(3);
    // The new title names no disc, so the third disc has to find its set by its file name.
    await library.snapshotService.updateLibraryGameMetadata({
      ...third,
      libraryGameId: third.id,
      title: "My Lake",
    });
    await run(third.id);
    // The other discs arrive while the third is running. Detection holds back discs of a running
    // game, so the set is formed only after `run(null)`, when the play time is known.
    await addDiscs(1, 2);
    await save(`save-states/${third.id}/beetle/${state}.ss`);
    await library.playMetricsFile.addPlayedSeconds(third.id, seconds);
    await run(null);
    // One game with three discs is expected in each case. Title, play count and time stay those of
    // the third disc even where the former leader takes over.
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

  // `ID` in each path is replaced by the id of the imported game.
  it.each([
    ["doesn't count as played by the memory card that its core made", card, false],
    ["doesn't by an autosave", "save-states/ID/beetle/autosave.ss", false],
    ["does by a kept state", "save-state-library/ID/entry/state.ss", true],
  ])("%s", async (_name, file, expected) => {
    const game = await addDiscs(1);
    // The start is recorded without any seconds, so only the kind of file can decide.
    await library.playMetricsFile.recordSessionStarted(game.id, new Date());
    await save(file.replace("ID", game.id));
    const discs = await library.snapshotService.readSingleDiscs();
    const savedDiscs = await library.discSetFile.findSavedDiscs(discs);
    expect(savedDiscs.get(game.id)?.hasKeptSaves).toBe(expected);
  });

  it("keeps what it had saved before a deletion", async () => {
    const played = await addDiscs(1);
    // Ten hours, far above the limit, so the card counts as worth keeping before the deletion.
    await library.playMetricsFile.addPlayedSeconds(played.id, 36_000);
    await save(card.replace("ID", played.id));
    await library.snapshotService.deleteLibraryGame({ libraryGameId: played.id });
    // The disc gets its former id again, and this import must come before the new start: it is
    // here that its saves are noted as kept.
    await addDiscs(1);
    await library.playMetricsFile.recordSessionStarted(played.id, new Date());
    const discs = await library.snapshotService.readSingleDiscs();
    const savedDiscs = await library.discSetFile.findSavedDiscs(discs);
    // Without that note, a memory card and no play time would give false, as in the first case
    // above.
    expect(savedDiscs.get(played.id)?.hasKeptSaves).toBe(true);
  });
});
