/*
 * Checks the settings dialog of a single game: title, cover, console, discs and deletion. Games
 * are imported through the desktop interface of the page, changed in the dialog, and then read
 * back from the library, from the files on disk or from the command that the fake runner received.
 * The tests depend on which changes are stored at once and which wait for "Save Changes".
 */
import { access, readdir, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import type { LoadRomPayload } from "@retrovane/shared/emulation";
import { beforeEach, expect, test } from "vitest";
import { writeTestGame } from "../fixtures/games/build.ts";
import {
  chooseGame,
  chooseOption,
  closeGame,
  pressButton,
  waitForSession,
  waitUntil,
} from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

const coverPath = path.join(import.meta.dirname, "..", "..", "build", "icon.png");

/**
 * Serves as the restart in the first test too, which shows what was really stored.
 */
const start = () => application.start({ fakeRunner: "" });

beforeEach(start);

async function importGames(...filePaths: string[]): Promise<void> {
  await application.page.evaluate(
    (importedSourcePaths) =>
      window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths }),
    filePaths,
  );
}

async function openSettings(title: string): Promise<void> {
  await pressButton(application.page, `Open ROM actions for ${title}`);
  await pressButton(application.page, "ROM Settings");
  await application.page.waitForSelector("[role='dialog'] [aria-label='ROM title']");
}

/**
 * Gives the first game only, which is enough where a test imports just one, and undefined when the
 * library is empty.
 */
const readGame = () =>
  application.page.evaluate(async () => {
    const { libraryGames } = await window.retrovaneDesktop.getLibrarySnapshot();
    return libraryGames[0];
  });

/**
 * Counts the modal dialogs that are open, as a confirmation lies on top of the settings and leaves
 * them open.
 */
const waitForDialogs = (count: number) =>
  expect
    .poll(() => application.page.$$eval("[aria-modal='true']", (dialogs) => dialogs.length))
    .toBe(count);

test("keeps a new title, and a cover that arrives behind the open dialog", async () => {
  await importGames(await writeTestGame("game-boy.gb", application.folder));
  await openSettings("game boy");
  const { page } = application;
  await page.locator("[aria-label='ROM title']").fill("Moss Kingdom");
  // The dialog was opened before and knows nothing of this cover. Saving the title from it must
  // not put the old game without a cover back.
  await page.evaluate(async (sourceFilePath) => {
    const desktop = window.retrovaneDesktop;
    const [game] = (await desktop.getLibrarySnapshot()).libraryGames;
    if (!game) throw new Error("The game is missing.");
    const libraryGameId = game.id;
    const cover = await desktop.importArtworkAsset({ libraryGameId, sourceFilePath });
    await desktop.updateLibraryGameMetadata({ ...game, ...cover, libraryGameId });
  }, coverPath);
  await pressButton(page, "Save Changes");
  await waitForDialogs(0);

  await openSettings("Moss Kingdom");
  await chooseOption(application.page, "Console", "Nintendo 64");
  // The console is stored as soon as it is chosen, and the graphics choices below depend on it.
  await page.waitForSelector("::-p-text(System saved.)");
  await chooseOption(application.page, "3D graphics override", "Sharp");
  await page.waitForSelector("::-p-text(This game launches with Sharp)");
  await pressButton(page, "Puzzle");
  await pressButton(page, "Save Changes");
  await waitForDialogs(0);

  await start();
  expect(await readGame()).toMatchObject({
    coverAssetUrl: expect.stringMatching(/^retrovane-artwork:/),
    genreTags: ["puzzle"],
    launchPreferences: { graphicsProfile: "sharp" },
    systemId: "n64",
    title: "Moss Kingdom",
  });
});

test("takes a cover from a picked file", async () => {
  await importGames(await writeTestGame("game-boy.gb", application.folder));
  await openSettings("game boy");
  const { page } = application;
  // The wait has to begin before the click, or the file chooser could open unnoticed.
  const [chooser] = await Promise.all([page.waitForFileChooser(), pressButton(page, "Upload")]);
  await chooser.accept([coverPath]);
  await page.waitForSelector("[role='dialog'] img[src^='retrovane-artwork:']");
});

