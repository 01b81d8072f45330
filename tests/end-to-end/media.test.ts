/*
 * Checks the screenshot library with the keyboard, the export of a thumbnail, and what is shown
 * after the last screenshot of a game is deleted. The screenshots are written straight into the
 * library's folder, 200 for one game and one for another, so no game has to be played. All tests
 * share one running application and depend on their order: the second exports from the view that
 * the first opened, and the third counts on all 201 still being there.
 */
import { mkdir, readFile, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import { beforeAll, expect, test } from "vitest";
import { encodePng } from "../../native/runner/src/video/png.ts";
import { pressButton } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication("all");

beforeAll(async () => {
  await application.start();
  const importedSourcePaths = ["paper moon.gb", "tin boat.gb"].map((it) =>
    path.join(application.folder, it),
  );
  // One file is filled with zeros and the other with ones, so that they are taken for two games.
  for (const [index, filePath] of importedSourcePaths.entries()) {
    await writeFile(filePath, Buffer.alloc(4096, index));
  }
  const { libraryGames } = await application.page.evaluate(
    (paths) => window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: paths }),
    importedSourcePaths,
  );
  // The ids name the folders that the screenshots go into, so the games must be imported first.
  const [many, one] = ["paper moon", "tin boat"].map(
    (title) => libraryGames.find((game) => game.title.toLowerCase() === title)?.id ?? "",
  );
  await writeScreenshots(many ?? "", 200);
  await writeScreenshots(one ?? "", 1);
});

test("the keys step through the screenshots and keep the selected one in view, in large too", async () => {
  const { page } = application;
  await pressButton(page, "Screenshot library");
  await page.waitForSelector("[aria-label='Captures'] [aria-pressed='true']");
  // The screenshot of "tin boat" is written last and has the latest time. One step left from it
  // leads to "paper moon" and one step right leads back.
  await page.keyboard.press("ArrowLeft");
  await expect.poll(readSelectedCard).toEqual({ isInView: true, title: "paper moon" });
  await page.keyboard.press("ArrowRight");
  await expect.poll(readSelectedCard).toEqual({ isInView: true, title: "tin boat" });
  await pressButton(page, "View Large");
  // With 201 screenshots, 60 steps don't come round to the start, so the selection ends on "paper
  // moon". Its card must have been brought into view although the large viewer was open meanwhile.
  for (let steps = 0; steps < 60; steps++) await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Escape");
  await page.waitForSelector("[aria-label='Large screenshot viewer']", { hidden: true });
  await expect.poll(readSelectedCard).toEqual({ isInView: true, title: "paper moon" });
});

test("a thumbnail has 1280 by 720 pixels, with the picture above its words", async () => {
  const { page } = application;
  const exportPath = path.join(application.folder, "thumbnail.png");
  // Answers the save dialog with this path, so it must be set before the export is chosen.
  await application.answerDialogs([exportPath]);
  await pressButton(page, "Export");
  // The wait for the message begins together with the click, and the file is read after both are
  // done.
  await Promise.all([
    page.waitForSelector("::-p-text(Creator image exported)"),
    page.locator("::-p-text(Save the 16:9 creator thumbnail)").click(),
  ]);
  // Arguments for the page travel as JSON, which can't carry raw bytes, so the file goes over as
  // base64 text.
  const bytes = (await readFile(exportPath)).toString("base64");
  const { colours, size } = await page.evaluate(async (data) => {
    const image = new Image();
    image.src = `data:image/png;base64,${data}`;
    await image.decode();
    const canvas = new OffscreenCanvas(image.width, image.height);
    const context = canvas.getContext("2d");
    context?.drawImage(image, 0, 0);
    // Reads one pixel in the middle of the width as red, green, blue and alpha: at 100 from the
    // top, where the screenshot should be, and at 715, just above the lower edge of 720.
    const read = (y: number) => [...(context?.getImageData(640, y, 1, 1).data ?? [])];
    return { colours: [read(100), read(715)], size: [image.width, image.height] };
  }, bytes);
  expect(size).toEqual([1280, 720]);
  expect(colours[0]).toEqual(screenshotColour);
  expect(colours[1]).not.toEqual(screenshotColour);
});

test("all games are shown again once the last screenshot of the chosen one is deleted", async () => {
  const { page } = application;
  await page.locator("[aria-label='Search screenshots or choose a game']").fill("tin");
  await page.locator("[role='option'] ::-p-text(tin boat)").click();
  // The filter leaves the one screenshot of this game out of 200 and 1.
  await page.waitForSelector("::-p-text(1 of 201)");
  await pressButton(page, "Delete");
  await pressButton(page, "Confirm Delete");
  // Deleting it would leave the filter with nothing to show. The total of 200 means that the view
  // went back to all games.
  await page.waitForSelector("::-p-text(200 saved)");
});

/**
 * Red, green, blue and full opacity. The thumbnail test looks for exactly these values.
 */
const screenshotColour = [200, 40, 90, 255];

/** One a minute, the last one now. */
async function writeScreenshots(gameId: string, count: number): Promise<void> {
  const gameFolder = path.join(
    application.profileFolder,
    "user-data/managed-library/screenshots",
    gameId,
  );
  await mkdir(gameFolder, { recursive: true });
  // The four bytes of the colour are repeated over the whole buffer, 160 * 144 * 4 = 92,160 bytes,
  // which makes a picture of one colour.
  const pixels = Buffer.alloc(160 * 144 * 4, Buffer.from(screenshotColour));
  const picture = await encodePng({ height: 144, pixels, width: 160 });
  const now = Date.now() / 1000;
  for (let index = 0; index < count; index++) {
    const filePath = path.join(gameFolder, `${index}.png`);
    await writeFile(filePath, picture);
    // The times are set by hand, since files written in a row would have nearly the same one.
    // utimes takes seconds, so the screenshot with index 199 is 11,940 seconds old.
    await utimes(filePath, now - index * 60, now - index * 60);
  }
}

/**
 * A card counts as in view if it lies wholly between the window's upper and lower edges. Without a
 * selected card the result is not in view and without a title, so a poll goes on asking.
 */
function readSelectedCard() {
  return application.page.evaluate(() => {
    const card = document.querySelector("[aria-label='Captures'] [aria-pressed='true']");
    const { bottom = 0, top = 0 } = card?.getBoundingClientRect() ?? {};
    const isInView = top > 0 && bottom > 0 && bottom <= innerHeight;
    return { isInView, title: card?.querySelector("strong")?.textContent };
  });
}
