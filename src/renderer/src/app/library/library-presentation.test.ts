/*
 * Checks the small functions that word or place things in the library: labels, initials, progress,
 * player status, notices for Macs, title scrolling and tooltip placement. Nearly all tests are
 * tables whose rows hold only what differs from a default game or snapshot, followed by the
 * expected texts. Casts let the fixtures leave out fields that the functions under test don't
 * read.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import {
  idleProgressSnapshot,
  type LibraryGame,
  type RemoteLibraryGameMetadata,
} from "@retrovane/shared/library";
import { expect, test } from "vitest";
import { createScrollStyle } from "./LibraryGameTitle.tsx";
import { resolveMacCompatibilityLaunchNotice } from "./launch-notices.ts";
import {
  createGenreSummary,
  createLibraryGameCoverInitials,
  createLibraryGameGenreLabels,
  getPlatformLabel,
  getSourceKindLabel,
  getSourceLabel,
} from "./library-game-presentation.ts";
import {
  getLibraryStatusDetail,
  getLibraryStatusLabel,
  getMetadataProgressText,
  getMetadataProgressValue,
} from "./library-status-presentation.ts";
import { placeHoverTooltip } from "./place-hover-tooltip.ts";
import { isNotPlayed } from "./sort-and-filter-games.ts";
import { createLibraryGame } from "./testing/create-library-game.ts";

/**
 * Only the count is given, as the disc labels read nothing else.
 */
const discSet = (discCount: number) => ({ discCount }) as LibraryGame["discSet"];
const remote = (metadata: Partial<RemoteLibraryGameMetadata>) =>
  metadata as RemoteLibraryGameMetadata;

test.each([
  ["Never", true],
  ["NOT PLAYED on desktop yet", true],
  ["Temporary multiplayer session", false],
  ["Played today", false],
])("a game labelled %s is new: %s", (lastPlayedLabel, isNew) => {
  // The label alone decides. Capitals don't matter, and a label that speaks of a session rather
  // than a day still counts as played.
  expect(isNotPlayed({ lastPlayedLabel })).toBe(isNew);
});

test.each([
  ["  ", "RV"],
  ["q", "Q"],
  ["Legend of Dusk", "LO"],
  ["🦊 fox", "🦊F"],
])("the initials of '%s' are %s", (title, initials) => {
  // "Legend of Dusk" shows that only the first two words count, and the fox that a character made
  // of two code units isn't split.
  expect(createLibraryGameCoverInitials({ title })).toBe(initials);
});

test.each<[Partial<LibraryGame>, kind: string, source: string]>([
  [{}, "ROM", "Managed"],
  [{ fileName: "pack.zip::game.gb" }, "Archive", "Archive"],
  [{ discSet: discSet(1) }, "ROM", "Managed"],
  [{ discSet: discSet(3), fileName: "pack.zip::game.cue" }, "Disc Set", "3 discs"],
])("%o is a %s from %s", (changes, kind, source) => {
  const game = createLibraryGame("Game", changes);
  // Both labels are compared at once because they must choose the same case. A set with one disc
  // is still a plain ROM, and three discs win over the "::" in the file name.
  expect([getSourceKindLabel(game), getSourceLabel(game)]).toEqual([kind, source]);
});

test("names genres and consoles also where the tables don't know them", () => {
  const tagged = createLibraryGame("Game", {
    genreTags: ["role-playing", "chess"],
    systemId: "ps2",
  });
  // "role-playing" has a label in the default table; "chess" has none and comes back as it is.
  expect(createLibraryGameGenreLabels(tagged)).toEqual(["RPG", "chess"]);
  // The tags have to be emptied here, as remote genres are ignored while there is even one.
  const untagged = { ...tagged, genreTags: [], remoteMetadata: remote({ genres: ["Board"] }) };
  expect(createLibraryGameGenreLabels(untagged)).toEqual(["Board"]);
  expect(createGenreSummary(["A", "B", "C", "D", "E"])).toBe("A, B, C +2");
  // The map knows only "gb", so "ps2" falls back to its id in capitals.
  expect(getPlatformLabel(tagged, new Map([["gb", "GB"]]))).toBe("PS2");
});

