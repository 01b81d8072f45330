/*
 * Drives the controller settings in the running application with scripted gamepads and the
 * keyboard, and checks which buttons reach the game. Before each test the application is started
 * with one imported Game Boy file and with autosave off. Most tests change something through the
 * page, wait for the status "Saved", start the game, and then compare what the pads hold with the
 * setInputState commands that the fake runner received. The pads belong to the page of the latest
 * start, so a restart within a test needs them plugged in again.
 */
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { SetInputStatePayload } from "@retrovane/shared/emulation";
import { beforeEach, expect, test } from "vitest";
import {
  chooseGame,
  chooseOption,
  closeGame,
  passTime,
  pressButton,
  waitForSession,
  waitUntil,
  waitUntilGameRuns,
} from "./playing.ts";
import { type PadButton, ScriptedPads } from "./scripted-pads.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

/**
 * Replaced at every start(), since a set of pads drives just the one page it was made for.
 */
let pads: ScriptedPads;

/**
 * The application shows this pad under the shorter name below, so labels are looked up by that
 * one, while stored assignments hold this whole id.
 */
const xbox360 = "Xbox 360 Controller (STANDARD GAMEPAD Vendor: 045e Product: 028e)";
/** As the controller database calls it. */
const xboxName = "Xbox 360 Controller";
const own = "Own Pad (STANDARD GAMEPAD Vendor: 054c Product: 0ce6)";

beforeEach(async () => {
  // 4096 zero bytes will do, because a fake runner takes the place of the emulator. The file's
  // name gives the title that play() looks for.
  const filePath = path.join(application.folder, "paper moon.gb");
  await writeFile(filePath, Buffer.alloc(4096));
  await start();
  // The function runs in the page and can't see variables of the test, so the path is handed over
  // as an argument. The present gameplay settings are read first and spread, so that nothing but
  // the autosave changes.
  await application.page.evaluate(async (importedSourcePath) => {
    const desktop = window.retrovaneDesktop;
    const { gameplay } = await desktop.getAppSettings();
    await desktop.saveGameplaySettings({ ...gameplay, autosaveEnabled: false });
    await desktop.addImportedSourcePaths({ importedSourcePaths: [importedSourcePath] });
  }, filePath);
});

test("a profile and a console's mapping made by pressing buttons count in the next game, also after a restart", async () => {
  await pads.plugIn(0, xbox360);
  await openControllers("Button Profiles");
  await pressButton(application.page, "Create Button Profile");
  await type("Profile name", "Swapped");
  await pressInEditor("Map Buttons");
  await skipTo("A Button");
  // The second argument names the control that is asked for next, not the one being mapped: here
  // south becomes the A Button, and the line below makes east the B Button.
  await capture("south", "B Button");
  await capture("east", "X Button");
  // Leaves the mapper early. The presses captured so far count all the same, as the expectations
  // at the end show.
  await pressInEditor("Cancel");

  await pressButton(application.page, "Customize Game Boy");
  await skipTo("B");
  // Start now also means B on the Game Boy but keeps its own meaning, hence "b start" below. South
  // gives "a" through the profile, where the standard mapping would give "b".
  await capture("start", "A");
  await pressInEditor("Cancel");

  await pressButton(application.page, "Overview");
  await chooseOption(application.page, `${xboxName} profile`, "Swapped");
  await waitForStatus("Saved");

  await closeSettings();
  await expectButtons({ south: "a", start: "b start" });
  await start();
  // Another slot than before the restart: the mapping follows the kind of pad, not its place, and
  // the only pad still plays as Player 1.
  await pads.plugIn(2, xbox360);
  await expectButtons({ south: "a", start: "b start" }, 2);
});

test("a lost pad is told of until it is back, also where the mouse rests", async () => {
  const { page } = application;
  const { height, width } = await page.evaluate(() => ({ height: innerHeight, width: innerWidth }));
  // Rests the pointer near the lower right corner before any notice comes up, so that the notice
  // has to go away even with the mouse there.
  await page.mouse.move(width - 100, height - 50);
  // The wait begins together with the plugging in, so that a notice which is shown only briefly
  // isn't missed.
  await Promise.all([
    page.waitForSelector("::-p-text(Controller connected)"),
    pads.plugIn(0, xbox360),
  ]);
  await pads.unplug(0);
  const lost = "::-p-text(Controller disconnected)";
  await page.waitForSelector(lost);
  await pads.plugIn(0, xbox360);
  await page.waitForSelector(lost, { hidden: true });
});

