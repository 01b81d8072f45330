/*
 * Checks how disc sets are detected, edited, thinned out when games leave, and read back from
 * storage. Each step takes a record and returns one, so the tests chain steps and compare the
 * outcome as short lists of ids. The sample games and the record detected from them are built once
 * and shared, so no test may change them in place. Where a test expects the very same object with
 * toBe, the step must have found nothing to change.
 */
import type { LibraryDiscSetUpdatePayload, LibraryGame } from "@retrovane/shared/library";
import { describe, expect, it } from "vitest";
import { updateDiscSets } from "./disc-set-detection.ts";
import {
  applyDiscSetUpdate,
  removeGamesFromDiscSets,
  tidyGamesFromDiscSets,
} from "./disc-set-edits.ts";
import { isPlayed } from "./disc-set-leader.ts";
import { type DesktopLibraryGameDiscSetRecord, normalizeDiscSetRecord } from "./disc-set-record.ts";
import { updateFormerRecord } from "./former-disc-sets.ts";

/**
 * Has an empty list of detached discs, and so counts as a current record: updateFormerRecord would
 * return it untouched.
 */
const empty = normalizeDiscSetRecord(undefined);

/**
 * Path and title are just the id, so the disc marker stands in the file name alone. The cast
 * allows a game with only the fields that these tests need.
 */
function createGame(id: string, fileName: string, systemId = "ps1"): LibraryGame {
  return {
    fileName,
    id,
    playMetrics: { lastPlayedAt: null, playCount: 0, secondsPlayed: 0 },
    source: { kind: "file", filePath: id },
    systemId,
    title: id,
  } as LibraryGame;
}

/** In a library whose discs have saved nothing. */
const addDetectedDiscSets = (
  record: DesktopLibraryGameDiscSetRecord,
  discs: LibraryGame[],
  runningGameId?: string,
) =>
  updateDiscSets(record, discs, {
    runningGameId,
    savedDiscs: new Map(
      discs.flatMap(({ id, playMetrics }) => {
        // A disc that was never played gets no entry at all, just as findSavedDiscs leaves out
        // discs without play or saves.
        const { lastPlayedAt } = playMetrics;
        return lastPlayedAt
          ? [[id, { hasKeptSaves: isPlayed(playMetrics), id, lastPlayedAt }]]
          : [];
      }),
    ),
  });

/**
 * Returns a copy, so the shared games stay unplayed. The day must have one digit, as the template
 * puts a 0 before it. Tests that need a disc with saves worth keeping pass 300 seconds, since the
 * default of 60 is too short for that.
 */
const playOn = (day: number, game: LibraryGame, secondsPlayed = 60): LibraryGame => ({
  ...game,
  playMetrics: { lastPlayedAt: `2026-12-0${day}T10:00:00.000Z`, playCount: 1, secondsPlayed },
});

/**
 * The names of the three Harbor discs differ in ways that grouping has to see through: one has an
 * archive in front, another a Roman numeral, where III reads as 1 + 1 + 1 = 3.
 */
const two = createGame("two", "Harbor (USA) (Disc 2).cue");
const one = createGame("one", "Some.7z :: Harbor (USA) (Disc 1).cue");
const three = createGame("three", "Harbor (USA) (Disc III).cue");
const single = createGame("single", "Alone.cue");
/**
 * Has a disc marker too, but its system has no disc sets, so it must stay out of them.
 */
const cartridge = createGame("cartridge", "Harbor (Disc 1).sfc", "snes");
/**
 * Disc 2 comes first, so that a set in disc order can't merely have copied the order of the
 * library.
 */
const games = [two, one, three, single, cartridge];
const detected = await addDetectedDiscSets(empty, games);

/**
 * Gives parent, boot disc and discs for each set. The order is that of object keys: ids that look
 * like whole numbers come first, in ascending order, then the others as they were added.
 */
const listSets = (record: DesktopLibraryGameDiscSetRecord) =>
  Object.values(record.discSetsById).map((set) => [
    set.parentLibraryGameId,
    set.bootDiscLibraryGameId,
    set.discLibraryGameIds,
  ]);

