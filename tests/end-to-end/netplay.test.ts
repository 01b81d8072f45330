/*
 * Plays one game in two applications joined by a room, and checks that both stay equal through
 * pauses, broken lines and a forced difference. The pair and its imported game are made once and
 * shared by the tests, most of which begin by hosting and joining a new room. Pictures show what
 * reached the other side, and saved states are compared byte by byte while both games are paused.
 * The last test takes the way through a lobby instead, with a game that the guest doesn't have.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { pressA, waitForPicture } from "./game-picture.ts";
import { leaveOutAfterFailure } from "./leave-out-after-failure.ts";
import type { NetplayPlayer } from "./netplay-player.ts";
import { waitUntilGameRuns } from "./playing.ts";
import { keepScreenshotOfFailure } from "./screenshots.ts";
import { TwoPlayers } from "./two-players.ts";

let players: TwoPlayers;
let host: NetplayPlayer;
let guest: NetplayPlayer;
let games: [LibraryGame, LibraryGame];

beforeAll(async () => {
  players = await TwoPlayers.start();
  ({ guest, host } = players);
  games = await players.addTestGame("snes.sfc");
});

// `players` is still undefined if the start failed, and the optional call keeps that first error
// from being joined by a second.
afterAll(() => players?.stop());

leaveOutAfterFailure();

afterEach(async (context) => {
  await keepScreenshotOfFailure(context, host.application.page);
});

test("two players play one game, pause it at the same frame, and find each other again", async () => {
  await play();
  await pressA(host.application.page);
  await waitForPicture(guest.application.page, ({ presses }) => presses === 1);
  await guest.application.page.keyboard.down("KeyX"); // with which the second player holds the square
  // The key is held in the guest's window and the stillness is looked for in the host's, so this
  // passes only if the guest's input reaches the other game.
  await expect.poll(() => standsStill(host)).toBe(true);
  await guest.application.page.keyboard.up("KeyX");
  await expect.poll(() => standsStill(guest)).toBe(false);

  await expectEqualGames();

  // The wait is listed first, so it has begun before the line is cut and a short recovery isn't
  // missed.
  await Promise.all([players.waitForPhase("recovering"), guest.line.cut("close", 1000)]);
  await players.waitForPhase("playing");
  await pressA(host.application.page);
  // One press came before the break and one after it. A count of 2 shows that the game went on
  // from where it was, as a restarted one would show 1.
  await waitForPicture(guest.application.page, ({ presses }) => presses === 2);
  await expectEqualGames();
});

test("who has paused keeps the menu and the pause, though the line breaks and takes the request with it", async () => {
  await play();
  const { page } = host.application;
  await waitUntilGameRuns(page);
  // Swallowing begins before Escape is pressed, so that the request to pause goes into a line that
  // delivers nothing, and the cut then ends that line.
  host.line.swallow(2000);
  await page.keyboard.press("Escape");
  await page.waitForSelector("[aria-label='In-game menu']");
  host.line.cut("error");
  await players.waitForPhase("paused");
  await Promise.all([players.waitForPhase("recovering"), guest.line.cut("close", 500)]);
  await players.waitForPhase("paused");
  // `expectEqualGames` won't do here: it asks for a pause and a resume of its own, and would
  // disturb the pause that is being tested.
  await expectEqualStates();
  expect(await page.$("[aria-label='In-game menu']")).not.toBeNull();
  await page.keyboard.press("Escape");
  await players.waitForPhase("playing");
});

test("a game that got out of step is repaired", async () => {
  await play();
  const { gameId } = (await guest.getSession()) as RunnerActiveSession;
  // The cheat is set for the guest alone, so the two games drift apart although they get the same
  // input.
  const [cheat] = await guest.ask("saveManualCheatSet", {
    enabled: true,
    gameId,
    input: "7E000355", // where the square is
    name: "Only here",
    platformId: "snes",
    type: "AUTODETECT",
  });
  await expect.poll(isOutOfStep).toBe(true);
  await Promise.all([
    players.waitForPhase("syncingState"),
    guest.ask("deleteCheatSet", { cheatSetId: cheat?.id ?? "", gameId }),
  ]);
  await players.waitForPhase("playing");
  await expectEqualGames();
});

test("both games end when one player closes it, and the other learns why", async () => {
  await play();
  await host.ask("closeRom", (await host.getSession()) as RunnerActiveSession);
  await guest.waitForPhase("error");
  expect(guest.room?.errorMessage).toBe("Player 1 left netplay.");
  await expect.poll(() => guest.getSession()).toBeNull();
});

test("a guest who lacks the game borrows it in the lobby, for as long as it is played", async () => {
  const rom = await readFile(path.join(players.folder, "snes.sfc"));
  // One changed byte is enough to make this another game to the hash check, while it still plays
  // like the first.
  rom.writeUInt8(0x21, 0x7fc0); // in its title, which no code reads
  await writeFile(path.join(players.folder, "rare.sfc"), rom);
  const game = await host.addGame(path.join(players.folder, "rare.sfc"));
  const [, guestGame] = games;
  const room = await host.host(game, "snes9x");
  // The guest offers its own "snes" for a room that was made with "rare". The refusal must also
  // leave no session behind.
  await expect(guest.join(room, guestGame)).rejects.toThrow("does not match the invite hash");
  expect(await guest.getSession()).toBeNull();
  await host.ask("leaveDesktopNetplayRoom", {});

  const { inviteCode } = await host.ask("createDesktopNetplayLobby", {
    initialLibraryGameId: game.id,
  });
  await guest.ask("joinDesktopNetplayLobby", { inviteCode: String(inviteCode) });
  const readLobby = () => guest.ask("getDesktopNetplayLobbyStateSnapshot");
  // The path appears some time after joining, hence the poll; `expect.any(String)` matches neither
  // null nor undefined.
  await expect
    .poll(async () => (await readLobby()).selectedTemporaryRomFilePath)
    .toEqual(expect.any(String));
  const { lobby, selectedTemporaryRomFilePath } = await readLobby();
  const temporaryRomFilePath = String(selectedTemporaryRomFilePath);
  const proposalId = lobby?.selectedGame?.proposalId ?? "";
  // Both players report on the same proposal before the host launches it.
  for (const player of [host, guest]) {
    const readiness = { detail: null, proposalId, status: "ready" } as const;
    await player.ask("setDesktopNetplayLobbyGameReadiness", readiness);
  }
  await host.ask("launchDesktopNetplayLobbyGame", { proposalId });
  await players.waitForPhase("playing");
  await guest.ask("leaveDesktopNetplayLobby", {});
  // Leaving the lobby must not take the borrowed file away while the room still plays it. Only
  // after the guest has left the room as well is the folder expected to become empty.
  expect(await readFile(temporaryRomFilePath)).toEqual(rom);
  await guest.ask("leaveDesktopNetplayRoom", {});
  // The first `..` only drops the file name, so this is three folders above the one that holds the
  // file: `/a/b/c/d/rare.sfc` gives `/a`.
  const lobbies = path.resolve(temporaryRomFilePath, "../../../..");
  await expect.poll(() => readdir(lobbies)).toEqual([]);
});

async function play(): Promise<void> {
  const [hostGame, guestGame] = games;
  // The inner call is awaited first, so the game runs and the room has its code before the guest
  // joins.
  await guest.join(await host.host(hostGame, "snes9x"), guestGame);
  await players.waitForPhase("playing");
}

async function expectEqualGames(): Promise<void> {
  // Running games would be saved at different moments, so both have to stand before their states
  // can be compared.
  await guest.ask("requestDesktopNetplaySessionPause", { reason: "menu" });
  await players.waitForPhase("paused");
  await expectEqualStates();
  await guest.ask("requestDesktopNetplaySessionResume", { reason: "menu" });
  await players.waitForPhase("playing");
}

async function expectEqualStates(): Promise<void> {
  const [state, otherState] = await Promise.all([host.readState(), guest.readState()]);
  expect(state.equals(otherState)).toBe(true);
}

/** In step the squares are a few columns apart at most. */
async function isOutOfStep(): Promise<boolean> {
  // The picture is awaited until it has a square, so the `?? 0` is there for the type and isn't
  // reached.
  const readSquare = async ({ application }: NetplayPlayer) =>
    (await waitForPicture(application.page, ({ squareX }) => squareX !== null)).squareX ?? 0;
  // The guest is read before and after the host, because a square that moves meanwhile would show
  // a distance that comes from the reading alone. Guest 40, host 90, guest 40 gives true, as 50 is
  // over 30; guest 40, host 90, guest 43 gives false.
  const guestSquare = await readSquare(guest);
  const hostSquare = await readSquare(host);
  const stands = guestSquare === (await readSquare(guest));
  return stands && Math.abs(hostSquare - guestSquare) > 30;
}

/**
 * Compares two readings 200 ms apart. Two pictures without a square also count as still, since
 * null equals null.
 */
async function standsStill({ application: { page } }: NetplayPlayer): Promise<boolean> {
  const { squareX } = await waitForPicture(page);
  await delay(200);
  return (await waitForPicture(page)).squareX === squareX;
}
