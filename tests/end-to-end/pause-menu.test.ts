/*
 * Tests the in-game menu by pad, mouse and keyboard. Where the game's own reaction matters, the
 * picture is read for presses and held buttons; where the menu's effect on the runner matters, a
 * fake runner takes its place and its recorded commands are read. Each test chooses its way of
 * starting, which also makes the pads for the new page, so no pad can be used before that. The
 * game file is written anew ahead of each test.
 */
import type { LoadRomPayload, SetInputStatePayload } from "@retrovane/shared/emulation";
import { beforeEach, expect, test } from "vitest";
import { writeTestGame } from "../fixtures/games/build.ts";
import { waitForPicture } from "./game-picture.ts";
import { chooseGame, waitForSession, waitUntil, waitUntilGameRuns } from "./playing.ts";
import { type PadButton, ScriptedPads } from "./scripted-pads.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

let pads: ScriptedPads;
let romFilePath: string;

beforeEach(async () => {
  romFilePath = await writeTestGame("game-boy.gb", application.folder);
});

test("saves, asks before it saves over, loads, and goes on without a press, by pad alone", async () => {
  await start();
  const { page } = application;
  await page.evaluate(
    (path) => window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: [path] }),
    romFilePath,
  );
  await pads.plugIn(0);
  await chooseGame(page, "game boy");
  await waitForPicture(page);
  await pressInGame("east");
  await waitForPicture(page, ({ presses }) => presses === 1);

  await press("home", "down", "south");
  await see("Empty slot");
  await press("south");
  await page.waitForSelector("[aria-label='Slot 1'] img");
  // The preview's address serves as the mark of a save: it has to stay the same after cancelling
  // and change after overwriting.
  const saved = await readPreview();
  await press("south");
  await see("Slot 1 already has a save.");
  await press("east");
  expect(await readPreview()).toBe(saved);
  await press("south");
  await see("Slot 1 already has a save.");
  await press("south");
  // The condition runs inside the page, so the old address is passed in as an argument and not
  // taken from the surrounding code.
  await waitUntil(
    page,
    (before) => document.querySelector("[aria-label='Slot 1'] img")?.getAttribute("src") !== before,
    saved,
  );
  await press("home");
  // The state was saved at one press. This second press makes the loaded state distinguishable
  // from the game as it went on.
  await pressInGame("east");
  await waitForPicture(page, ({ presses }) => presses === 2);

  await press("home", "down", "south");
  await see("Empty slot");
  await press("right", "south", "east");
  // The button is held, not tapped, so that it is still down when the game goes on.
  await pads.hold(0, ["east"]); // closes the menu
  await page.waitForSelector("[aria-label='In-game menu']", { hidden: true });
  // A count of 1 shows that the save was loaded, as the game had reached 2. That the button isn't
  // seen as held shows that the press which closed the menu stays out of the game; after it is
  // released, a new press counts and gives 2.
  await waitForPicture(page, ({ buttonHeld, presses }) => presses === 1 && !buttonHeld);
  await pads.hold(0, []);
  await pressInGame("east");
  await waitForPicture(page, ({ presses }) => presses === 2);
});