describe("detection", () => {
  it("groups discs by name, in disc order", () => {
    expect(listSets(detected)).toEqual([["one", "one", ["one", "two", "three"]]]);
    // The marker is cut from "Harbor (USA) (Disc 1)", which leaves the title. For the key,
    // brackets turn into blanks and letters into lower case, and the system goes in front.
    expect(detected.discSetsById.one).toMatchObject({
      autoGroupKey: "ps1:harbor usa",
      title: "Harbor (USA)",
    });
  });

  it("leaves sets that exist, and groups that the user dissolved", async () => {
    expect(await addDetectedDiscSets(detected, games)).toBe(detected);
    const split = applyDiscSetUpdate(
      detected,
      { action: "split", parentLibraryGameId: "one" },
      games,
    );
    expect(listSets(split)).toEqual([]);
    // The discs are all still there and single again, so only the group key noted by the split
    // keeps the set from forming anew.
    expect(await addDetectedDiscSets(split, games)).toBe(split);
  });
});

describe("discs that come one after another", () => {
  // Detects after each arrival, with the record of the round before: for two, three, one it sees
  // [two], then [two, three], then all. A set thus forms from two discs first and has to take in
  // the third.
  const addOneByOne = async (discs: LibraryGame[]) => {
    let record = empty;
    for (const index of discs.keys()) {
      record = await addDetectedDiscSets(record, discs.slice(0, index + 1));
    }
    return record;
  };
  const allDiscs = ["one", "two", "three"];

  // The order of arrival matters in each case. In the first, two leads until one arrives. In the
  // last, three was played before one was there, and keeps the lead afterwards.
  it.each([
    ["the lowest number, as none was played", [two, three, one], "one"],
    ["the one played", [playOn(1, two), three, one], "two"],
    ["the one played last", [playOn(2, two), playOn(1, one), three], "two"],
    ["the one played while others were missing", [two, playOn(1, three), one], "three"],
  ])("become one game, which starts with %s", async (_name, discs, parentId) => {
    expect(listSets(await addOneByOne(discs))).toEqual([[parentId, parentId, allDiscs]]);
  });

  // When one arrives, it takes over as parent from two, but the boot disc that the user chose
  // stays three. The second copy of disc 2 finds its number taken and is left out.
  it("leave the disc that the user starts with, and what the set has already", async () => {
    const chosen = applyDiscSetUpdate(
      await addOneByOne([two, three]),
      { action: "setBootDisc", bootDiscLibraryGameId: "three", parentLibraryGameId: "two" },
      games,
    );
    const another = createGame("another", "Harbor (USA) (Disc 2).chd");
    const complete = await addDetectedDiscSets(chosen, [...games, another]);
    expect(listSets(complete)).toEqual([["one", "three", allDiscs]]);
  });

  it("become one game that goes on from the last save, though an earlier disc has one, too", async () => {
    const record = await addDetectedDiscSets(empty, [playOn(1, one), playOn(2, two)]);
    expect(listSets(record)).toEqual([["two", "two", ["one", "two"]]]);
  });

  // Harbor waits because two runs, while Lake forms in the same pass.
  it("wait while one of them runs, and hold up no other game", async () => {
    const others = [1, 2].map((number) => createGame(`${number}`, `Lake (Disc ${number}).cue`));
    const discs = [one, playOn(1, two), three, ...others];
    const record = await addDetectedDiscSets(empty, discs, "two");
    expect(listSets(record)).toEqual([["1", "1", ["1", "2"]]]);
    // The set of Harbor is at index 1 because its id is "two", and the id "1" of the other set
    // sorts before it.
    expect(listSets(await addDetectedDiscSets(record, discs))[1]).toEqual(["two", "two", allDiscs]);
    const saved = [playOn(1, one, 300), playOn(2, two), three];
    const led = await addDetectedDiscSets(empty, [playOn(2, two), three]);
    // By its longer play, one would join and take the lead, but the set must not change while its
    // parent two runs.
    expect(await addDetectedDiscSets(led, saved, "two")).toBe(led);
  });

  // Disc two was played later, yet one has the longer play and so the saves worth keeping. The
  // lead moves to it even though the user had made two the parent.
  it("leave the lead to the one with saves, also when the user has put them together", async () => {
    const saved = [playOn(1, one, 300), playOn(2, two)];
    const attach = { childLibraryGameId: "one", parentLibraryGameId: "two" };
    const attached = applyDiscSetUpdate(empty, { action: "attach", ...attach }, saved);
    expect(listSets(await addDetectedDiscSets(attached, saved))).toEqual([
      ["one", "one", ["one", "two"]],
    ]);
  });

  it("make two sets of two copies, each in its order", async () => {
    // Places 1 to 6 become discs 1, 2, 3, 1, 2, 3: place 4 gives (4 - 1) % 3 + 1 = 1. The copies
    // arrive mixed, and each set must still get the discs of one copy.
    const copies = [1, 4, 2, 3, 5, 6].map((place) =>
      createGame(`${place}`, `Harbor (Disc ${((place - 1) % 3) + 1}).cue`),
    );
    const sets = listSets(await addDetectedDiscSets(empty, copies));
    expect(sets.map(([, , ids]) => ids)).toEqual([
      ["1", "2", "3"],
      ["4", "5", "6"],
    ]);
  });

  // A played disc takes over from the missing parent, whose id stays in the set for its return.
  // Without any play there is no reason to change, and the record comes back as it was.
  it("don't wait for a parent that is gone, though it may come back", async () => {
    const rest = await addDetectedDiscSets(detected, [playOn(1, two), three]);
    expect(listSets(rest)).toEqual([["two", "two", allDiscs]]);
    expect(await addDetectedDiscSets(detected, [two, three])).toBe(detected);
    const other = createGame("other", "Harbor (USA) (Disc 1).chd");
    const grown = await addDetectedDiscSets(detected, [two, playOn(1, three), other]);
    // The new copy of disc 1 takes the place of the missing one, which moves to the end of the
    // list.
    expect(listSets(grown)).toEqual([["three", "three", ["other", "two", "three", "one"]]]);
  });

  // The stored set is led by one, which has no play time, so it passes to two. The later play of
  // single, which is no part of the set, has no say in this.
  it("show the game that an earlier version hid behind a disc without saves", async () => {
    const played = [one, playOn(1, two), three, playOn(2, single)];
    expect(listSets(await addDetectedDiscSets(detected, played))).toEqual([
      ["two", "two", allDiscs],
    ]);
    const attach = { childLibraryGameId: "single", parentLibraryGameId: "one" };
    const attached = applyDiscSetUpdate(detected, { action: "attach", ...attach }, games);
    // Now single is in the set and the only disc played, but it was attached by hand and its name
    // doesn't belong to the group, so one keeps the lead.
    const again = await addDetectedDiscSets(attached, [one, two, three, playOn(2, single)]);
    expect(again).toBe(attached);
  });

  it("stay apart once the user has detached them, until they are attached again", async () => {
    const disc = { childLibraryGameId: "three", parentLibraryGameId: "one" };
    const detached = applyDiscSetUpdate(detected, { action: "detach", ...disc }, games);
    expect(await addDetectedDiscSets(detached, games)).toBe(detached);
    // Without this list the record counts as a former one. Disc three is then found single beside
    // a set with its group key, and is noted as detached again.
    const { detachedLibraryGameIds: _unknown, ...former } = detached;
    expect(await updateFormerRecord(normalizeDiscSetRecord(former), games)).toEqual(detached);
    const attached = applyDiscSetUpdate(detached, { action: "attach", ...disc }, games);
    const { detachedLibraryGameIds } = attached;
    // Attaching also takes the disc off the list of detached ones, so that both the set and the
    // list are as they were at first.
    expect([listSets(attached), detachedLibraryGameIds]).toEqual([listSets(detected), []]);
  });

  it("join a set whose half copied disc the library has removed", async () => {
    // Unlike removeGamesFromDiscSets, tidying keeps the set when its parent goes, and lets the
    // next disc lead. The group isn't suppressed either, so a whole copy of disc 1 can join.
    const rest = tidyGamesFromDiscSets(detected, ["one"]);
    expect(listSets(rest)).toEqual([["two", "two", ["two", "three"]]]);
    const whole = createGame("whole", "Harbor (USA) (Disc 1).cue");
    const sets = [["whole", "whole", ["whole", "two", "three"]]];
    expect(listSets(await addDetectedDiscSets(rest, [two, three, whole]))).toEqual(sets);
    // Only three is left of the set now, and two is still in the library: nothing may count as
    // detached, or the set could not become complete again.
    const last = tidyGamesFromDiscSets(rest, ["two"]);
    expect(listSets(await addDetectedDiscSets(last, [two, three, whole]))).toEqual(sets);
  });
});