test.each([
  [
    { completedCount: 3, failedCount: 1, totalCount: 8 },
    50,
    "Fetching artwork and metadata. 4 / 8 games.",
  ],
  [
    { activeTitle: "Moss", totalCount: 0 },
    0,
    "Fetching artwork and metadata for Moss. 0 / 0 games.",
  ],
  [{ phase: "retrying", retryCount: 1 }, 0, "Waiting to retry artwork or metadata for 1 game."],
] as const)("tells how far the lookup is: %o", (changes, value, text) => {
  // The changes are spread last so that the "retrying" row can replace the phase. In the first row
  // 3 completed and 1 failed make 4 of 8, which is 50 percent; a total of 0 must give 0 and not
  // NaN.
  const progress = { ...idleProgressSnapshot, phase: "resolving" as const, ...changes };
  expect(getMetadataProgressValue(progress)).toBe(value);
  expect(getMetadataProgressText(progress)).toBe(text);
});

test.each([
  [undefined, undefined, "Starting", "Preparing the player."],
  [{ detail: "Ready", phase: "ready" }, undefined, "Ready", "Ready to play."],
  [
    { detail: "Ready", phase: "ready", supportedPlatformIds: [] },
    undefined,
    "Attention",
    "No emulator cores are installed.",
  ],
  [{ detail: "Runner exited", phase: "stopped" }, undefined, "Ready", "Ready to play."],
  [
    { detail: "No binary", phase: "missing" },
    undefined,
    "Attention",
    "The player is missing. Install Retrovane again.",
  ],
  [{ detail: "", phase: "ready" }, "The disc is missing.", "Attention", "The disc is missing."],
  [
    { detail: "NO_CORE: The runner ended.", phase: "error" },
    undefined,
    "Attention",
    "The runner ended.",
  ],
])("the player's status %o with the error %s reads %s", (status, error, label, detail) => {
  // An undefined status stays undefined, which stands for a runner that hasn't answered. The
  // default console comes before the spread, so the row with an empty list can override it.
  const snapshot = status && ({ supportedPlatformIds: ["gb"], ...status } as RunnerStatusSnapshot);
  expect(getLibraryStatusLabel(snapshot, error)).toBe(label);
  // On "win32" the message about missing cores ends without the command for Linux.
  expect(getLibraryStatusDetail(snapshot, error, "win32")).toBe(detail);
});

test.each<[Partial<LibraryGame>, title: string | undefined, lead: string]>([
  [
    { remoteMetadata: remote({ gameCode: "scus-97399" }), systemId: "ps2" },
    "Mac PS2 Compatibility Notice",
    "known Play! compatibility issues",
  ],
  [{ systemId: "ps2" }, "Mac PS2 Compatibility Notice", "experimental"],
  [{ systemId: "3ds" }, "Mac 3DS Compatibility Notice", "experimental"],
  [{ systemId: "psp" }, "Mac PSP Notice", "warm-up"],
  [
    { fileName: "Twilight  Princess.iso", systemId: "gamecube" },
    "Mac Compatibility Notice",
    "Game is not fully",
  ],
  [{ systemId: "wii", title: "twilightprincess" }, undefined, ""],
  [{}, undefined, ""],
])("a Mac warns of %o with %s", (changes, title, lead) => {
  // The rows for "gamecube" and "wii" differ in more than the console: the first is recognised by
  // a file name with two blanks in it, the second has the words run together and gets no notice.
  const notice = resolveMacCompatibilityLaunchNotice(createLibraryGame("Game", changes));
  expect(notice?.title).toBe(title);
  // The matcher needs a string, so a missing notice is replaced by one; for those rows the check
  // of the title is what tells.
  expect(notice?.lead ?? "").toContain(lead);
});

test.each([
  [2, undefined],
  [3, "1.8s"],
  [52, "2s"],
  [400, "8s"],
])("a title that overflows by %i px slides for %s", (overflow, duration) => {
  // Two pixels of overflow don't slide, three do. The time isn't in proportion to the overflow: 52
  // px take 2 s, yet 400 px take 8 s and not 15.
  expect(createScrollStyle(overflow)?.animationDuration).toBe(duration);
});

test("the tooltip stands above a game if there is room, and beside the window's edges", () => {
  // A top of 191 leaves just enough room, and the tooltip goes 14 px above it, to 177. One pixel
  // less and it goes below, to 400 + 14 = 414. The game touches the left edge, so the tooltip is
  // held 14 px inside the window.
  const box = { bottom: 400, left: 0, right: 20, top: 191 };
  const window = { height: 600, width: 800 };
  expect(placeHoverTooltip(box, window)).toMatchObject({ left: 14, top: 177 });
  expect(placeHoverTooltip({ ...box, top: 190 }, window)).toMatchObject({ top: 414 });
});
