/*
 * Tests that a backup carries games, in-game saves and memory cards from one profile to another,
 * through a file or through Dropbox as played by the local services. All tests share one
 * application helper, and the profile name given to each start decides whose library is open.
 * Games are mostly added through the desktop interface of the page, while backups are imported
 * through the settings as a user would. Sessions of the disc game use a fake runner, whose
 * recorded commands show which game and folders it was given.
 */
import { randomBytes } from "node:crypto";
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import type { RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import { expect, test } from "vitest";
import type { RunningApplication } from "../application.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { pressA, waitForPicture } from "./game-picture.ts";
import { chooseGame, chooseOption, closeGame, pressButton, waitForSession } from "./playing.ts";
import { openKeyring, writeTestPrograms } from "./test-programs.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

async function addGames({ page }: RunningApplication, filePaths: string[]): Promise<void> {
  // Calls the desktop interface directly, so no file dialog has to be answered.
  await page.evaluate(
    (importedSourcePaths) =>
      window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths }),
    filePaths,
  );
}

async function openBackups({ page }: RunningApplication): Promise<void> {
  await pressButton(page, "Settings");
  await page.locator('nav[aria-label="Settings"] ::-p-text(Backups)').click();
}

/**
 * A part of the message is enough, which lets callers leave out an ending that varies. The text
 * goes into the selector unescaped, so an unbalanced parenthesis in it would break the selector.
 */
const waitForMessage = ({ page }: RunningApplication, message: string) =>
  page.waitForSelector(`[aria-modal="true"] [role="status"]::-p-text(${message})`);

/** A game so large that a backup of it takes a moment. */
async function addLargeGame(profile: string, byteLength: number): Promise<string> {
  const id = randomBytes(20).toString("hex");
  const gamePath = path.join(
    application.profileRoot,
    profile,
    "user-data",
    "managed-library",
    "roms",
    id,
  );
  await mkdir(gamePath, { recursive: true });
  const filePath = path.join(gamePath, "Night Train.gba");
  // Random bytes hardly compress, so the backup has to carry the full length.
  await writeFile(filePath, randomBytes(byteLength));
  return filePath;
}

async function writeDiscs(): Promise<string[]> {
  const discs = [1, 2].map((number) => path.join(application.folder, `Sea (Disc ${number}).cue`));
  for (const [index, sheetPath] of discs.entries()) {
    const track = `Sea ${index}.bin`;
    // The sheet names its track without a folder, so both must lie side by side. Sheets count from
    // 1 and tracks from 0: "Sea (Disc 1).cue" points to "Sea 0.bin". The tracks differ in content,
    // so the discs can't pass for duplicates of each other.
    await writeFile(sheetPath, `FILE "${track}" BINARY\n  TRACK 01 MODE2/2352\n`);
    await writeFile(path.join(application.folder, track), `PLAYSTATION, disc ${index}`);
  }
  return discs;
}

/** With the fake runner: what it is told to play. */
async function loadSea(profile: string, hasAutosave: boolean): Promise<RunnerLoadRomPayload> {
  const { page } = await application.start({ fakeRunner: "", profile });
  await chooseGame(page, "Sea");
  // Once Sea has been played in a profile, or its play has been imported, the application asks how
  // to start, and no session begins until that is answered. Pass false for the first play in a
  // profile and true after that.
  if (hasAutosave) await pressButton(page, "Start Fresh");
  await waitForSession(page);
  const commands = await application.readRunnerCommands();
  await closeGame(page);
  // The newest loadRom counts, in case the record holds earlier ones.
  return commands.findLast(({ name }) => name === "loadRom")?.payload as RunnerLoadRomPayload;
}