describe("titles in any script", () => {
  const discs = (titles: string[]) =>
    titles.flatMap((title) =>
      [1, 2].map((number) => createGame(`${title} ${number}`, `${title} (Disc ${number}).cue`)),
    );

  // These pairs had equal keys when only a-z and 0-9 counted: both Japanese titles became empty,
  // and "A+" became "a". The Hindi pair differs only in a vowel sign, which is a mark and not a
  // letter, so marks must stay in the key. "A+" needs symbols to stay.
  it.each([
    ["ゲーム", "サガ"],
    ["Игра", "Сага"],
    ["कथा", "कथि"],
    ["é", "ü"],
    ["A", "A+"],
  ])("tell %s from %s", async (...titles) => {
    const { discSetsById } = await addDetectedDiscSets(empty, discs(titles));
    const sets = Object.values(discSetsById);
    expect(sets.map((set) => set.title)).toEqual(titles);
  });

  // The second name writes é as e with a combining accent, which normalizing turns into the single
  // character. "!" and "?" leave an empty key, and an empty key must not join games.
  it("are the same in both Unicode forms, and none at all without a letter", async () => {
    const accented = [createGame("1", "é (Disc 1)"), createGame("2", "e\u0301 (Disc 2)")];
    expect(listSets(await addDetectedDiscSets(empty, accented))).toEqual([["1", "1", ["1", "2"]]]);
    expect(await addDetectedDiscSets(empty, discs(["!", "?"]))).toBe(empty);
  });

  // The last value tells whether the old note still holds. "pok mon" came from a title in Latin
  // letters, so it does. "2" is all that was left of "ゲーム 2" and would fit many other titles, so
  // it is ignored.
  it.each([
    ["Pokémon", "pok mon", true],
    ["Bonus + Extra", "bonus extra", true],
    ["ゲーム 2", "2", false],
  ])("%s stays apart if an earlier version noted that as %o: %o", async (title, key, isApart) => {
    const record = { ...empty, suppressedAutoGroupKeys: [`ps1:${key}`] };
    const sets = listSets(await addDetectedDiscSets(record, discs([title])));
    expect(sets).toHaveLength(isApart ? 0 : 1);
  });

  it("take apart what an earlier version mixed, and leave what the user attached", async () => {
    const mixed = discs(["ゲーム", "サガ"]);
    const { discSetsById } = await addDetectedDiscSets(empty, mixed.slice(0, 2));
    const [first] = Object.values(discSetsById);
    // Stores the set as an earlier version did: under the key "ps1:", which is what remained of
    // both titles, and without a list of detached discs.
    const store = (discLibraryGameIds: string[]) => ({
      discSetsById: { [String(first?.id)]: { ...first, autoGroupKey: "ps1:", discLibraryGameIds } },
    });
    const update = async (stored: object, inLibrary: LibraryGame[]) => {
      const record = await updateFormerRecord(normalizeDiscSetRecord(stored), inLibrary);
      return listSets(await addDetectedDiscSets(record, inLibrary)).map(([, , ids]) => ids);
    };
    // The four discs now have two different keys, so the stored set is dropped and detection
    // builds one set for each title.
    expect(await update(store(mixed.map((game) => game.id)), mixed)).toEqual([
      ["ゲーム 1", "ゲーム 2"],
      ["サガ 1", "サガ 2"],
    ]);
    // The name of single has no disc marker and so yields no key. One key is left for the set,
    // which is kept whole with the attached game.
    const attached = ["ゲーム 1", "ゲーム 2", "single"];
    const kept = await update(store(attached), [...mixed.slice(0, 2), single]);
    expect(kept).toEqual([attached]);
  });
});

