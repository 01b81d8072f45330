/*
 * Feeds keys, scripted gamepads and the mouse into the page and checks what reaches the runner at
 * the other end. A fresh application with a fake runner and a new set of pads is made before each
 * test, and `play` then imports and starts a game, without which there is no session to send input
 * to. Checks read the runner's recorded commands: the last input state for what is held now, and
 * the whole list for what was triggered. They mostly poll, because input takes a while to travel
 * from the page to the runner.
 */
import { writeFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { SetInputStatePayload } from "@retrovane/shared/emulation";
import { beforeEach, expect, test } from "vitest";
import { chooseGame, passTime, waitForSession, waitUntilGameRuns } from "./playing.ts";
import { ScriptedPads } from "./scripted-pads.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

let pads: ScriptedPads;

// What the runner is sent is read from one that plays nothing, so any console will do.
beforeEach(async () => {
  await application.start({ fakeRunner: "[size 256 384]" });
  // Bound to the page of the application just started, so it must be made anew after every start.
  pads = new ScriptedPads(application.page);
});

test("keyboard and two pads play for their own players, the stick as the console's own", async () => {
  await pads.plugIn(0);
  await pads.plugIn(1);
  await play("harbor lights.z64");
  await application.page.keyboard.down("KeyZ");
  // The pad in slot 0 and the keyboard both belong to the first player. Z gives b and the pad adds
  // l, hence "b l", while the second pad's south button is the second player's b.
  await pads.hold(0, ["l"], [0.5, 0]);
  await pads.hold(1, ["south"]);
  await expect.poll(readHeldButtons).toEqual(["b l", "b", "", ""]);
  const { inputState } = await readLastInput();
  // Half a tilt arrives as about 0.267 and not as 0.5, so the stick's value is reshaped on its way
  // to the console.
  expect(inputState.players[0]?.analog.left.x).toBeCloseTo(0.267, 3);

  await application.page.keyboard.up("KeyZ");
  await pads.hold(0, []);
  await pads.hold(1, []);
  await expect.poll(readHeldButtons).toEqual(["", "", "", ""]);
});

test("Select and Start pause the game, and with a button of a shortcut only run that", async () => {
  await pads.plugIn(0);
  await play("harbor lights.z64");
  // Select and Start are held first and R joins them, the way fingers land one after another. The
  // pair alone must not pause yet, because it may still become a shortcut.
  await pads.hold(0, ["select", "start"]);
  await pads.hold(0, ["select", "start", "r"]);
  await expect.poll(() => readCommands("saveState")).toMatchObject([{ slotId: "quick-save" }]);
  await pads.hold(0, []);
  // Everything was let go before, so this is the pair on its own. Exactly one pause in the whole
  // test shows that the shortcut above didn't cause one too.
  await pads.press(0, "select", "start");
  await expect.poll(() => readCommands("pause")).toHaveLength(1);
  // The buttons of the combination must not stay pressed in the game.
  expect(await readHeldButtons()).toEqual(["", "", "", ""]);
});

test("Menu opens the menu whatever both players hold, and Select and Start close it", async () => {
  await pads.plugIn(0);
  await pads.plugIn(1);
  await play("night ferry.nds");
  // Held by the player who opens and closes the menu through the whole round, as if the button
  // were jammed.
  const stuck = "r2";
  // Both rounds do the same with the players' roles exchanged, so the menu has to obey either pad.
  for (const [player, other] of [
    [0, 1],
    [1, 0],
  ] as const) {
    await pads.hold(player, [stuck, "l", "down"]);
    await pads.hold(other, ["r", "south"]);
    // Home joins buttons that are already down, and the other player's buttons change while it is
    // held. Neither may keep the menu from opening or turn into a shortcut.
    await pads.hold(player, [stuck, "l", "down", "home"]);
    await pads.hold(other, ["r", "l", "up"]);
    await pads.hold(player, [stuck, "l"]);
    await application.page.waitForSelector("[aria-label='In-game menu']");
    await pads.hold(other, []);
    // Select goes down first, then Start, and then Select is let go, with the jammed button held
    // all the while. The menu has to close all the same.
    await pads.hold(player, [stuck, "select"]);
    await pads.hold(player, [stuck, "select", "start"]);
    await pads.hold(player, [stuck, "start"]);
    await application.page.waitForSelector("[aria-label='In-game menu']", { hidden: true });
    // The next round begins with a running game again, or Home would meet a menu that is still
    // closing.
    await waitUntilGameRuns(application.page);
  }
  // Read once after both rounds, so a shortcut set off in either of them shows up here.
  const commands = (await application.readRunnerCommands()).map(({ name }) => name);
  const ofShortcuts = ["loadState", "saveReplayClip", "saveState", "startClipRecording"];
  expect(commands.filter((name) => ofShortcuts.includes(name))).toEqual([]);
});

test("a wheel's pedals, which rest at their ends, don't move the menu's highlight, but its buttons do", async () => {
  const { page } = application;
  // The two middle axes rest at 1, the end of their range, which on a stick would mean a full
  // push.
  const pedals = [0, 1, 1, 0];
  await pads.plugIn(0, "Driving Wheel (Vendor: 1111 Product: 2222)");
  await pads.hold(0, [], pedals);
  await play("night ferry.nds");
  await page.keyboard.press("Escape");
  await page.waitForSelector("[aria-label='In-game menu']");
  const readHighlight = () =>
    page.$eval("[aria-label='Pause menu actions'] [data-selected=true]", (it) => it.textContent);
  await delay(600); // a direction that is held moves it sooner
  expect(await readHighlight()).toBe("Resume Game");
  const down = "l3"; // by its number, as nobody knows the wheel
  // The axes are passed again so that the button is the one thing that changes.
  await pads.hold(0, [down], pedals);
  await expect.poll(readHighlight).toBe("Save Slots");
});

test("pads that slept come back to their players in any order, and the menu says so", async () => {
  const { page } = application;
  // The names differ, which is what lets a pad be recognised when it returns in another slot.
  const [first, second] = ["Mine (STANDARD GAMEPAD)", "Yours (STANDARD GAMEPAD)"];
  await pads.plugIn(0, first);
  await pads.plugIn(1, second);
  await play("night ferry.nds");
  await pads.hold(1, ["south"]);
  await expect.poll(readHeldButtons).toEqual(["", "b", "", ""]);
  await pads.unplug(0);
  await pads.unplug(1);
  // Unplugging has to release what the pad held, or the second player's b would stay pressed.
  await expect.poll(readHeldButtons).toEqual(["", "", "", ""]);

  // The second pad wakes first and gets slot 0, yet it still plays for the second player: the
  // pad's name decides and not its slot.
  await pads.plugIn(0, second);
  await pads.hold(0, ["south"]);
  await expect.poll(readHeldButtons).toEqual(["", "b", "", ""]);
  await pads.plugIn(1, first);
  await pads.hold(1, ["east"]);
  await expect.poll(readHeldButtons).toEqual(["a", "b", "", ""]);
  await pads.hold(0, []);
  // Slot 0 now holds the second player's pad. Home opens the menu, and three steps down and south
  // choose the entry whose page names the pads.
  for (const button of ["home", "down", "down", "down", "south"] as const) {
    await pads.press(0, button);
  }
  await page.waitForSelector("[aria-label='Player 1'] [aria-pressed=true] ::-p-text(Mine)");
});

test("the picture of a console with a touch screen is touched, also beyond its edge", async () => {
  const { page } = application;
  await play("night ferry.nds");
  const canvas = await page.waitForSelector("canvas");
  const { height = 0, width = 0, x = 0, y = 0 } = (await canvas?.boundingBox()) ?? {};
  const readPointer = async () => (await readLastInput()).inputState.pointer;

  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await expect.poll(readPointer).toMatchObject({ pressed: true });
  // The pointer is 50 pixels to the right of the picture with the button still down. The touch
  // goes on, with x held at 32767, the largest signed 16-bit number.
  await page.mouse.move(x + width + 50, y + height / 2);
  await expect.poll(readPointer).toMatchObject({ pressed: true, x: 32767 });
  await passTime(page, 0);
  await page.mouse.up();
  // The release is reported at the last place touched, and the pointer becomes null once more time
  // has passed. The passTime calls on either side keep these two states apart.
  await expect.poll(readPointer).toMatchObject({ pressed: false, x: 32767 });
  await passTime(page, 91);
  await expect.poll(readPointer).toBeNull();
});

/**
 * Writes the file, imports it and starts it under the title taken from its name: "night ferry.nds"
 * is played as "night ferry". It returns once a session exists, so input sent afterwards has a
 * game to go to.
 */
async function play(fileName: string): Promise<void> {
  // The .z64 and .nds files get the same bytes, which is enough for a runner that plays nothing.
  const content = Buffer.alloc(4096);
  content.writeUInt32BE(0x80371240); // how a Nintendo 64 game begins
  await writeFile(path.join(application.folder, fileName), content);
  await application.page.evaluate(
    (filePath) =>
      window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: [filePath] }),
    path.join(application.folder, fileName),
  );
  await chooseGame(application.page, path.parse(fileName).name);
  await waitForSession(application.page);
}

/**
 * Gives the payload its type for the one command whose content is read in detail; other names
 * yield unknown.
 */
async function readCommands(name: "setInputState"): Promise<SetInputStatePayload[]>;
async function readCommands(name: string): Promise<unknown[]>;
async function readCommands(name: string): Promise<unknown[]> {
  const commands = await application.readRunnerCommands();
  return commands.filter((command) => command.name === name).map(({ payload }) => payload);
}

async function readLastInput(): Promise<SetInputStatePayload> {
  // The state sent last is the one in force. If there is none yet, the error counts as a failed
  // try inside expect.poll, which then asks again.
  const last = (await readCommands("setInputState")).at(-1);
  if (!last) throw new Error("The runner got no input.");
  return last;
}

/** Of each player. */
async function readHeldButtons(): Promise<string[]> {
  // One string for each player, with the names in the order of the state's own button list and not
  // in the order of pressing. A player who holds nothing gives "".
  const { inputState } = await readLastInput();
  return inputState.players.map(({ buttons }) =>
    buttons
      .filter(({ pressed }) => pressed)
      .map(({ buttonId }) => buttonId)
      .join(" "),
  );
}