test("moves to another computer what was played, and plays on meanwhile", async () => {
  const discs = await writeDiscs();
  const importedSourcePaths = [await writeTestGame("game-boy.gb", application.folder), ...discs];
  await addLargeGame("old", 300_000_000);
  const first = await application.start({ profile: "old" });
  await addGames(first, importedSourcePaths);
  const { runtimeDirectoryPaths } = await loadSea("old", false);
  await mkdir(runtimeDirectoryPaths.saveDirectoryPath, { recursive: true });
  // The fake runner plays nothing, so the test itself puts a memory card where the runner was told
  // to keep saves.
  await writeFile(path.join(runtimeDirectoryPaths.saveDirectoryPath, "card.mcr"), "memory card");

  // Started without the fake runner this time, since the steps below need a game that really draws
  // and reacts.
  const { page } = await application.start({ profile: "old" });
  await chooseGame(page, "game boy");
  await waitForPicture(page);
  await pressA(page);
  await waitForPicture(page, ({ presses }) => presses === 1);
  await closeGame(page);
  await chooseGame(page, "game boy");
  await pressButton(page, "Start Fresh");
  // The press must outlast both closing and Start Fresh, so the picture has to show 1 again and
  // not 0.
  await waitForPicture(page, ({ presses }) => presses === 1);
  const backupPath = path.join(application.folder, "All.rvbackup");
  await application.answerDialogs([backupPath]);
  // Deliberately not awaited here: the export runs in the page while the test presses a button
  // below, and its result is collected afterwards.
  const exported = page.evaluate(async () => {
    const shown = new Set<string>();
    let isWritten = false;
    const stop = window.retrovaneDesktop.onDesktopBackupProgressChanged(({ phase }) => {
      isWritten = phase === "writing";
    });
    const look = () => {
      const canvas = document.querySelector("canvas");
      // Only pictures seen during the writing phase count. The set keeps different ones, so a game
      // that stands still adds a single entry however many frames pass.
      if (canvas && isWritten) shown.add(canvas.toDataURL());
      frame = requestAnimationFrame(look);
    };
    // Holds the latest request, which look renews each time; that is the one to cancel when the
    // export is done.
    let frame = requestAnimationFrame(look);
    const { summary } = await window.retrovaneDesktop.exportDesktopBackup({
      categories: {},
      romScope: { kind: "allSystems" },
    });
    cancelAnimationFrame(frame);
    stop();
    return { gameCount: summary?.gameCount, pictureCount: shown.size };
  });
  await pressA(page);
  await waitForPicture(page, ({ presses }) => presses === 2);
  const { gameCount, pictureCount } = await exported;
  // The large game, the Game Boy game and the two discs, each counted by itself: 1 + 1 + 2.
  expect(gameCount).toBe(4);
  expect(pictureCount).toBeGreaterThan(3); // its square moves with each
  await closeGame(page);

  const fresh = await application.start({ profile: "new" });
  await openBackups(fresh);
  await application.answerDialogs([backupPath]);
  await pressButton(fresh.page, "Choose");
  await waitForMessage(fresh, "Previewed 4 games.");
  await pressButton(fresh.page, "Import");
  await waitForMessage(fresh, "Imported 4 games; skipped 0 duplicates");
  await fresh.page.keyboard.press("Escape");
  await chooseGame(fresh.page, "game boy");
  await pressButton(fresh.page, "Start Fresh");
  // The second press fell into the export, so the backup may hold one press or two. Both are
  // right; only 0 would mean that the save was lost.
  await waitForPicture(fresh.page, ({ presses }) => presses > 0);
  await closeGame(fresh.page);

  const sea = await loadSea("new", true);
  // Two discs reach the runner as one playlist with a sheet on each line. Any other kind of source
  // gives an empty text, which fails the comparison of names below.
  const playlist = sea.source.kind === "file" ? await readFile(sea.source.filePath, "utf8") : "";
  const sheets = playlist.trim().split("\n");
  // Only the names are compared, as the new profile keeps its copies in a folder of its own.
  expect(sheets.map((sheetPath) => path.basename(sheetPath))).toEqual(
    discs.map((sheetPath) => path.basename(sheetPath)),
  );
  // Reading rejects if a sheet that the playlist names is not there.
  for (const sheetPath of sheets) await readFile(sheetPath);
  const { saveDirectoryPath } = sea.runtimeDirectoryPaths;
  expect(await readFile(path.join(saveDirectoryPath, "card.mcr"), "utf8")).toBe("memory card");
});

