/*
 * Drives the desktop application through its page as a user would: importing by dialog and by
 * drop, searching, sorting, playing, retrying and closing. The tests share one application handle
 * but start it themselves, because some need files, dialog answers or services in place
 * beforehand. Starting again inside a test yields a new page, so the old `page` must be replaced.
 * Helpers read titles and counts from the page's labels, and most checks poll, since the interface
 * changes some time after an action.
 */
import { mkdir, readdir, rm, symlink, writeFile } from "node:fs/promises";
import path from "node:path";
import { startLocalServices } from "@retrovane/local-services";
import type { Page } from "puppeteer-core";
import { expect, test } from "vitest";
import { writeTestGame } from "../fixtures/games/build.ts";
import { waitForPicture } from "./game-picture.ts";
import { chooseGame, closeGame, pressButton, waitForSession } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

/**
 * Sends the drag through the DevTools protocol, which lets it carry real file paths; a script
 * inside the page can't give a drop those. The drop lands at a fixed point of the page, 600 by
 * 400, so whatever takes files must lie there.
 */
async function dropFiles(page: Page, ...files: string[]): Promise<void> {
  const session = await page.createCDPSession();
  const data = { dragOperationsMask: 1, files, items: [] };
  // The order is that of a real drag: the page has to see the files enter and hover before they
  // are dropped.
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { data, type, x: 600, y: 400 });
  }
  await session.detach();
}

/**
 * Titles come in document order, so comparing the whole array checks the sorting as well as the
 * content. "Play nes" gives "nes".
 */
const listTitles = (page: Page) =>
  page.$$eval("main [aria-label^='Play ']", (buttons) =>
    buttons.map((button) => button.getAttribute("aria-label")?.slice("Play ".length)),
  );

/** The number beside a filter of the sidebar. */
const countOf = (page: Page, filter: string) =>
  page.$$eval(
    "aside button, nav button",
    (buttons, name) =>
      Number(
        buttons
          .find((button) => button.textContent?.startsWith(name))
          ?.textContent?.slice(name.length),
      ),
    filter,
  );

test("welcomes a new user, takes games, and keeps how they are sorted", async () => {
  const { folder } = application;
  const gameBoyPath = await writeTestGame("game-boy.gb", folder);
  // Queued before the start, so that the answer is there when the welcome dialog's button opens
  // the file dialog.
  await application.answerDialogs([gameBoyPath]);
  let { page } = await application.start({
    awaits: "[role='dialog']",
  });
  await pressButton(page, "Import Games");
  await page.waitForSelector("[aria-label='Play game boy']");
  // Two answers for the two calls below: an empty choice, which counts as cancelled, and then the
  // file that is already in the library.
  await application.answerDialogs([], [gameBoyPath]);
  const addGames = () => page.evaluate(() => window.retrovaneDesktop.addImportedSources());
  // The awaits run from left to right, so the first call takes the empty answer. Swapping them
  // would swap the expected values.
  expect([(await addGames()).isCancelled, (await addGames()).isCancelled]).toEqual([true, false]);

  // The link and its target differ in name and folder. The title expected below is "advance",
  // which comes from the link and not from the file it points to.
  const link = path.join(folder, "advance.gba");
  await symlink(await writeTestGame("game-boy-advance.gba", path.join(folder, "far")), link);
  const note = path.join(folder, "note.txt");
  await writeFile(note, "No game");
  await dropFiles(page, await writeTestGame("nes.nes", folder), link);
  await page.waitForSelector("[aria-label='Play nes']");
  // The game imported twice appears once, and the order is by title.
  await expect.poll(() => listTitles(page)).toEqual(["advance", "game boy", "nes"]);
  await dropFiles(page, note);
  await page.waitForSelector("::-p-text(holds no game)");

  // Narrows the library by system and by search before the sorting is changed. After the restart
  // below all three titles are back, so neither of these outlives the run, while the sorting does.
  await pressButton(page, "Game Boy Advance");
  await page.locator("[aria-label='Search library']").fill("advance");
  await expect.poll(() => listTitles(page)).toEqual(["advance"]);
  await page.keyboard.press("Escape");
  await page.locator("main [role='combobox']").click();
  await page.locator("[role='option'] ::-p-text(System)").click();

  ({ page } = await application.start({ awaits: "[aria-label='Play game boy']" }));
  expect(await page.$("[role='dialog']")).toBeNull();
  // By title "advance" would come first. With "game boy" before it, the list shows that sorting by
  // system was kept.
  await expect.poll(() => listTitles(page)).toEqual(["game boy", "advance", "nes"]);

  // Both "advance" and "nes" contain an n. The count at the end holds whichever of them the keys
  // start.
  await page.locator("[aria-label='Search library']").fill("n");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await waitForPicture(page);
  await closeGame(page);
  // Three games less the one just played leave 2. The label reads like "New Arrivals2", and
  // cutting off the name's 12 characters leaves the number; a missing button gives NaN, which lets
  // the poll go on.
  await expect.poll(() => countOf(page, "New Arrivals")).toBe(2);
});