test("two equal pads change hands, and a stick feels as it is set", async () => {
  await startOverFakeRunner();
  await pads.plugIn(0);
  await pads.plugIn(1);
  await play({ coreId: "mupen64plus-next", platformId: "n64", title: "Harbour" });
  await pads.hold(0, [], [1, 0]);
  await expect.poll(readStick).toBeGreaterThan(0);
  // Kept as the measure for later, so that the test needn't know what number a full push gives.
  const fullPush = await readStick();
  await pads.hold(0, []);
  await pads.pressInMenu(1, "home");
  await see("Resume Game");
  // Only the order of the last two commands matters: the input state has to be sent ahead of the
  // pause. The repeated metadata request is filtered out, or it could push one of them out of the
  // pair.
  const readLastCommands = async () =>
    (await application.readRunnerCommands())
      .map(({ name }) => name)
      .filter((name) => name !== "getControllerMetadata") // asked again and again
      .slice(-2);
  await expect.poll(readLastCommands).toEqual(["setInputState", "pause"]);

  await pads.pressInMenu(1, "down", "down", "down", "south");
  await see("Player 2 · Xbox Wireless Controller (2)");
  // The wait for the message starts before the press that brings it, so that a short message isn't
  // missed.
  await Promise.all([see("Player 1 input updated."), pads.pressInMenu(1, "right")]);
  const { page } = application;
  const assignedIds = await page.evaluate(async () => {
    const settings = await window.retrovaneDesktop.getControllerSettings();
    return settings?.playerAssignments.map(({ primaryControllerId }) => primaryControllerId);
  });
  // The part of an id before its first colon is compared. The second pad now belongs to player 1
  // and the first to player 2, while the other two players have none, which the optional call
  // turns into undefined.
  expect(assignedIds?.map((id) => id?.split(":")[0])).toEqual(["1", "0", undefined, undefined]);

  // A click one pixel from the left edge sets the slider to its low end.
  await page.locator("::-p-aria(Sensitivity)").click({ offset: { x: 1, y: 8 } });
  await see("0.5x");
  await pads.pressInMenu(1, "east", "east");
  await page.waitForSelector("[aria-label='In-game menu']", { hidden: true });
  await pads.hold(1, [], [1, 0]);
  // The same full push, now from the second pad, has to arrive at half its strength: if it was 1
  // before, it must be 0.5.
  await expect.poll(readStick).toBe(fullPush / 2);
});

test("what is set for good outlives the game, what is set for the session doesn't", async () => {
  await startOverFakeRunner();
  await pads.plugIn(0);
  await play({ coreId: "mgba", platformId: "gb", title: "Harbour" });
  const { page } = application;
  const down = (count: number) => Array<PadButton>(count).fill("down");
  await press("home", ...down(5), "south", "right", "down", "down");
  // With or without a graphics card that draws it.
  await Promise.all([page.waitForSelector("[role='status']::-p-text(Shader)"), press("right")]);
  // Pressing `home` twice closes the menu and opens it again, so that the steps down are counted
  // from its start.
  await press("home", "home", ...down(4), "south", "down", "south");
  await press("home", "home", ...down(6), "south", "right");
  await Promise.all([see("Playback speed is now 1.5x."), press("south")]);
  await press("east", "up", "up", "up", "up", "up", "up", "up", "south"); // Close Game
  await page.waitForSelector("canvas", { hidden: true });

  await play({ coreId: "mgba", platformId: "gb", title: "Harbour" });
  const { payload } =
    (await application.readRunnerCommands()).findLast(({ name }) => name === "loadRom") ?? {};
  // `play` passes neither sound settings nor a speed, so both were added by the application.
  // Muting was kept for the next launch, while the 1.5x of the last session is back at 1.
  expect(payload).toMatchObject({ audioSettings: { startMuted: true }, playbackSpeedRatio: 1 });
  await press("home", ...down(5), "south");
  await page.waitForSelector("[aria-label='Aspect ratio'] [aria-pressed=true]::-p-text(Wide)");
  await page.waitForSelector("[aria-label='Shader preset']::-p-text(Off)");
});

