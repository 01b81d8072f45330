/*
 * Runs the clip service on real files: before a test, Electron's userData is pointed at a fresh
 * folder, and the service reads and writes below it. The helper capture plays the recorder's part
 * by asking for a pending entry, writing a video and then storing the record. The tests go on from
 * that clip through the service's own methods and check both what these return and what lies on
 * disk. Only the save dialog and a single file copy are replaced by mocks.
 */
import { copyFile, open, readdir, readFile, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, readFiles, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { ClipLibraryEntry, RunnerActiveSession } from "@retrovane/shared/emulation";
import { app, dialog } from "electron";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { createClipLibraryVideoFileName, DesktopClipLibraryService } from "./clip-library.ts";

// With spy the real functions keep working, yet one can be overridden for a single call, as the
// full-disk test does with copyFile.
vi.mock("node:fs/promises", { spy: true });

/**
 * One instance serves tests with different userData folders, so paths have to be worked out at the
 * time of a call, not in the constructor.
 */
const library = new DesktopClipLibraryService(new DesktopManagedLibraryPathResolver());
const session: RunnerActiveSession = {
  coreId: "mgba",
  gameId: "game",
  platformId: "gb",
  runState: "running",
  sessionId: "session",
  title: "Harbor Lights",
};
let folder: string;

beforeEach(async () => {
  const userData = await createTestFolder();
  app.setPath("userData", userData);
  folder = path.join(userData, "managed-library", "clips");
});

/**
 * The video has to be on disk before writeMetadata, which rejects without it. Its text is five
 * bytes long, the sizeBytes expected below.
 */
async function capture(change: Partial<RunnerActiveSession> = {}): Promise<ClipLibraryEntry> {
  const pending = await library.createPendingEntry({ ...session, ...change }, "replay");
  await writeFile(pending.outputFilePath, "video");
  return pending.writeMetadata(12.5);
}

describe("the video's name", () => {
  // Months count from zero, so 2 is March. The name is built from local time too, which makes the
  // result the same in any time zone.
  const time = new Date(2026, 2, 7, 9, 5, 1);

  // The third title is cut after its dot at 120 characters, and the dot is then dropped. The emoji
  // takes two UTF-16 units, so it would straddle the limit and goes as a whole. 80 of the Japanese
  // characters already take 240 bytes in UTF-8, so that title is cut well before 120 characters.
  it.each([
    ["Harbor: Lights", "Harbor Lights - Replay - 2026-03-07 09-05-01.mp4"],
    ["..", "- Replay - 2026-03-07 09-05-01.mp4"],
    [`${"x".repeat(119)}.`, `${"x".repeat(119)}.mp4`],
    [`${"x".repeat(119)}👾`, `${"x".repeat(119)}.mp4`],
    ["竜".repeat(100), `${"竜".repeat(80)}.mp4`],
  ])("of a game called %j is %j", (title, name) => {
    expect(createClipLibraryVideoFileName(title, "replay", time)).toBe(name);
  });
});

it("keeps a captured clip, and leaves nothing of a discarded one", async () => {
  const clip = await capture();
  expect(clip).toMatchObject({
    clipUrl: expect.stringMatching(/^retrovane-clip:\/\/managed\/game\/.+\.mp4\?v=\d/),
    durationSeconds: 12.5,
    mode: "replay",
    sizeBytes: 5,
    thumbnailUrl: null,
    title: `Harbor Lights Replay - ${new Date(clip.createdAt).toLocaleString()}`,
  });
  // An exact list of files also shows that storing the record leaves no temporary file behind.
  expect(Object.keys(await readFiles(path.join(folder, "game", clip.id)))).toEqual([
    clip.videoFileName,
    "metadata.json",
  ]);

  // Nothing writes this entry's video, so its record can't be turned into a clip and writeMetadata
  // rejects.
  const pending = await library.createPendingEntry(session, "manual");
  await expect(pending.writeMetadata(1)).rejects.toThrow(
    "Clip library entry could not be read after capture.",
  );
  // Discarding twice must not fail, as the second call finds no folder.
  await pending.discard();
  await pending.discard();
  expect(await readdir(path.join(folder, "game"))).toEqual([clip.id]);
});

it("lists the clips of all games, newest first, beside folders that can't be read", async () => {
  const clip = await capture();
  // The folder name and the record's fields are set apart from each other, so that a record can
  // disagree with the place where it lies.
  const store = (name: string, changes: object) =>
    writeFiles(folder, {
      [`${name}/metadata.json`]: JSON.stringify({ ...clip, ...changes }),
      [`${name}/${clip.videoFileName}`]: "video",
    });
  // The date is later than that of a clip captured now, so this one has to come first.
  await store("another/new", { createdAt: "2999-01-01", gameId: "another", id: "new" });
  await store(".recording-cache/game", { gameId: ".recording-cache", id: "game" });
  // The record still holds the captured clip's id, which doesn't match the folder "renamed", so it
  // must not show up as a second copy.
  await store("game/renamed", {});
  await store("game/damaged", { id: "damaged", tags: 5 });
  // This video name would lead out of the clip's folder, and normalizeMetadata turns such a record
  // down.
  await store("game/unsafe", { id: "unsafe", videoFileName: "../video.mp4" });
  expect((await library.listClipLibrary()).map(({ id }) => id)).toEqual(["new", clip.id]);
  expect((await library.listClipLibrary({ gameId: "game" })).map(({ id }) => id)).toEqual([
    clip.id,
  ]);
  const request = { entryId: clip.id, gameId: "game" };
  // The answer holds the clips left in this game, hence an empty list although "another" still has
  // one. Deleting a clip that is already gone is no error.
  expect(await library.deleteClipLibraryEntry(request)).toEqual([]);
  expect(await library.deleteClipLibraryEntry(request)).toEqual([]);
});

it("changes only what an update names; null empties it", async () => {
  const clip = await capture();
  const request = { entryId: clip.id, gameId: "game" };
  const changed = await library.updateClipLibraryEntry({
    ...request,
    externalLink: ` https://${"x".repeat(600)}`,
    notes: "n".repeat(3000),
    notesFormat: "markdown",
    tags: Array.from({ length: 30 }, (_, index) => `tag  ${index % 28}`),
    title: " New \n title ",
  });
  expect(changed).toMatchObject({
    externalLink: `https://${"x".repeat(492)}`,
    notes: "n".repeat(2000),
    notesFormat: "markdown",
    tags: Array.from({ length: 24 }, (_, index) => `tag ${index}`),
    title: "New title",
  });
  // A title can't be emptied: null leaves "New title" in place, while the other fields return to
  // what they were after the capture.
  const emptied = { externalLink: null, notes: null, notesFormat: null, tags: null, title: null };
  const restored = await library.updateClipLibraryEntry({ ...request, ...emptied });
  expect(restored).toEqual({ ...clip, title: "New title", updatedAt: restored.updatedAt });
  const again = await library.updateClipLibraryEntry(request);
  expect(again).toEqual({ ...restored, updatedAt: again.updatedAt });
});

it("has a whole record at every moment of an update", async () => {
  const clip = await capture();
  // The handle is opened before the update and read after it. It still yields the old record, with
  // empty notes, only if the update puts a new file in place of the old one; writing into the same
  // file would show here.
  const reader = await open(path.join(folder, "game", clip.id, "metadata.json"));
  await library.updateClipLibraryEntry({ entryId: clip.id, gameId: "game", notes: "new" });
  expect(JSON.parse(await reader.readFile("utf8"))).toMatchObject({ id: clip.id, notes: "" });
  await reader.close();
});

// The extension is compared without regard to case, and a different one is kept with ".mp4" added
// after it.
it.each([
  ["copy", "copy.mp4"],
  ["copy.MP4", "copy.MP4"],
  ["copy.avi", "copy.avi.mp4"],
])("exports to %s as %s", async (chosen, written) => {
  const clip = await capture();
  const saveDialog = vi
    .spyOn(dialog, "showSaveDialog")
    .mockResolvedValue({ canceled: false, filePath: path.join(folder, chosen) });
  const filePath = path.join(folder, written);
  expect(await library.exportClipLibraryEntry({ entryId: clip.id, gameId: "game" })).toEqual({
    filePath,
  });
  expect(await readFile(filePath, "utf8")).toBe("video");
  // The clip's title holds a local date and time, whose colons and slashes must not reach the
  // suggested file name.
  expect(saveDialog.mock.lastCall).toMatchObject([
    { defaultPath: expect.stringMatching(/^Harbor Lights Replay - [^:/]+\.mp4$/) },
  ]);
});

it("leaves the file that an export was to replace when the disk is full", async () => {
  const clip = await capture();
  const filePath = path.join(folder, "copy.mp4");
  await writeFile(filePath, "older");
  vi.spyOn(dialog, "showSaveDialog").mockResolvedValue({ canceled: false, filePath });
  // The failing copy also removes the file it was writing to. The older export survives only
  // because the copy goes to a temporary path and not to the chosen one.
  vi.mocked(copyFile).mockImplementationOnce(async (_from, to) => {
    await rm(to, { force: true });
    throw new Error("no space left on device");
  });
  const request = { entryId: clip.id, gameId: "game" };
  await expect(library.exportClipLibraryEntry(request)).rejects.toThrow("no space left");
  expect(await readFile(filePath, "utf8")).toBe("older");
});

it("says what is wrong with a request", async () => {
  const clip = await capture();
  const request = { entryId: clip.id, gameId: "game" };
  // A "." as id would stand for the game's own folder, so it is refused before anything is
  // deleted.
  await expect(library.deleteClipLibraryEntry({ ...request, entryId: "." })).rejects.toThrow(
    "Invalid clip library identifier.",
  );
  await expect(library.updateClipLibraryEntry({ ...request, entryId: "other" })).rejects.toThrow(
    "Clip library entry was not found.",
  );
  // The record stays while its video goes, which is reported differently from an unknown clip.
  await rm(path.join(folder, "game", clip.id, clip.videoFileName));
  await expect(library.revealClipLibraryEntry(request)).rejects.toThrow("Clip file was not found.");
});
