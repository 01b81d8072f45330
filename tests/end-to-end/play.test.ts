/*
 * Plays the test games in the application and checks what outlasts the moment: states,
 * screenshots, clips, recordings and the games' own saves. The application is started and its
 * library filled once, and the tests share both, so one may find what an earlier one left. A game
 * is started from the list or straight through the page's bridge, and either way its session is
 * awaited before the picture or the bridge is used. Any game still running is closed ahead of the
 * next test.
 */
import { readFile } from "node:fs/promises";
import path from "node:path";
import type { LibraryGame } from "@retrovane/shared/library";
import { beforeAll, beforeEach, expect, test } from "vitest";
import { type TestGameName, testGames, writeTestGame } from "../fixtures/games/build.ts";
import { playOn, pressA, waitForPicture } from "./game-picture.ts";
import { chooseGame, waitForSession } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication("all");

let games: LibraryGame[];

beforeAll(async () => {
  await application.start();
  const importedSourcePaths = await Promise.all(
    Object.keys(testGames).map((name) => writeTestGame(name as TestGameName, application.folder)),
  );
  const library = await application.page.evaluate(
    (paths) => window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: paths }),
    importedSourcePaths,
  );
  games = library.libraryGames;
});

// Closing comes before a test and not after it, so a game left over by a failed test is dealt with
// as well.
beforeEach(closeGame);

test.each(["game boy", "nes", "snes", "game boy advance"])(
  "plays a %s game from the list, by keyboard",
  async (title) => {
    await play(title);
    const { squareX } = await waitForPicture(application.page);
    // A square at another column shows that the game moves on and that this isn't just its first
    // frame. A picture without a square would also differ, so null is ruled out.
    await waitForPicture(
      application.page,
      (picture) => picture.squareX !== null && picture.squareX !== squareX,
    );

    // The key stays down until the picture shows it, as a quick tap could fall between two frames.
    await application.page.keyboard.down("KeyX");
    await waitForPicture(
      application.page,
      ({ buttonHeld, presses }) => buttonHeld && presses === 1,
    );
    await application.page.keyboard.up("KeyX");
    await waitForPicture(application.page, ({ buttonHeld }) => !buttonHeld);
  },
);

test("returns to a saved state, which can be kept, exported and brought back", async () => {
  const { gameId, sessionId } = await play("game boy");
  await pressA(application.page);
  // Later counts are measured from the one seen here. Saved at 1, the next press gives 2, and
  // loading has to bring back 1.
  const saved = await waitForPicture(application.page, ({ presses }) => presses > 0);
  const slot = { coreId: "mgba", gameId, sessionId, slotId: "slot-2" as const };
  await application.page.evaluate((it) => window.retrovaneDesktop.saveState(it), slot);
  await pressA(application.page);
  await waitForPicture(application.page, ({ presses }) => presses === saved.presses + 1);
  await application.page.evaluate((it) => window.retrovaneDesktop.loadState(it), slot);
  await waitForPicture(application.page, ({ presses }) => presses === saved.presses);

  const archivePath = path.join(application.folder, "state.rvsave");
  // The answers are set up before the page asks for them. Both are the same path, so the import
  // reads the file that the export wrote.
  await application.answerDialogs([archivePath], [archivePath]);
  const { exported, imported, kept, previewWidth } = await application.page.evaluate(async (it) => {
    const desktop = window.retrovaneDesktop;
    const entry = await desktop.copySaveStateSlotToLibrary(it);
    const preview = new Image();
    preview.src = entry.previewImageUrl ?? "";
    // `decode` rejects if the preview's address leads to no usable image.
    await preview.decode();
    const request = { entryId: entry.id, gameId: it.gameId };
    // The properties are evaluated in the order written, and that order matters: the entry is
    // exported, then deleted, and only then imported, so what comes back can only be from the
    // file. `kept` is what the deletion returns, and is expected to be empty.
    return {
      exported: await desktop.exportSaveStateLibraryEntry(request),
      kept: await desktop.deleteSaveStateLibraryEntry(request),
      imported: (await desktop.importSaveStateLibraryEntry()).entry,
      previewWidth: preview.naturalWidth,
    };
  }, slot);
  expect(previewWidth).toBe(160);
  expect(exported.filePath).toBe(archivePath);
  expect(kept).toEqual([]);
  const states = path.join(application.profileFolder, "user-data", "managed-library");
  // The slot's file is compared with the imported one, which covers the whole way through copy,
  // export and import.
  const savedBytes = await readFile(path.join(states, "save-states", gameId, "mgba", "slot-2.ss"));
  const importedBytes = await readFile(
    path.join(states, "save-state-library", gameId, imported?.id ?? "", "state.ss"),
  );
  expect(importedBytes.equals(savedBytes)).toBe(true);
});

