/*
 * Plays one long story of two players, a host and a guest, each with an application of their own:
 * they meet in a lobby, launch, lose their connections, crash and come back. The tests depend on
 * their order, as lobby, invite code, saved slot and running game pass from one to the next, and
 * so a failure leaves out the rest. The test game counts presses of A and shows the count in its
 * picture. That number tells both where a game began and whether the two sides agree.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { pressA, waitForPicture } from "./game-picture.ts";
import { leaveOutAfterFailure } from "./leave-out-after-failure.ts";
import type { NetplayPlayer } from "./netplay-player.ts";
import { chooseGame, closeGame, pressButton, waitForSession } from "./playing.ts";
import { keepScreenshotOfFailure } from "./screenshots.ts";
import { TwoPlayers } from "./two-players.ts";

let players: TwoPlayers;
/**
 * Replaced after a crash, as is the guest, so helpers have to read these variables when they run
 * and not keep a player from earlier.
 */
let host: NetplayPlayer;
let guest: NetplayPlayer;
let game: LibraryGame;
/**
 * Set by the first test and used again by the players who return after a crash.
 */
let inviteCode: string | null;

beforeAll(async () => {
  players = await TwoPlayers.start();
  ({ guest, host } = players);
  [game] = await players.addTestGame("snes.sfc");
});

// The players are missing if the start itself failed, and that error should be the one reported.
afterAll(() => players?.stop());

leaveOutAfterFailure();

afterEach(async (context) => {
  await keepScreenshotOfFailure(context, host.application.page);
});

test("two players meet under their names, go on from a saved game, and come back to the lobby", async () => {
  const { page } = host.application;
  await chooseGame(page, game.title);
  const session = await waitForSession(page);
  // Two presses are saved in slot 3, so a game that goes on from there shows 2 and a fresh one
  // shows 0.
  await pressA(page);
  await pressA(page);
  await host.ask("saveState", { sessionId: session.sessionId, slotId: "slot-3" });
  await closeGame(page);

  await pressButton(guest.application.page, "Multiplayer");
  await chooseName(guest, "BobGuest");
  await page.locator(`[aria-label="Open ROM actions for ${game.title}" i]`).click();
  await pressButton(page, "Launch Lobby");
  // Differs from the guest's name in its case alone and still counts as taken.
  await typeName(host, "bobguest");
  await see(host, "That gamer tag is already taken.");
  await chooseName(host, "AnnHost");
  await see(host, "Game and start point");

  ({ inviteCode } = await host.ask("getDesktopNetplayLobbyStateSnapshot"));
  await joinByCode(guest);
  await see(guest, "AnnHost");

  await chooseStart("Load state", "3Slot 3");
  await see(guest, "Slot 3");
  await launch();
  // Both pictures have to show the saved count, which proves that the guest too began from the
  // host's saved game.
  await Promise.all([seePresses(host, 2), seePresses(guest, 2)]);

  // The guest's Escape pauses the game for both, and the second one lets it go on.
  await guest.application.page.keyboard.press("Escape");
  await see(host, "Player 2 paused. Please stand by.");
  await guest.application.page.keyboard.press("Escape");
  await page.waitForSelector("[aria-label='In-game menu']", { hidden: true });
  await pressA(page);
  // The host's press reaches the guest's game: 2 and 1 make 3.
  await seePresses(guest, 3);

  // The guest is watched while the host closes the game; a wait begun afterwards could miss the
  // message.
  await Promise.all([see(guest, "You are back in the lobby."), closeGame(page)]);
  await Promise.all([host, guest].map((player) => see(player, "Game and start point")));
  const { coreId, gameId } = session;
  // Closing must have left an autosave among the slots of netplay, which are listed apart by their
  // mode.
  const slots = await host.ask("listSaveStates", { coreId, gameId, saveDataMode: "netplay" });
  expect(slots.find(({ slotId }) => slotId === "autosave")?.exists).toBe(true);
});

test("the game begins where both lobbies show it, whenever the host's line breaks", async () => {
  // The host chooses while the line swallows what is sent, and then the line breaks. After the
  // connection is back, both lobbies must still come to show the same starting point.
  host.line.swallow(60_000);
  await chooseStart("Start fresh", "Use Start Fresh");
  host.line.cut("error");
  host.line.swallow(0);
  await Promise.all([host, guest].map((player) => see(player, "Starting point: Start fresh")));
  // True once the guest knows of the launch. The optional chaining makes a missing lobby count as
  // not yet.
  const isLaunchHeard = async () => {
    const { lobby } = await guest.ask("getDesktopNetplayLobbyStateSnapshot");
    return lobby?.pendingLaunch != null;
  };
  await playAcrossBreak(isLaunchHeard, 0);

  await chooseStart("Load state", "3Slot 3");
  await see(guest, "Starting point: Slot 3");
  // Remembers how much the host had been told already, so that a room opened for the earlier game
  // isn't taken for the new one.
  const { length } = host.told;
  const isRoomOpen = async () =>
    host.told.slice(length).some(({ phase }) => phase === "waitingForGuest");
  await playAcrossBreak(isRoomOpen, 2);
});