test("says why the library doesn't open, and opens it once it can", async () => {
  // A plain file takes the place of the library's folder, which is what brings up "not a
  // directory". It has to be there before the start, so its parent folders are made here too.
  const library = path.join(application.profileRoot, "test", "user-data", "managed-library");
  await mkdir(path.dirname(library), { recursive: true });
  await writeFile(library, "in the way");
  const { page } = await application.start({ awaits: "::-p-text(Could not open the library)" });
  await page.waitForSelector("::-p-text(Your library can't be read: not a directory.)");
  await rm(library);
  // The application keeps running: with the obstacle gone, the button alone has to open the
  // library, which is then empty.
  await pressButton(page, "Retry");
  await page.waitForSelector("::-p-text(No games in this view.)");
});

test("tells of an update after the welcome, and not again before its time", async () => {
  const services = await startLocalServices();
  try {
    // Set before the application starts, so that its first check for updates already gets this
    // answer. The 3600 seconds are far longer than the test, so the reminder can't fall due during
    // the second run.
    services.updates.answer = {
      alert: {
        dismissible: true,
        message: "Saves are written twice as fast.",
        primaryActionLabel: "Download",
        remindAfterSeconds: 3600,
        secondaryActionLabel: null,
        severity: "optional",
        title: "Retrovane 2.0 is here",
        updateId: "2.0",
      },
      release: {
        artifacts: [],
        notesMarkdown: null,
        releaseChannel: "stable",
        releaseNotesUrl: null,
        releasedAt: "2026-12-01T00:00:00Z",
        summary: "",
        version: "2.0.0",
      },
      status: "optional",
    };
    const { environment } = services;
    let { page } = await application.start({
      awaits: "::-p-text(Welcome to Retrovane)",
      environment,
    });
    await pressButton(page, "Skip for Now");
    await page.waitForSelector("::-p-text(Retrovane 2.0 is here)");
    await pressButton(page, "Remind Me Later");

    // The first run has to end before the list is cleared, or a late request of its own could pass
    // for one of the second run. Setting the length to 0 empties the array that the services hold.
    await application.stop();
    services.answered.length = 0;
    ({ page } = await application.start({ environment }));
    // Without this wait a missing dialog would prove nothing, as the application might not have
    // asked for updates yet.
    await expect
      .poll(() => services.answered.map(({ endpoint }) => endpoint))
      .toContain("POST /v1/desktop/updates/check");
    expect(await page.$("[role='dialog']")).toBeNull();
  } finally {
    await services.stop();
  }
});

test("writes the autosave of a running game before its window closes", async () => {
  const { page } = await application.start();
  await dropFiles(page, await writeTestGame("game-boy.gb", application.folder));
  await chooseGame(page, "game boy");
  // Taken while the page still exists; the file names are searched for this id after the
  // application has gone.
  const { gameId } = await waitForSession(page);
  await waitForPicture(page);
  // With runBeforeUnload the page's own closing handlers run, but Puppeteer then doesn't wait for
  // the page to close. The wait for the exit makes sure that the folder is read after the last
  // write.
  await page.close({ runBeforeUnload: true });
  await application.running.waitForExit();
  const states = path.join(
    application.profileFolder,
    "user-data",
    "managed-library",
    "save-states",
  );
  // A recursive listing gives paths relative to the folder, so the id may stand in a folder's name
  // or in the file's.
  const files = await readdir(states, { recursive: true });
  expect(files.filter((name) => name.includes(gameId) && name.includes("autosave"))).not.toEqual(
    [],
  );
});