test("a game on discs goes on from a backup, or from what was played here until the user decides", async () => {
  const [firstDisc = "", secondDisc = ""] = await writeDiscs();
  await application.start({ profile: "old" });
  // The second disc is added and played alone before the first one joins it, so the game's id and
  // its memory card come from disc 2. A profile that gets both discs at once arrives at another
  // id, and the import has to bring the two together.
  await addGames(application.running, [secondDisc]);
  const { gameId, runtimeDirectoryPaths } = await loadSea("old", false);
  await mkdir(runtimeDirectoryPaths.saveDirectoryPath, { recursive: true });
  await writeFile(path.join(runtimeDirectoryPaths.saveDirectoryPath, "card.mcr"), "memory card");
  await addGames(application.running, [firstDisc]);
  const backupPath = path.join(application.folder, "All.rvbackup");
  await application.answerDialogs([backupPath]);
  await application.page.evaluate(() =>
    window.retrovaneDesktop.exportDesktopBackup({
      categories: {},
      romScope: { kind: "allSystems" },
    }),
  );

  // Both profiles have opened Sea, but only "played" also holds a saved state. That is the case
  // where the import may not replace anything unasked.
  for (const profile of ["opened", "played"]) {
    await application.start({ profile });
    await addGames(application.running, [firstDisc, secondDisc]);
    expect((await loadSea(profile, false)).gameId).not.toBe(gameId);
    const { page } = application;
    if (profile === "played") {
      await chooseGame(page, "Sea");
      await pressButton(page, "Start Fresh");
      const { sessionId } = await waitForSession(page);
      await page.evaluate(
        (id) => window.retrovaneDesktop.saveState({ sessionId: id, slotId: "slot-1" }),
        sessionId,
      );
      await closeGame(page);
    }
    await openBackups(application.running);
    await application.answerDialogs([backupPath]);
    await pressButton(page, "Choose");
    await waitForMessage(application.running, "Previewed 2 games.");
    if (profile === "played") {
      await pressButton(page, "Import");
      // The first import leaves the local play in place and reports the conflict. Choosing to
      // overwrite and importing again settles it.
      await waitForMessage(application.running, "1 in-game saves of the backup were set aside.");
      await page.locator('[aria-label="Overwrite Sea saves of Disc 2"]').click();
    }
    await pressButton(page, "Import");
    // Both discs are already in the library, so 0 games are imported. The second condition keeps
    // the message of the earlier import, which still mentions saves set aside, from being taken
    // for the new one.
    await page.waitForSelector(
      '::-p-xpath(//*[@role="status"][contains(., "Imported 0 games") and not(contains(., "set aside"))])',
    );

    const sea = await loadSea(profile, true);
    // After the import, Sea goes by the id that it had in the old profile, and the memory card is
    // found under it.
    expect(sea.gameId).toBe(gameId);
    const cardPath = path.join(sea.runtimeDirectoryPaths.saveDirectoryPath, "card.mcr");
    expect(await readFile(cardPath, "utf8")).toBe("memory card");
  }
});

test.runIf(process.platform === "linux")(
  "backs up to Dropbox and brings it back, with no token to be read on the disk",
  async () => {
    const services = await startLocalServices();
    const programs = path.join(application.folder, "programs");
    const environment = { ...services.environment, ...(await writeTestPrograms(programs)) };
    await openKeyring(programs);
    const gamePath = await addLargeGame("old", 130 * 1024 * 1024);
    const first = await application.start({ environment, profile: "old" });
    try {
      await openBackups(first);
      await pressButton(first.page, "Connect");
      await waitForMessage(first, "Dropbox connected.");
      await expectNoTokenOnDisk(services);
      await pressButton(first.page, "Library Archive");
      await chooseOption(first.page, "Export to", "Dropbox");
      await pressButton(first.page, "Export");
      await waitForMessage(first, "Backup completed. Uploaded Retrovane Backup");
      await expectNoTokenOnDisk(services);

      const second = await application.start({ environment, profile: "old" });
      // With the game still in the library, the import would skip it as a duplicate and prove
      // nothing.
      await second.page.evaluate(async () => {
        const [game] = (await window.retrovaneDesktop.getLibrarySnapshot()).libraryGames;
        await window.retrovaneDesktop.deleteLibraryGame({ libraryGameId: game?.id ?? "" });
      });
      await openBackups(second);
      await chooseOption(second.page, "Import from", "Dropbox");
      await pressButton(second.page, "Preview");
      await waitForMessage(second, "Previewed 1 games.");
      await pressButton(second.page, "Import");
      await waitForMessage(second, "Imported 1 games; skipped 0 duplicates");
      // The game must be back at its old path with its full length, 136,314,880 bytes.
      expect((await readFile(gamePath)).length).toBe(130 * 1024 * 1024);

      // Taken before disconnecting, because the service must list no tokens afterwards. The old
      // ones are then looked for once more.
      const tokens = await expectNoTokenOnDisk(services);
      await pressButton(second.page, "Disconnect");
      await waitForMessage(second, "Dropbox disconnected.");
      expect(services.dropboxAccounts.tokens).toEqual([]);
      await expectNotOnDisk(tokens);
    } finally {
      await application.stop();
      await services.stop();
    }
  },
);

async function expectNoTokenOnDisk({ dropboxAccounts }: LocalServices): Promise<string[]> {
  const { tokens } = dropboxAccounts;
  // Without tokens the search would find nothing and pass, so there must be at least two to look
  // for.
  expect(tokens.length).toBeGreaterThan(1);
  await expectNotOnDisk(tokens);
  return tokens;
}

async function expectNotOnDisk(texts: string[]): Promise<void> {
  const entries = await readdir(application.profileRoot, { recursive: true, withFileTypes: true });
  for (const entry of entries.filter((each) => each.isFile())) {
    const filePath = path.join(entry.parentPath, entry.name);
    // The application may still be running, so a file can vanish between listing and reading; it
    // then counts as empty.
    const content = await readFile(filePath).catch(() => Buffer.alloc(0));
    // Each text found is replaced by the path of the file, so a failure tells where a token lies
    // without printing it.
    expect(texts.filter((text) => content.includes(text)).map(() => filePath)).toEqual([]);
  }
}