describe("an edit", () => {
  const parentLibraryGameId = "one";

  // Each case starts from the same detected set. Detaching the parent dissolves it, hence
  // undefined. A new boot disc leaves the parent alone, and a new order leaves the boot disc
  // alone, even if another disc now comes first.
  it.each<[LibraryDiscSetUpdatePayload, unknown]>([
    [
      { action: "attach", childLibraryGameId: "single", parentLibraryGameId },
      ["one", "one", ["one", "two", "three", "single"]],
    ],
    [
      { action: "detach", childLibraryGameId: "two", parentLibraryGameId },
      ["one", "one", ["one", "three"]],
    ],
    [{ action: "detach", childLibraryGameId: "one", parentLibraryGameId }, undefined],
    [
      { action: "setBootDisc", bootDiscLibraryGameId: "two", parentLibraryGameId },
      ["one", "two", ["one", "two", "three"]],
    ],
    [
      { action: "reorder", orderedLibraryGameIds: ["three", "two", "one"], parentLibraryGameId },
      ["one", "one", ["three", "two", "one"]],
    ],
  ])("%o gives %o", (payload, set) => {
    expect(listSets(applyDiscSetUpdate(detected, payload, games))[0]).toEqual(set);
  });

  // A refused edit throws before any record is returned. The list for reorder has the right length
  // but names two twice and three not at all, so comparing lengths would not be enough.
  it.each<[string, LibraryDiscSetUpdatePayload]>([
    [
      "The selected game is no longer in the library.",
      { action: "split", parentLibraryGameId: "?" },
    ],
    [
      "This system does not support multi-disc library groups.",
      { action: "split", parentLibraryGameId: "cartridge" },
    ],
    [
      "The selected disc is no longer visible in the library.",
      { action: "attach", childLibraryGameId: "?", parentLibraryGameId },
    ],
    [
      "Only games from the same system can share a disc set.",
      { action: "attach", childLibraryGameId: "cartridge", parentLibraryGameId },
    ],
    [
      "That game is already part of a disc set.",
      { action: "attach", childLibraryGameId: "two", parentLibraryGameId: "single" },
    ],
    [
      "That disc is not part of this disc set.",
      { action: "detach", childLibraryGameId: "single", parentLibraryGameId },
    ],
    [
      "Disc order no longer matches the active disc set.",
      {
        action: "reorder",
        orderedLibraryGameIds: ["one", "two", "two"],
        parentLibraryGameId,
      },
    ],
    [
      "Boot disc must be part of this disc set.",
      { action: "setBootDisc", bootDiscLibraryGameId: "single", parentLibraryGameId },
    ],
  ])("is refused: %s", (message, payload) => {
    expect(() => applyDiscSetUpdate(detected, payload, games)).toThrow(message);
  });
});

