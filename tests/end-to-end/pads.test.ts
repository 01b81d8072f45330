/*
 * Plays and saves by scripted pad over a fake runner, and reads the runner's recorded commands to
 * see what the application sent it. The same run is made for three controller ids whose lower and
 * right buttons carry different letters. It first holds the buttons one by one in the game, then
 * goes through saving, cancelling and overwriting in the in-game menu.
 */
import type { SetInputStatePayload } from "@retrovane/shared/emulation";
import { beforeEach, expect, test } from "vitest";
import { writeTestGame } from "../fixtures/games/build.ts";
import { chooseGame, waitForSession } from "./playing.ts";
import { type PadButton, ScriptedPads } from "./scripted-pads.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

/** The console's own pad has them in the same places. */
const buttonsByPlace: Partial<Record<PadButton, string>> = {
  down: "down",
  east: "a",
  l: "l",
  left: "left",
  north: "x",
  r: "r",
  right: "right",
  select: "select",
  south: "b",
  start: "start",
  up: "up",
  west: "y",
};

beforeEach(async () => {
  await application.start({ fakeRunner: "[size 256 224]" });
  const romFilePath = await writeTestGame("snes.sfc", application.folder);
  await application.page.evaluate(
    (path) => window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: [path] }),
    romFilePath,
  );
});

// The last two columns are the letters on the lower and the right button. The test presses by
// place, `south` and `east`, for all three pads, and only the hints differ: "B / Enter selects"
// for the first, "A / Enter selects" for the last.
test.each([
  ["8BitDo SN30 Pro (Vendor: 2dc8 Product: 6001)", "B", "A"],
  ["Pro Controller (STANDARD GAMEPAD Vendor: 057e Product: 2009)", "B", "A"],
  ["Xbox Wireless Controller (STANDARD GAMEPAD Vendor: 045e Product: 0b13)", "A", "B"],
])("with nothing stored %s plays, and saves as the menu's hints say", async (id, lower, right) => {
  const { page } = application;
  const pads = new ScriptedPads(page);
  const press = (...buttons: PadButton[]) => pads.pressInMenu(0, ...buttons);
  const see = (text: string) => page.waitForSelector(`::-p-text(${text})`);
  await pads.plugIn(0, id);
  await chooseGame(page, "snes");
  await waitForSession(page);
  for (const [place, button] of Object.entries(buttonsByPlace)) {
    await pads.hold(0, [place as PadButton]);
    // The whole list is compared, so a button still held from the round before fails the test too.
    await expect.poll(readHeldButtons).toEqual([button]);
  }
  // Lets go of the last button, which would otherwise still be down when the menu is opened.
  await pads.hold(0, []);

  await pads.press(0, "select", "start");
  await see(`${lower} / Enter selects`);
  await press("down", "south");
  await see("Empty slot");
  await press("south");
  await page.waitForSelector("[aria-label='Slot 1'] img");
  // Taken after the first save, as the base for the two counts below: cancelling must leave it as
  // it is, and overwriting must add one.
  const saveCount = await countSaves();
  await press("south");
  await page.waitForSelector("[role=alertdialog]");
  const hints = await page.$$eval("[role=alertdialog] li", (it) => it.map((li) => li.textContent));
  // `textContent` joins the letter and the action without a space, as in "BOverwrite".
  expect(hints).toEqual([`${lower}Overwrite`, `${right}Cancel`]);
  await press("east");
  await page.waitForSelector("[role=alertdialog]", { hidden: true });
  expect(await countSaves()).toBe(saveCount);
  await press("south");
  await page.waitForSelector("[role=alertdialog]");
  await press("south");
  // Polled, because the command may be recorded a moment after the press.
  await expect.poll(countSaves).toBe(saveCount + 1);
  await pads.press(0, "select", "start");
  await page.waitForSelector("[aria-label='In-game menu']", { hidden: true });

  await page.keyboard.press("Escape");
  await see(`${lower} / Enter selects`);
  await press("up", "south"); // Close Game
  await page.waitForSelector("canvas", { hidden: true });
});

async function readHeldButtons(): Promise<string[]> {
  const commands = await application.readRunnerCommands();
  // The last input command tells what is held now. Before the first one the defaults give an empty
  // list.
  const { payload } = commands.findLast(({ name }) => name === "setInputState") ?? {};
  const { buttons = [] } = (payload as SetInputStatePayload | undefined)?.inputState ?? {};
  return buttons.filter(({ pressed }) => pressed).map(({ buttonId }) => buttonId);
}

async function countSaves(): Promise<number> {
  const commands = await application.readRunnerCommands();
  return commands.filter(({ name }) => name === "saveState").length;
}
