import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import type { LibraryGame } from "@retrovane/shared/library";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { createProfileRoot, removeFolder } from "../application.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { pressA, waitForPicture } from "./game-picture.ts";
import { NetplayPlayer } from "./netplay-player.ts";
import { keepScreenshotOfFailure } from "./screenshots.ts";

let services: LocalServices;
let profileRoot: string;
let folder: string;
let host: NetplayPlayer;
let guest: NetplayPlayer;
let games: LibraryGame[];

beforeAll(async () => {
  [services, profileRoot, folder] = await Promise.all([
    startLocalServices(),
    createProfileRoot(),
    mkdtemp(path.join(tmpdir(), "retrovane-games-")),
  ]);
  const filePath = await writeTestGame("snes.sfc", folder);
  [host, guest] = await Promise.all([
    NetplayPlayer.start({ profile: "host", profileRoot, services }),
    NetplayPlayer.start({ profile: "guest", profileRoot, services }),
  ]);
  games = await Promise.all([host.addGame(filePath), guest.addGame(filePath)]);
});

afterAll(async () => {
  await Promise.all([host?.stop(), guest?.stop()]);
  await services.stop();
  await Promise.all([removeFolder(profileRoot), removeFolder(folder)]);
});

afterEach(async (context) => {
  await keepScreenshotOfFailure(context, host.application.page);
});

test("two players play one game, and pause it at the same frame", async () => {
  const [hostGame, guestGame] = games as [LibraryGame, LibraryGame];
  await guest.join(await host.host(hostGame, "snes9x"), guestGame);
  await waitForBoth("playing");
  await pressA(host.application.page);
  await waitForPicture(guest.application.page, ({ presses }) => presses === 1);
  await pressA(guest.application.page);

  await guest.ask("requestDesktopNetplaySessionPause", { reason: "menu" });
  await waitForBoth("paused");
  const [state, otherState] = await Promise.all([host.readState(), guest.readState()]);
  expect(state.equals(otherState)).toBe(true);
});

async function waitForBoth(phase: Parameters<NetplayPlayer["waitForPhase"]>[0]): Promise<void> {
  await Promise.all([host.waitForPhase(phase), guest.waitForPhase(phase)]);
}