test("keys that have a use in dialogs can be mapped and recorded, whatever has the focus", async () => {
  const { page } = application;
  const focusButton = (name: string) => page.focus(`::-p-xpath(${inEditor(name)})`);
  await openControllers("Button Profiles");
  await pressButton(page, "Create Button Profile");
  await type("Profile name", "Keys");
  await pressInEditor("Map Buttons");
  await skipTo("A Button");
  // With the focus on a button, Tab would usually move on, and Space or Enter would press Restart.
  // Each of them must instead be taken as an answer, which shows in the next control being asked
  // for.
  await focusButton("Restart");
  await page.keyboard.press("Tab");
  await waitForControl("B Button");
  await page.keyboard.press("Space");
  await waitForControl("X Button");
  await page.keyboard.press("Enter");
  await waitForControl("Y Button");
  await page.keyboard.press("Escape");
  await page.locator("[aria-label=Keys] ::-p-text(Mappings)").click();
  await page.waitForSelector("[aria-label='Buttons and Shoulders']");
  const shown = await page.$$eval("[aria-label='Buttons and Shoulders'] kbd", (keys) =>
    keys.map((key) => key.textContent),
  );
  // The keys for A, B and X. Escape was pressed while the Y Button was asked for, and must not
  // turn up as a fourth mapping.
  expect(shown).toEqual(["Tab", "Space", "↵"]);
  await pressInEditor("Close");

  await page.locator('::-p-xpath(//*[@role="tab"][normalize-space()="Turbo / Macros"])').click();
  await pressButton(page, "Record Macro");
  await focusButton("Start Recording");
  await page.keyboard.press("Enter");
  await waitForText("Pause Recording");
  // The focused button has just been pressed with Enter to begin the recording. This second Enter
  // has to become a step and not press the button again.
  await page.keyboard.press("Enter");
  await waitForText("1 step");
  await page.keyboard.press("Escape");
  await waitForText("Recording paused.");
});

test("three recorded steps run after Menu is let go", async () => {
  await pads.plugIn(0, xbox360);
  await openControllers("Turbo / Macros");
  await pressButton(application.page, "Record Macro");
  await type("Macro name", "Combo");
  await pressInEditor("Start Recording");
  // South is recorded as b, the X key as a, and south as b again, which is the order expected from
  // the game at the end.
  await pads.press(0, "south");
  await application.page.keyboard.press("KeyX");
  await pads.press(0, "south");
  await waitForText("3 steps");
  await chooseOption(application.page, "Timing", "Custom (140 ms)");
  // Three clicks select the number that is there, so that typing replaces it instead of adding to
  // it.
  await application.page.locator('[aria-label="Delay between presses"]').click({ count: 3 });
  await application.page.keyboard.type("90");
  await pressInEditor("Save Macro");
  await waitForText("3 steps at 90 ms");

  await pressButton(application.page, "Shortcuts");
  await pressButton(application.page, "Create Shortcut");
  await chooseOption(application.page, "Action", "Run Macro");
  await chooseOption(application.page, "Controller shortcut", "Right Stick Click");
  await pressInEditor("Save Shortcut");
  await waitForText("Run Combo");
  await waitForStatus("Saved");
  await closeSettings();

  await play();
  await pads.hold(0, ["home"]);
  await pads.hold(0, ["home", "r3"]);
  // Gives a macro that starts too early half a second to show itself. While Home is still held,
  // the game may receive no button at all.
  await delay(500);
  expect((await readPresses()).filter((it) => it !== "")).toEqual([]);
  await passTime(application.page, 0);
  await pads.hold(0, []);
  // Goes through the macro state by state: each one must have reached the runner before time moves
  // on. 35 ms are given to a held button and 91 ms to a pause, one more than the 90 ms saved
  // above.
  for (const button of ["b", "", "a", "", "b", ""]) {
    await expect.poll(readHeldButtons).toEqual([button, "", "", ""]);
    await passTime(application.page, button ? 35 : 91);
  }
  // The polls above see only the latest state. This list of all changes shows that nothing else
  // came in between.
  expect(await readPresses()).toEqual(["b", "", "a", "", "b", ""]);
});

test("the own pad stays Player 1 while another one is on, and a new one plays as the next player", async () => {
  await pads.plugIn(0, own);
  await openControllers("Overview");
  await waitForStatus("Saved");
  await closeSettings();
  await pads.unplug(0);
  await pads.plugIn(1, xbox360);
  await openControllers("Overview");
  // The own pad was saved as Player 1 and keeps that place while it is unplugged, so the other pad
  // is shown as the second.
  await expect.poll(() => readShown(`${xboxName} player assignment`)).toBe("Player 2");
  await expect.poll(readStoredPads).toEqual([`0:${own}`, `1:${xbox360}`]);
  await closeSettings();

  await play();
  await pads.hold(1, ["south"]);
  // In the game the places close up: with the own pad away, the pad assigned to Player 2 plays as
  // the first player, and the new pad after it as the second.
  await expect.poll(readHeldButtons).toEqual(["b", "", "", ""]);
  await pads.hold(1, []);
  await pads.plugIn(2, "New Pad (STANDARD GAMEPAD Vendor: 057e Product: 2009)");
  await pads.hold(2, ["south"]);
  await expect.poll(readHeldButtons).toEqual(["", "b", "", ""]);
});