test("a message that was there before the menu can still be read and dismissed", async () => {
  await startOverFakeRunner();
  const { page } = application;
  await pads.plugIn(0);
  await play({ coreId: "mgba", platformId: "gb", title: "Harbour" });
  await pads.unplug(0);
  const message = "[role='status']::-p-text(Controller disconnected)";
  await page.locator(message).hover(); // keeps it there
  await page.keyboard.press("Escape");
  await see("Resume Game");
  // Asks which element is on top at the message's centre: with x 100 and width 200 it looks at
  // 200. Anything covering that point would be found instead, and `contains` would give false.
  const isOnTop = await page.$eval(message, (shown) => {
    const { height, width, x, y } = shown.getBoundingClientRect();
    return shown.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
  expect(isOnTop).toBe(true);
});

test("enlarged to 200 %, the whole picture and every item of the menu can be seen", async () => {
  await start();
  const { page } = application;
  await page.evaluate(
    (path) => window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: [path] }),
    romFilePath,
  );
  // At a scale of 2, a window of 1080 by 720 device pixels leaves the page 540 by 360 of its own,
  // which is what enlarging to 200 % does.
  await page.setViewport({ deviceScaleFactor: 2, height: 360, width: 540 });
  await chooseGame(page, "game boy");
  await waitForPicture(page);
  // A collapsed canvas would fit as well, so its height has to be above zero. With 360 pixels to
  // see, a bottom edge at 360 passes and one at 361 fails.
  const isWhole = await page.$eval("canvas", (canvas) => {
    const { bottom, height } = canvas.getBoundingClientRect();
    return height > 0 && bottom <= document.documentElement.scrollHeight && bottom <= innerHeight;
  });
  expect(isWhole).toBe(true);
  await page.keyboard.press("Escape");
  await page.waitForSelector("[aria-label='Pause menu actions']");
  // An item that can be seen adds nothing and a hidden one adds its text, so a failure names the
  // items that were covered.
  const hiddenItems = await page.$$eval("[aria-label='Pause menu actions'] button", (items) =>
    items.flatMap((item) => {
      // Scrolling is allowed: an item may start outside the view, but must be reachable and
      // uncovered once it is scrolled to.
      item.scrollIntoView({ block: "nearest" });
      const { bottom, left, top } = item.getBoundingClientRect();
      const isSeen = item.contains(document.elementFromPoint(left + 20, (top + bottom) / 2));
      return isSeen ? [] : [item.textContent];
    }),
  );
  expect(hiddenItems).toEqual([]);
});

async function start(fakeRunner?: string): Promise<void> {
  await application.start({ fakeRunner });
  pads = new ScriptedPads(application.page);
}

const startOverFakeRunner = () => start("");

/** How far the first player's left stick is to the right, as the game has it. */
async function readStick(): Promise<number> {
  // Gives 0 as long as no input was sent, so a caller that wants a real push polls for a value
  // above 0 first.
  const { payload } =
    (await application.readRunnerCommands()).findLast(({ name }) => name === "setInputState") ?? {};
  return (payload as SetInputStatePayload | undefined)?.inputState.analog.left.x ?? 0;
}

/**
 * Loads by path, past the library. The file is the Game Boy one even when `platformId` says
 * otherwise, which works because the tests that call this run over the fake runner.
 */
async function play(game: Pick<LoadRomPayload, "coreId" | "platformId" | "title">): Promise<void> {
  const source = { filePath: romFilePath, kind: "file" } as const;
  await application.page.evaluate((payload) => window.retrovaneDesktop.loadRom(payload), {
    ...game,
    gameId: "a".repeat(40),
    source,
  });
  await waitForSession(application.page);
}

async function press(...buttons: PadButton[]): Promise<void> {
  await pads.pressInMenu(0, ...buttons);
}

/** For as long as the game needs to see it. */
async function pressInGame(button: PadButton): Promise<void> {
  // A press made while the game stands could go unseen, so it has to run first. The release is
  // awaited too, or two presses in a row could look to the game like one.
  await waitUntilGameRuns(application.page);
  await pads.hold(0, [button]);
  await waitForPicture(application.page, ({ buttonHeld }) => buttonHeld);
  await pads.hold(0, []);
  await waitForPicture(application.page, ({ buttonHeld }) => !buttonHeld);
}

/**
 * Also serves as an assertion: the wait rejects if the text doesn't appear in time.
 */
async function see(text: string): Promise<void> {
  await application.page.waitForSelector(`::-p-text(${text})`);
}

/** Changes with each save. */
async function readPreview(): Promise<string | null> {
  return application.page.$eval("[aria-label='Slot 1'] img", (image) => image.getAttribute("src"));
}
