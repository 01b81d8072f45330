/*
 * Checks where the resolver puts things, and how it turns awkward ids and names into path parts. A
 * table pairs each call with the path expected below the managed library, and the last test covers
 * the check that refuses an id instead of repairing it. The disk isn't touched.
 */
import path from "node:path";
import { app } from "electron";
import { beforeAll, expect, it } from "vitest";
import { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import { isSafePathSegment } from "./path-segments.ts";

const resolver = new DesktopManagedLibraryPathResolver();
// As at a start with a profile: the resolver exists before the folder is known.
beforeAll(() => app.setPath("userData", path.resolve("/profile/user-data")));

type Paths = DesktopManagedLibraryPathResolver;

// In the first row the colon, both quotes and the question mark become underscores, the double
// space shrinks to one and the outer spaces go. Player index 2.5 rounds to 3 and gives player-4,
// while -1 is raised to 0 and gives player-1. An id of dots alone becomes "default", but "../../a"
// keeps its dots and loses its slashes, so it stays one folder name.
it.each<[(paths: Paths) => string, string]>([
  [(it) => it.resolveManagedRomFilePath("id", ' A:  "B"?.gb '), "roms/id/A_ _B__.gb"],
  [(it) => it.resolveManagedRomFilePath("id", ""), "roms/id/rom.bin"],
  [(it) => it.resolveLibraryGameDiscSetPlaylistFilePath("a b"), "metadata/disc-sets/a_b.m3u"],
  [
    (it) => it.resolveCoreSaveDataDirectoryPath("id", "mupen64plus-next"),
    "core-data/saves/mupen64plus-next/id",
  ],
  [
    (it) => it.resolveNetplayCoreSaveDataDirectoryPath("id", "core", "CODE", 2.5),
    "core-data/netplay-saves/core/id/CODE/player-4",
  ],
  [
    (it) => it.resolveNetplayCoreSaveDataDirectoryPath("id", "core", "CODE", -1),
    "core-data/netplay-saves/core/id/CODE/player-1",
  ],
  [(it) => it.resolveCoreSystemDataDirectoryPath(""), "core-data/system/default"],
  [(it) => it.resolveManagedBiosFilePath("ps1", "é", "a/b.bin"), "bios/ps1/_/a_b.bin"],
  [(it) => it.resolveSaveStateFilePath("id", "slot-1"), "save-states/id/slot-1.ss"],
  [
    (it) => it.resolveCoreSaveStatePreviewFilePath("id", "core", "slot-1"),
    "save-states/id/core/slot-1.png",
  ],
  [
    (it) => it.resolveNetplayCoreSaveStateFilePath("id", "core", "netplay", "slot-1"),
    "save-states/.netplay/id/core/netplay/slot-1.ss",
  ],
  [
    (it) => it.resolveNetplaySnapshotStateFilePath("room"),
    "save-states/.netplay-sync/room/state.ss",
  ],
  [
    (it) => it.resolveNetplayTemporaryRomTransferDirectoryPath("lobby", "proposal", "transfer"),
    ".netplay-relay/lobby/proposal/transfer",
  ],
  [
    (it) => it.resolveNetplayTemporaryRomTransferDirectoryPath("..", ".", "../../a"),
    ".netplay-relay/default/default/.._.._a",
  ],
  [
    (it) => it.resolveSaveStateLibraryEntryStateFilePath("id", "entry"),
    "save-state-library/id/entry/state.ss",
  ],
  [(it) => it.resolveCheatSetsFilePath("id"), "cheats/id/cheats.json"],
  [(it) => it.resolveScreenshotFilePath("id", " ..A:...b "), "screenshots/id/A .b.png"],
  [(it) => it.resolveScreenshotFilePath("id", "...."), "screenshots/id/screenshot.png"],
  [(it) => it.resolveClipLibraryEntryVideoFilePath("id", "entry", "a.mp4"), "clips/id/entry/a.mp4"],
  [(it) => it.resolveClipRecordingCacheDirectoryPath("id"), "clips/.recording-cache/id"],
])("%s is %s", (resolve, expected) => {
  // Resolving the expected path too gives it the separators of the system that runs the test.
  expect(resolve(resolver)).toBe(path.resolve("/profile/user-data/managed-library", expected));
});

// "a/b" is refused here, though the sanitizers above would turn its slash into an underscore.
it.each(["", ".", "..", "a..b", "a/b", "a\\b", undefined, 5])("%j is no safe id", (id) => {
  expect(isSafePathSegment(id)).toBe(false);
});