test("starts a game of several discs with the chosen one", async () => {
  const names = ["Night Train", "Harbour Lights", "Cedar Line"];
  const filePaths = names.map((name) => path.join(application.folder, `${name}.chd`));
  // Each file holds its own path, so that no two discs have the same content.
  await Promise.all(filePaths.map((filePath) => writeFile(filePath, filePath)));
  await importGames(...filePaths);
  const { page } = application;
  await openSettings("Night Train");
  // The game itself is the first disc, so attaching the other two gives 2 and then 3.
  for (const count of [2, 3]) {
    await pressButton(page, "Add Disc");
    await pressButton(page, "Attach");
    await page.waitForSelector(`::-p-text(${count} discs)`);
  }
  await pressButton(page, "Move Disc 3 up");
  // Harbour Lights was attached last and has now changed places with Cedar Line, which makes the
  // order Night Train, Harbour Lights, Cedar Line. Disc 3 is therefore Cedar Line in the next
  // step.
  await waitUntil(page, () =>
    /Disc 2\s*Harbour Lights/.test(document.querySelector("[role='dialog']")?.textContent ?? ""),
  );
  await pressButton(page, "Use Disc 3 as boot disc");
  await page.waitForSelector("[aria-label='Use Disc 3 as boot disc']:disabled");
  // Discs are stored as they are changed, so cancelling the dialog doesn't undo them.
  await pressButton(page, "Cancel");
  await chooseGame(page, "Night Train");
  await waitForSession(page);

  const { payload } = (await application.readRunnerCommands()).find(
    ({ name }) => name === "loadRom",
  ) as { payload: LoadRomPayload };
  // A game of several discs reaches the runner as a playlist file with one disc per line. Any
  // other kind of source leaves no path, and reading it then fails the test.
  const playlistPath = payload.source.kind === "file" ? payload.source.filePath : "";
  const discs = (await readFile(playlistPath, "utf8")).trim().split("\n");
  // The boot disc comes first and the others follow in their own order.
  expect(discs.map((disc) => path.parse(disc).name)).toEqual([
    "Cedar Line",
    "Night Train",
    "Harbour Lights",
  ]);
});

test("deletes a game with its save states, once that is confirmed", async () => {
  const filePath = await writeTestGame("game-boy.gb", application.folder);
  await importGames(filePath);
  const { page } = application;
  await chooseGame(page, "game boy");
  const { sessionId } = await waitForSession(page);
  await page.evaluate(
    (session) => window.retrovaneDesktop.saveState({ ...session, slotId: "slot-1" }),
    { sessionId },
  );
  await closeGame(page);
  const saveStates = path.join(
    application.profileFolder,
    "user-data",
    "managed-library",
    "save-states",
  );
  // Makes sure there is a save state to delete, as the empty folder at the end would prove nothing
  // otherwise.
  expect(await readdir(saveStates)).toHaveLength(1);

  await openSettings("game boy");
  await pressButton(page, "Delete ROM");
  await page.waitForSelector("::-p-text(save states)");
  await waitForDialogs(2);
  // Escape may close only the confirmation: the settings stay open and the game is kept.
  await page.keyboard.press("Escape");
  await waitForDialogs(1);
  await pressButton(page, "Delete ROM");
  await waitForDialogs(2);
  // Both dialogs have a button of this name. The last one in the page belongs to the confirmation,
  // while the first would only ask again.
  await page.locator("::-p-xpath((//button[normalize-space()='Delete ROM'])[last()])").click();
  await waitForDialogs(0);
  expect(await readGame()).toBeUndefined();
  expect(await readdir(saveStates)).toEqual([]);
  // Rejects if the file is gone: deleting a game from the library leaves the imported original in
  // its place.
  await access(filePath);
});