test("a room that the relay refuses leaves the players in their lobby, and no game", async () => {
  // Applies to the next request for a room alone, so the second launch below goes through.
  players.services.switches.once("POST /v1/rooms", { status: 503 });
  await pressButton(host.application.page, "Launch");
  await see(host, "Multiplayer launch failed");
  await expect.poll(() => host.getSession()).toBeNull();
  await see(host, "Game and start point");
  // The guest has to have dropped the failed launch before the host tries again.
  await expect
    .poll(async () => (await guest.ask("getDesktopNetplayLobbyStateSnapshot")).lobby?.pendingLaunch)
    .toBeNull();

  await pressButton(host.application.page, "Launch");
  await players.waitForPhase("playing");
  // The refused launch left the starting point as it was: slot 3, with its 2 presses.
  await Promise.all([seePresses(host, 2), seePresses(guest, 2)]);
  // The line stays broken until it is mended, which leaves time to see the explanation.
  guest.line.cut("error", Infinity);
  const explanation = "Connection interrupted. Trying to reconnect.";
  await see(host, explanation);
  guest.line.mend();
  await host.waitForPhase("playing");
  await host.application.page.waitForSelector(`::-p-text(${explanation})`, { hidden: true });
  await pressA(host.application.page);
  await seePresses(guest, 3);
});

test("who comes back after a crash plays on, or starts from the point that the lobby shows", async () => {
  // A crash gives back a new player, and the old one's page is gone, so the variable must be set
  // before anything else is done.
  guest = await players.crash("guest");
  await pressButton(guest.application.page, "Multiplayer");
  await joinByCode(guest);
  await players.waitForPhase("playing");
  // No launch was needed: the guest is back in the running game, which still stands at the 3
  // presses of the test before.
  await seePresses(guest, 3);

  host = await players.crash("host");
  await pressButton(host.application.page, "Multiplayer");
  await joinByCode(host);
  // After the host's crash the lobby shows a fresh start, although slot 3 was chosen before. What
  // counts is that the game then follows what is shown, hence 0 presses.
  await Promise.all([host, guest].map((player) => see(player, "Starting point: Start fresh")));
  await launch();
  await Promise.all([seePresses(host, 0), seePresses(guest, 0)]);
});

/**
 * Both have to be ready before the host presses Launch. It returns when both sides are playing.
 */
async function launch(): Promise<void> {
  await pressButton(guest.application.page, "Ready Up");
  await pressButton(host.application.page, "Ready Up");
  await pressButton(host.application.page, "Launch");
  await players.waitForPhase("playing");
}

async function chooseStart(mode: string, point: string): Promise<void> {
  const { page } = host.application;
  await pressButton(page, "Starting point");
  await pressButton(page, mode);
  await pressButton(page, point);
  // Waits for the dialog to go, as it would otherwise lie over the buttons pressed next.
  await page.waitForSelector("::-p-text(Choose Starting Point)", { hidden: true });
}

/** The break may end the launch: then the players try again, as people do. */
async function playAcrossBreak(isTime: () => Promise<boolean>, presses: number): Promise<void> {
  // Runs inside the page and so can't use anything from outside itself. It presses at most one
  // button a time, the last enabled one whose whole text fits, and does nothing if there is none.
  const pressNext = () => {
    const steps = [...document.querySelectorAll("button:enabled")] as HTMLButtonElement[];
    steps.findLast(({ textContent }) => /^(Ready Up|Launch)$/.test(textContent))?.click();
  };
  const breakLine = async () => {
    // Asks every 5 milliseconds, so that the line is cut very soon after the awaited moment, while
    // the launch is still under way.
    await expect.poll(isTime, { interval: 5 }).toBe(true);
    host.line.cut("error");
  };
  // Each try presses whatever comes next for both players and then reports their phases. A launch
  // that the break ended is thus begun again.
  const play = async () => {
    for (const { application } of [guest, host]) await application.page.evaluate(pressNext);
    return [host.room?.phase, guest.room?.phase];
  };
  const bothPlay = expect.poll(play, { interval: 200 }).toEqual(["playing", "playing"]);
  // The two have to run together: the moment to cut comes about through the presses, and the game
  // may need more presses after the cut.
  await Promise.all([breakLine(), bothPlay]);
  await Promise.all([seePresses(host, presses), seePresses(guest, presses)]);
  await Promise.all([host.waitForPhase("playing"), guest.waitForPhase("playing")]);
  await closeGame(host.application.page);
  await Promise.all([host, guest].map((player) => see(player, "Game and start point")));
}

async function joinByCode({ application: { page } }: NetplayPlayer): Promise<void> {
  await page.locator('input[aria-label="Invite code"]').click();
  // Typed in lower case and without the dash, as people may do; the field has to accept it all the
  // same.
  await page.keyboard.type((inviteCode ?? "").replace("-", "").toLowerCase());
  await pressButton(page, "Check");
  await pressButton(page, "Join");
}

async function typeName(player: NetplayPlayer, name: string): Promise<void> {
  await player.application.page.locator('input[aria-label="Gamer tag"]').fill(name);
}

async function chooseName(player: NetplayPlayer, name: string): Promise<void> {
  await typeName(player, name);
  // The name has to be confirmed as free before it can be saved.
  await see(player, "Available");
  await pressButton(player.application.page, "Save and Continue");
}

async function see({ application }: NetplayPlayer, text: string): Promise<void> {
  await application.page.waitForSelector(`::-p-text(${text})`, { visible: true });
}

/** Which the test game counts, so that they tell where it began. */
async function seePresses({ application }: NetplayPlayer, count: number): Promise<void> {
  await waitForPicture(application.page, ({ presses }) => presses === count);
}