test("keeps both of two screenshots taken at once of a game with a long title", async () => {
  const game = findGame("game boy");
  // Six times 18 characters, less the space trimmed from the end, makes a title of 107.
  const title = "A very long title ".repeat(6).trim();
  await load({ ...game, title });
  const names = await application.page.evaluate(async (gameId) => {
    const desktop = window.retrovaneDesktop;
    const { activeSession } = await desktop.getRunnerStatusSnapshot();
    const request = { sessionId: activeSession?.sessionId ?? "" };
    // Both requests are sent before either is awaited, so they fall at nearly the same time and
    // must not end up as one file.
    await Promise.all([desktop.captureScreenshot(request), desktop.captureScreenshot(request)]);
    const screenshots = await desktop.listScreenshots({ gameId });
    // Decoding makes sure that a listed screenshot can also be shown, not just counted.
    for (const { imageUrl } of screenshots) {
      const image = new Image();
      image.src = imageUrl;
      await image.decode();
    }
    return screenshots.map(({ id }) => id);
  }, game.id);
  expect(names).toHaveLength(2);
});

test("keeps the last seconds as a clip that plays and seeks in the page", async () => {
  await application.page.evaluate(async () => {
    // The settings are read first and passed back with one change, so that the others stay as they
    // are.
    const { clips } = await window.retrovaneDesktop.getAppSettings();
    await window.retrovaneDesktop.saveClipSettings({ ...clips, replayBufferEnabled: true });
  });
  // Taken before the game starts, so the time since then is an upper limit for the length of the
  // clip.
  const startedAt = performance.now();
  const { gameId, sessionId } = await play("nes");
  await playOn(application.page, 2);
  const clip = await application.page.evaluate(async (id) => {
    const { entry } = await window.retrovaneDesktop.saveReplayClip({ sessionId: id });
    const video = document.createElement("video");
    // The listeners are added as soon as this is called. Since that follows in the same turn as
    // setting the source or the time, the event can't come too early. A playback error rejects,
    // which spares the test from waiting for an event that won't come.
    const happened = (name: string) =>
      new Promise((resolve, reject) => {
        video.addEventListener(name, resolve, { once: true });
        video.addEventListener("error", () => reject(new Error(video.error?.message)));
      });
    video.src = entry?.clipUrl ?? "";
    await happened("loadedmetadata");
    // Seeks to a second before the end: a clip of 5 seconds goes to 4. A time above 1 afterwards
    // shows that the jump took place.
    video.currentTime = video.duration - 1;
    await happened("seeked");
    // Both ends of a range count, so this asks for four bytes, the type of an MP4 file's first
    // box. Status 206 shows that a part was served and not the whole file, which seeking relies
    // on.
    const response = await fetch(entry?.clipUrl ?? "", { headers: { range: "bytes=4-7" } });
    return {
      boxType: await response.text(),
      duration: video.duration,
      entry,
      status: response.status,
      time: video.currentTime,
    };
  }, sessionId);
  expect(clip).toMatchObject({ boxType: "ftyp", entry: { gameId, mode: "replay" }, status: 206 });
  expect(clip.duration).toBeGreaterThan(4.5);
  expect(clip.duration).toBeLessThan((performance.now() - startedAt) / 1000);
  // With 0 digits the two lengths may differ by less than half a second.
  expect(clip.duration).toBeCloseTo(clip.entry?.durationSeconds ?? 0, 0);
  expect(clip.time).toBeGreaterThan(1);
});