test("a pad made Player 1's trades places with theirs and keeps its profile", async () => {
  await pads.plugIn(0, own);
  await pads.plugIn(1, xbox360);
  await openControllers("Overview");
  await chooseOption(application.page, `${xboxName} profile`, "Standard Gamepad");
  await chooseOption(application.page, `${xboxName} player assignment`, "Player 1");
  await waitForStatus("Saved");
  // The profile was chosen while this pad was Player 2. It has to move along with the pad and not
  // stay with the place.
  expect(await readShown(`${xboxName} profile`)).toBe("Standard Gamepad");
  await closeSettings();
  await play();
  await pads.hold(0, ["south"]);
  await expect.poll(readHeldButtons).toEqual(["", "b", "", ""]);
  await pads.hold(1, ["east"]);
  // Slot 0 still holds south, so both players show: the pad in slot 1 is now the first, the own
  // pad in slot 0 the second.
  await expect.poll(readHeldButtons).toEqual(["a", "b", "", ""]);
});

test("what can't be stored is kept until it can", async () => {
  const settingsPath = path.join(
    application.profileFolder,
    "user-data",
    "retrovane-desktop-settings.json",
  );
  await openControllers("Advanced");
  await chooseOption(application.page, "Stick deadzone", "Forgiving - 0.25");
  await waitForStatus("Saved");
  // A folder takes the place of the settings file, so that writing the file fails until the folder
  // is gone again.
  await rename(settingsPath, `${settingsPath}.away`);
  await mkdir(settingsPath);
  await chooseOption(application.page, "Stick deadzone", "Tight - 0.12");
  await waitForStatus("Save failed - retrying");
  await waitForStatus("Save failed");
  await rm(settingsPath, { recursive: true });
  await rename(`${settingsPath}.away`, settingsPath);
  // Only this change is made after storing works again. The file that was moved back still holds
  // 0.25, so finding 0.12 in it afterwards proves that the failed change was kept and written
  // along.
  await chooseOption(application.page, "Stick direction sensitivity", "Firm - 0.65");
  await waitForStatus("Saved");
  const stored = JSON.parse(await readFile(settingsPath, "utf8"));
  expect(stored.controllerSettings.advanced).toMatchObject({ axisThreshold: 0.65, deadzone: 0.12 });
});

test("a button remapped in the pause menu means something else until the game closes", async () => {
  await pads.plugIn(0, xbox360);
  await play();
  await pads.press(0, "home");
  await pressButton(application.page, "Controllers");
  await pressButton(application.page, "Map for this game");
  await skipTo("A");
  await capture("start", "Select");
  await pressInEditor("Cancel");
  await application.page.waitForSelector("[role=dialog] [aria-live] strong", { hidden: true });
  await pads.hold(0, []); // until it was seen at rest
  await pads.hold(0, ["home"]);
  await delay(500);
  await pads.hold(0, []);
  await application.page.waitForSelector("[aria-label='In-game menu']", { hidden: true });
  await waitUntilGameRuns(application.page);
  await pads.hold(0, ["start"]);
  await expect.poll(readHeldButtons).toEqual(["a start", "", "", ""]);
  await pads.hold(0, []);
  await closeGame(application.page);
  // A new game of the same file: without the mapping made in the pause menu, start means just
  // start again.
  await expectButtons({ start: "start" });
});

/**
 * Also serves as the restart within a test. The pads are made last, because the page they drive
 * exists only once the application has started.
 */
async function start(): Promise<void> {
  await application.start({ fakeRunner: "[size 256 384]" });
  pads = new ScriptedPads(application.page);
}

/** In the editor that lies on top. */
async function pressInEditor(name: string): Promise<void> {
  await application.page.locator(`::-p-xpath(${inEditor(name)})`).click();
}

/**
 * The parentheses matter: they make last() count all dialogs of the page in document order, while
 * without them it would count within each parent. The name goes into the path between double
 * quotes, so it can't contain any.
 */
function inEditor(button: string): string {
  return `(//*[@role="dialog"])[last()]//button[normalize-space()="${button}"]`;
}