describe("games that leave", () => {
  const all = ["one", "two", "three"];

  // The columns are the games that leave, all games in the library before that, the sets that
  // remain and the suppressed groups. The parent leaving alone suppresses its group, so the other
  // discs don't form it again. If all discs present leave together, nothing is suppressed. In the
  // last case three was missing already and doesn't count.
  it.each([
    [
      "one of three discs leaves a set of two",
      ["two"],
      all,
      [["one", "one", ["one", "three"]]],
      [],
    ],
    ["the parent takes the set along for good", ["one"], all, [], ["ps1:harbor usa"]],
    ["all discs can come back as a set", all, all, [], []],
    ["so can all that were there", ["one", "two"], ["one", "two"], [], []],
  ])("%s", (_name, gameIds, library, sets, suppressed) => {
    const record = removeGamesFromDiscSets(detected, gameIds, new Set(library));
    expect(listSets(record)).toEqual(sets);
    expect(record.suppressedAutoGroupKeys).toEqual(suppressed);
  });
});

it("reads sound sets from the disk and drops broken ones", () => {
  // The id differs from the key on purpose: the key under which a set is stored wins, so it is
  // read back as "one".
  const sound = {
    ...detected.discSetsById.one,
    id: "other",
    discLibraryGameIds: [" a ", "a", "b"],
  };
  // Texts are trimmed before duplicates are dropped, so " a " and "a" become one disc, and " key "
  // and "key" one key. The number 4 counts as an empty text and is dropped. A set fails if its
  // system is unknown or has no disc sets, if it lists no disc, or if it is no object.
  const record = normalizeDiscSetRecord({
    discSetsById: {
      one: sound,
      cartridge: { ...sound, systemId: "gba" },
      unknownConsole: { ...sound, systemId: "ps9" },
      empty: { ...sound, discLibraryGameIds: [] },
      nothing: null,
    },
    suppressedAutoGroupKeys: [" key ", "", "key", 4],
  });
  // No list of detached discs may appear here, not even an empty one: its absence is how
  // updateFormerRecord recognizes a record that it still has to complete.
  expect(record).toEqual({
    discSetsById: { one: { ...sound, discLibraryGameIds: ["a", "b"], id: "one" } },
    suppressedAutoGroupKeys: ["key"],
  });
});