test("keeps a recording that runs or is being written when its game or the application closes", async () => {
  // Called three times, for three endings: the game closes, the application restarts while the
  // clip is being written, and the application restarts while the recording runs.
  const record = async () => {
    const { gameId, sessionId } = await play("game boy");
    await waitForPicture(application.page);
    await application.page.evaluate(
      (id) => window.retrovaneDesktop.startClipRecording({ sessionId: id }),
      sessionId,
    );
    await pressA(application.page);
    return gameId;
  };
  const gameId = await record();
  await closeGame();
  await record();
  await application.page.evaluate(async () => {
    const { activeSession } = await window.retrovaneDesktop.getRunnerStatusSnapshot();
    // Left unawaited on purpose: the restart that follows has to come while the recording is still
    // being finished.
    void window.retrovaneDesktop.stopClipRecording({ sessionId: activeSession?.sessionId ?? "" });
  });
  await application.start();
  await record();
  await application.start();
  const clips = await application.page.evaluate(
    (id) => window.retrovaneDesktop.listClipLibrary({ gameId: id }),
    gameId,
  );
  expect(clips.map(({ mode }) => mode)).toEqual(["manual", "manual", "manual"]);
});

test("says why the game ended when its runner dies, and plays the next", async () => {
  await play("game boy");
  const { page } = application;
  await page.evaluate(() => window.retrovaneDesktop.forceStopRunner());
  await page.waitForSelector("canvas", { hidden: true });
  const status = await page.evaluate(() => window.retrovaneDesktop.getRunnerStatusSnapshot());
  expect(status).toMatchObject({ activeSession: null, phase: "stopped" });
  await play("game boy");
  await waitForPicture(application.page);
});

test("shows the game again after a reload of the page, also while it is paused", async () => {
  const { sessionId } = await play("game boy");
  const reload = async () => {
    await application.page.reload();
    await application.page.waitForSelector("canvas");
    await waitForPicture(application.page);
  };
  await reload();
  await application.page.evaluate(
    (id) => window.retrovaneDesktop.pause({ sessionId: id }),
    sessionId,
  );
  // A paused game sends the new page no movement to draw from, so its picture has to come back by
  // itself.
  await reload();
});

test("has what a game just saved when the application is started again", async () => {
  await play("game boy");
  // The count may be above 0 already, as earlier tests played the same game. Starting from 3, it
  // has to be 4 after the press and still 4 after the restart.
  const { presses } = await waitForPicture(application.page);
  await pressA(application.page);
  await waitForPicture(application.page, (picture) => picture.presses === presses + 1);
  await application.start();
  await play("game boy");
  await waitForPicture(application.page, (picture) => picture.presses === presses + 1);
});

async function play(title: string): Promise<{ gameId: string; sessionId: string }> {
  await chooseGame(application.page, title);
  return waitForSession(application.page);
}

async function load({ id, source, systemId, title }: LibraryGame): Promise<void> {
  const request = { coreId: "mgba" as const, gameId: id, platformId: systemId, source, title };
  await application.page.evaluate((it) => window.retrovaneDesktop.loadRom(it), request);
  await waitForSession(application.page);
}

/** Without the autosave that the next launch would ask about. */
async function closeGame(): Promise<void> {
  // With no game running nothing is closed, and the wait below ends at once as there is no canvas.
  await application.page.evaluate(async () => {
    const { activeSession } = await window.retrovaneDesktop.getRunnerStatusSnapshot();
    if (activeSession) await window.retrovaneDesktop.closeRom(activeSession);
  });
  await application.page.waitForSelector("canvas", { hidden: true });
}

function findGame(title: string): LibraryGame {
  const game = games.find((candidate) => candidate.title === title);
  if (!game) throw new Error(`The library has no game "${title}".`);
  return game;
}