async function openControllers(tab: string): Promise<void> {
  const { page } = application;
  await pressButton(page, "Settings");
  await page.locator('nav[aria-label="Settings"] ::-p-text(Controllers)').click();
  await page.locator(`::-p-xpath(//*[@role="tab"][normalize-space()="${tab}"])`).click();
}

async function closeSettings(): Promise<void> {
  await pressButton(application.page, "Done");
  // The dialog has to be gone before a test goes on to what lies behind it.
  await application.page.waitForSelector("[role=dialog]", { hidden: true });
}

async function play(): Promise<void> {
  await chooseGame(application.page, "paper moon");
  await waitForSession(application.page);
}

/**
 * Plays a game of its own and closes it, so none may be running. Whatever the slot, the buttons
 * are expected from Player 1. Waiting for rest after each button keeps the next check from being
 * met by the state before it.
 */
async function expectButtons(
  expected: Partial<Record<PadButton, string>>,
  slot = 0,
): Promise<void> {
  await play();
  for (const [button, pressed] of Object.entries(expected)) {
    await pads.hold(slot, [button as PadButton]);
    await expect.poll(readHeldButtons).toEqual([pressed, "", "", ""]);
    await pads.hold(slot, []);
    await expect.poll(readHeldButtons).toEqual(["", "", "", ""]);
  }
  await closeGame(application.page);
}

/** In the mapper, up to the control with this name. */
async function skipTo(control: string): Promise<void> {
  const readControl = () =>
    application.page.$eval("[role=dialog] [aria-live] strong", (it) => it.textContent);
  // Gives up after 31 skips, so that a name the mapper never asks for ends with a clear message.
  for (let skipped = 0; (await readControl()) !== control; skipped++) {
    if (skipped > 30) throw new Error(`Nobody asks for ${control}.`);
    await pressInEditor("Skip");
  }
}

/** Presses the button that is asked for, and waits for the next question. */
async function capture(button: PadButton, nextControl: string): Promise<void> {
  await pads.press(0, button);
  await waitForControl(nextControl);
}

/** Until the mapper asks for it. */
async function waitForControl(name: string): Promise<void> {
  await waitUntil(
    application.page,
    (control) =>
      document.querySelector("[role=dialog] [aria-live] strong")?.textContent === control,
    name,
  );
}

function readShown(select: string): Promise<string | null> {
  return application.page.$eval(`[aria-label="${select}"]`, (it) => it.textContent);
}

async function type(field: string, text: string): Promise<void> {
  await application.page.locator(`input[aria-label="${field}"]`).fill(text);
}

/**
 * Any part of the page's text will do, unlike in waitForStatus, where the whole text must match so
 * that "Save failed" isn't taken for "Save failed - retrying".
 */
async function waitForText(text: string): Promise<void> {
  await waitUntil(
    application.page,
    (expected) => document.body.textContent.includes(expected),
    text,
  );
}

/** What the page says of the last change. */
async function waitForStatus(status: string): Promise<void> {
  await waitUntil(
    application.page,
    (expected) =>
      [...document.querySelectorAll("[role=status]")].some((it) => it.textContent === expected),
    status,
  );
}

/**
 * Gives the pads of the first two players, each as its slot, a colon and its id, or undefined as
 * long as no settings are stored.
 */
async function readStoredPads(): Promise<(string | null | undefined)[] | undefined> {
  return application.page.evaluate(async () => {
    const settings = await window.retrovaneDesktop.getControllerSettings();
    return settings?.playerAssignments
      .slice(0, 2)
      .map(({ primaryControllerId }) => primaryControllerId);
  });
}

/**
 * Makes one entry of each command, with one text per player that joins the held buttons. If Player
 * 1 holds a and start and the others nothing, that is ["a start", "", "", ""].
 */
async function readInputs(): Promise<string[][]> {
  const commands = await application.readRunnerCommands();
  return commands
    .filter(({ name }) => name === "setInputState")
    .map(({ payload }) =>
      (payload as SetInputStatePayload).inputState.players.map(({ buttons }) =>
        buttons
          .filter(({ pressed }) => pressed)
          .map(({ buttonId }) => buttonId)
          .join(" "),
      ),
    );
}

/**
 * Undefined before the first command, which is why callers poll.
 */
async function readHeldButtons(): Promise<string[] | undefined> {
  return (await readInputs()).at(-1);
}

/** What Player 1 did since the first press, each change once. */
async function readPresses(): Promise<string[]> {
  const held = (await readInputs()).map(([player = ""]) => player);
  // From "", b, b, "", a this makes b, "", a. If nothing was pressed, findIndex gives -1 and slice
  // keeps the last entry, an empty text, which a check for no presses has to filter out.
  return held
    .slice(held.findIndex((it) => it !== ""))
    .filter((it, index, all) => it !== all[index - 1]);
}
