/*
 * Plays a small test game in the application and checks how a session ends, resumes and asks
 * before it starts. The game's picture tells how often A was pressed, so the count shows which
 * save it began from: the autosave, the battery file or neither. Tests damage, delete or block
 * those files on disk, and need a running game first to learn their paths.
 */
import { readFile, rename, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { beforeEach, expect, test } from "vitest";
import { writeTestGame } from "../fixtures/games/build.ts";
import { playOn, pressA, waitForPicture } from "./game-picture.ts";
import {
  chooseGame,
  closeGame,
  pressButton,
  pressOverGame,
  waitForSession,
  waitUntil,
} from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

beforeEach(async () => {
  await application.start();
  const importedSourcePaths = [await writeTestGame("game-boy.gb", application.folder)];
  await application.page.evaluate(
    (paths) => window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: paths }),
    importedSourcePaths,
  );
});

test("goes on from where a game was left, also on the evening after a damaged autosave", async () => {
  const { page } = application;
  await chooseGame(page, "game boy");
  const { autosave, battery } = await findFiles();
  await waitForPicture(page);
  await pressA(page);
  await waitForPicture(page, ({ presses }) => presses === 1);
  await closeGame(page);

  await rm(battery); // a clean start would count from zero
  await chooseGame(page, "game boy");
  await pressButton(page, "Resume Autosave");
  await waitForPicture(page, ({ presses }) => presses === 1);
  await closeGame(page);

  const state = await readFile(autosave);
  // Flips the lowest bit of one byte, so 64 becomes 65 and 65 becomes 64: the length stays right
  // and only the content is wrong. The second round writes a text that is no state at all.
  state.writeUInt8(state.readUInt8(1000) ^ 1, 1000);
  for (const damaged of [state, "not a state"]) {
    await writeFile(autosave, damaged);
    await rm(battery, { force: true });
    await chooseGame(page, "game boy");
    await pressButton(page, "Resume Autosave");
    await page.waitForSelector("::-p-text(The saved state is damaged)");
    // With the battery file gone too, the game counts from zero, so one press makes 1. Closing it
    // writes a new autosave, and the resume below must find that 1 without a battery file.
    await pressA(page);
    await waitForPicture(page, ({ presses }) => presses === 1);
    await closeGame(page);

    await rm(battery, { force: true });
    await chooseGame(page, "game boy");
    await pressButton(page, "Resume Autosave");
    await waitForPicture(page, ({ presses }) => presses === 1);
    await closeGame(page);
  }
});

test("a double click on a game doesn't answer the question that it opens", async () => {
  const { page } = application;
  await chooseGame(page, "game boy");
  await waitForPicture(page);
  await closeGame(page);
  await chooseGame(page, "game boy");
  await waitUntil(
    page,
    () => document.querySelector<HTMLImageElement>("[role='dialog'] img")?.naturalWidth,
  );
  const startFresh = await page.waitForSelector("::-p-xpath(//button[contains(., 'Start Fresh')])");
  const place = await startFresh?.clickablePoint();
  if (!place) throw new Error("There is no question.");
  await pressButton(page, "Close");
  await page.$eval(
    "[aria-label='Play game boy']",
    (card, { x, y }) => {
      const { left, top } = card.getBoundingClientRect();
      // Puts the card's corner 20 pixels left of and above the point: for a point at 500, 400 and
      // a card at 100, 150 the shift is 380, 230, and the corner lands on 480, 380. One spot then
      // hits the card first and Start Fresh afterwards.
      const translate = `${x - left - 20}px ${y - top - 20}px`;
      Object.assign((card as HTMLElement).style, { transition: "none", translate });
    },
    place,
  );
  await page.mouse.click(place.x, place.y);
  await waitUntil(
    page,
    ({ x, y }) =>
      document.elementFromPoint(x, y)?.closest("button")?.textContent.includes("Start Fresh"),
    place,
  );
  // Sent as the second click of a double click, once the button really lies under the mouse;
  // sooner it could hit the card again.
  await page.mouse.click(place.x, place.y, { clickCount: 2 });
  await delay(500);
  expect(await page.$("[role='dialog']")).not.toBeNull();
  expect(await page.$("canvas")).toBeNull();
});

