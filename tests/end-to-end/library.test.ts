/*
 * Checks the library from the file on disk to the card on the page: importing, serving covers by
 * address, renaming and the layout of the list. The application is started before each test, and
 * games are mostly added through window.retrovaneDesktop, which spares the tests the file dialogs.
 * What is then checked is the page, the disk or the library's snapshot, depending on where a
 * mistake would show.
 */
import { access, copyFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { beforeEach, expect, test } from "vitest";
import yazl from "yazl";
import { writeTestGame } from "../fixtures/games/build.ts";
import { chooseGame } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

/**
 * A real picture that serves as a cover. Its width of 512 pixels is checked further down.
 */
const iconPath = path.join(import.meta.dirname, "..", "..", "build", "icon.png");

beforeEach(() => application.start());

test("has a game and its ZIP as one, and plays it when the originals are gone", async () => {
  const romPath = await writeTestGame("game-boy.gb", application.folder);
  const zipPath = path.join(application.folder, "game-boy.zip");
  const zip = new yazl.ZipFile();
  zip.addFile(romPath, "game-boy.gb");
  // Nothing more can be added after this, and it lets the output stream come to its end. Without
  // it the write below would not finish.
  zip.end();
  await writeFile(zipPath, zip.outputStream);

  const titles = await application.page.evaluate(
    async (paths) => {
      const desktop = window.retrovaneDesktop;
      const { library } = await desktop.getAppSettings();
      // The other library settings are passed along unchanged, so that just this one differs.
      await desktop.saveLibrarySettings({ ...library, deleteSourceFilesAfterImport: true });
      // One after the other, so that the ZIP meets a library that already holds its game.
      for (const sourcePath of paths) {
        await desktop.addImportedSourcePaths({ importedSourcePaths: [sourcePath] });
      }
      const { libraryGames } = await desktop.getLibrarySnapshot();
      return libraryGames.map(({ title }) => title);
    },
    [romPath, zipPath],
  );
  expect(titles).toEqual(["game boy"]);
  // The original must be gone, or playing the game below wouldn't show that the library has its
  // own copy.
  await expect(access(romPath)).rejects.toThrow();

  // A new run can't lean on anything the first one kept in memory.
  await application.start();
  await chooseGame(application.page, "game boy");
  await application.page.waitForSelector("canvas");
});

test("shows covers by their address, and nothing outside the library", async () => {
  const library = path.join(application.profileFolder, "user-data", "managed-library");
  await copyFile(iconPath, path.join(library, "artwork", "cover.png"));
  const answers = await application.page.evaluate(async () => {
    const cover = new Image();
    cover.src = "retrovane-artwork://managed/cover.png";
    // Rejects if the picture can't be loaded or decoded, so the width is read from a finished
    // image.
    await cover.decode();
    const statusOf = async (address: string) => (await fetch(address)).status;
    return {
      cover: await statusOf(cover.src),
      foreignHost: await statusOf("retrovane-screenshot://elsewhere/game/shot.png"),
      outside: await statusOf("retrovane-artwork://managed/%2e%2e%2fmetadata/x.json"),
      width: cover.naturalWidth,
    };
  });
  expect(answers).toEqual({ cover: 200, foreignHost: 404, outside: 404, width: 512 });
});

test("shows what was changed while the page was loaded anew, and what changes after", async () => {
  const paths = ["Amber", "Blue", "Clear"].map((name) =>
    path.join(application.folder, `${name}.nes`),
  );
  // Each file holds its own name. With equal content they would count as one game, like the ROM
  // and its ZIP above.
  for (const filePath of paths) await writeFile(filePath, path.basename(filePath));
  await application.page.evaluate(
    (importedSourcePaths) =>
      window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths }),
    paths,
  );
  const { page } = application;
  // Looks the game up by its present title and sends it back whole with the new one. It resolves
  // once the update is sent and not when it is stored, which lets the reload below overtake it.
  const rename = (from: string, to: string) =>
    page.evaluate(
      async (title, newTitle) => {
        const desktop = window.retrovaneDesktop;
        const { libraryGames } = await desktop.getLibrarySnapshot();
        const game = libraryGames.find((each) => each.title === title);
        if (!game) throw new Error(`There is no game ${title}.`);
        const update = { ...game, libraryGameId: game.id, title: newTitle };
        desktop.updateLibraryGameMetadata(update); // the page may be gone before the reply
      },
      from,
      to,
    );
  await rename("Amber", "Zebra");
  await page.reload();
  // The new title has to appear whether the update was stored before the page read the library or
  // after.
  await page.waitForSelector("[aria-label='Play Zebra']");
  // No reload follows this time, so the page must hear of the change while it is open.
  await rename("Blue", "Yellow");
  await page.waitForSelector("[aria-label='Play Yellow']");
  const titles = await page.$$eval("[aria-label^='Play ']", (buttons) =>
    buttons.map((button) => button.getAttribute("aria-label")),
  );
  // The order follows the new titles: Amber was first and, as Zebra, is now last.
  expect(titles).toEqual(["Play Clear", "Play Yellow", "Play Zebra"]);
});

test("the list's columns stand below their headings and beside its menu, also when enlarged", async () => {
  const { page } = application;
  await page.evaluate(
    (path) => window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: [path] }),
    await writeTestGame("game-boy.gb", application.folder),
  );
  await page.locator("[aria-label='List view']").click();
  await page.waitForSelector("[aria-label='Open ROM actions for game boy']");
  const readColumns = () =>
    page.evaluate(() => {
      // Finds the first element with a text node of its own that matches exactly, so an outer
      // element that merely contains the text isn't taken. If there is none, an empty rectangle
      // stands in, with a width of 0.
      const find = (text: string) =>
        [...document.querySelectorAll("main *")]
          .find(({ childNodes }) => [...childNodes].some(({ nodeValue }) => nodeValue === text))
          ?.getBoundingClientRect() ?? new DOMRect();
      const menu = document.querySelector("[aria-label='Open ROM actions for game boy']");
      const menuLeft = menu?.getBoundingClientRect().left ?? 0;
      const columns = { SYSTEM: "GB", SOURCE: "Managed" };
      return Object.entries(columns).flatMap(([heading, text]) => {
        const { left, right, width } = find(text);
        // A column is in place if its left edge is within 2 pixels of its heading's and it ends
        // before the menu button begins.
        const isInPlace = Math.abs(find(heading).left - left) < 2 && right <= menuLeft;
        // A column without width isn't shown and is left out, so the result also tells which
        // columns there are.
        return width === 0 ? [] : [`${heading} ${isInPlace ? "in place" : "displaced"}`];
      });
    });
  expect(await readColumns()).toEqual(["SYSTEM in place", "SOURCE in place"]);
  // A window of about 1280 by 720 pixels enlarged to 175 percent: 1280 / 1.75 is about 731, and
  // 720 / 1.75 about 411. There is no room for the source column then, and the system column must
  // still line up.
  await page.setViewport({ deviceScaleFactor: 1.75, height: 411, width: 731 });
  expect(await readColumns()).toEqual(["SYSTEM in place"]);
});