test("Enter held down neither starts the closed game again nor answers the next question", async () => {
  const { page } = application;
  // Pressing down a key that is already down sends a repeat, so this is one long press of at least
  // 1.2 seconds: 40 times 30 milliseconds.
  const holdEnter = async () => {
    for (let repeats = 0; repeats < 40; repeats++) {
      await page.keyboard.down("Enter");
      await delay(30);
    }
    await page.keyboard.up("Enter");
  };
  await page.locator("[aria-label='Play game boy' i]").hover();
  await page.locator("[aria-label='Play']").click();
  await waitForPicture(page);
  await page.focus("[aria-label='Close game']");
  await holdEnter();
  await page.waitForSelector("canvas", { hidden: true });
  expect(await page.$("[role='dialog']")).toBeNull();

  // Closing has given the focus back to the card, so the first Enter opens the question and the
  // repeats after it must not answer it.
  await page.waitForSelector("[aria-label='Play game boy' i]:focus");
  await holdEnter();
  await page.waitForSelector("[role='dialog'] ::-p-text(Resume Autosave)");
  expect(await page.$("canvas")).toBeNull();
});

test("stays with a game whose files can't be written, and keeps its recording when it closes", async () => {
  const { page } = application;
  await chooseGame(page, "game boy");
  await waitForPicture(page);
  const { autosave, battery } = await findFiles();
  const giveBackSaves = await takeAway(path.dirname(battery));
  await pressA(page);
  await waitForPicture(page, ({ presses }) => presses === 1);
  await pressOverGame(page, "Close game");
  await page.waitForSelector(
    "[role='dialog'] ::-p-text(The game's save data could not be written)",
  );
  await pressButton(page, "Keep playing");
  await giveBackSaves();

  await pressOverGame(page, "Start manual clip recording");
  await page.waitForSelector("[aria-label='Stop manual clip recording']");
  await playOn(page, 1);
  await pressA(page);
  await waitForPicture(page, ({ presses }) => presses === 2);
  const giveBackStates = await takeAway(path.dirname(autosave));
  await pressOverGame(page, "Close game");
  await page.waitForSelector("[role='dialog'] ::-p-text(loses your place since the last autosave)");
  await pressButton(page, "Close anyway");
  await page.waitForSelector("canvas", { hidden: true });
  await giveBackStates();
  const duration = await page.evaluate(async () => {
    const [clip] = await window.retrovaneDesktop.listClipLibrary(null);
    const video = document.createElement("video");
    video.src = clip?.clipUrl ?? "";
    await video.play();
    // Playback has begun by now, so the length is known; before the metadata has loaded it would
    // be NaN.
    return video.duration;
  });
  expect(duration).toBeGreaterThan(1.5);
  await chooseGame(page, "game boy");
  await pressButton(page, "Start Fresh");
  // The 2 comes from the battery file, whose folder was back in place before the second press.
  await waitForPicture(page, ({ presses }) => presses === 2);
});

/** Nothing can be written there until the folder is given back. */
async function takeAway(folderPath: string): Promise<() => Promise<void>> {
  // A plain file takes the folder's name, so writing below it fails, and so does making the folder
  // anew. The returned function removes that file first, since a folder can't be renamed onto a
  // file.
  await rename(folderPath, `${folderPath}-away`);
  await writeFile(folderPath, "in the way");
  return async () => {
    await rm(folderPath);
    await rename(`${folderPath}-away`, folderPath);
  };
}

/** Of the running game. */
async function findFiles(): Promise<{ autosave: string; battery: string }> {
  // Needs a running game, for the ids are those of its session. The two trees nest them in
  // opposite order: game then core for states, core then game for battery files.
  const { coreId, gameId } = await waitForSession(application.page);
  const library = path.join(application.profileFolder, "user-data", "managed-library");
  return {
    autosave: path.join(library, "save-states", gameId, coreId, "autosave.ss"),
    battery: path.join(library, "core-data", "saves", coreId, gameId, "battery.srm"),
  };
}
