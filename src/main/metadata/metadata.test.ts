/*
 * Runs the client, the batch resolver, the queue and the metadata file together against local test
 * services, and checks what was asked and what got stored. Services and client are made anew for
 * each test. The library is a fixed list of found games, with what the metadata file holds laid
 * over it. Tests change the service's answers through its rearrange function and let an endpoint
 * fail through its switches.
 */
import { readdir } from "node:fs/promises";
import path from "node:path";
import type { LocalServices } from "@retrovane/local-services";
import {
  defaultLibraryGameLaunchPreferences,
  type LibraryGame,
  type LibraryGameMetadataPayload,
} from "@retrovane/shared/library";
import { defaultDesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import { beforeEach, expect, it, vi } from "vitest";
import { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { DesktopArtworkAssetImporter } from "../library/artwork/artwork-asset-importer.ts";
import { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { DesktopLibraryGameMetadataFile } from "../library/metadata/game-metadata-file.ts";
import { applyLibraryGameMetadataUpdate } from "../library/metadata/game-metadata-record.ts";
import { startAccess, startTestServices } from "../security/testing/test-service-access.ts";
import {
  DesktopLibraryMetadataResolutionBatchResolver,
  type MetadataBatchDependencies,
} from "./batch-resolver.ts";
import { createDesktopLibraryGameMetadataLookupStateUpdate } from "./lookup-state.ts";
import { DesktopRemoteLibraryMetadataClient } from "./metadata-client.ts";
import { DesktopRemoteArtworkImportService } from "./remote-artwork-import.ts";
import { DesktopLibraryMetadataResolutionQueue } from "./resolution-queue.ts";

const paths = new DesktopManagedLibraryPathResolver();
/**
 * The path used with a protected client address; tests count and fail requests by it.
 */
const endpoint = "POST /v1/desktop/metadata/batch-resolve";

let services: LocalServices;
let client: DesktopRemoteLibraryMetadataClient;
let metadataFile: DesktopLibraryGameMetadataFile;
let importer: DesktopArtworkAssetImporter;

beforeEach(async () => {
  services = await startTestServices();
  const access = startAccess();
  importer = new DesktopArtworkAssetImporter(paths);
  metadataFile = new DesktopLibraryGameMetadataFile(paths);
  client = new DesktopRemoteLibraryMetadataClient(
    new DesktopServiceConfigurationSnapshotService(),
    access,
    { recordEvent: () => {} },
    new DesktopRemoteArtworkImportService(access, importer),
    { readContentHash: async () => "unread" },
  );
});

const createGame = (id: string, title = `Game ${id}`): LibraryGame => ({
  accentColor: "",
  coverAssetUrl: null,
  description: "",
  discSet: null,
  fileName: `${title}.nes`,
  genreTags: [],
  id,
  lastPlayedLabel: "",
  launchPreferences: defaultLibraryGameLaunchPreferences,
  playMetrics: { lastPlayedAt: null, playCount: 0, secondsPlayed: 0 },
  remoteMetadata: null,
  remoteMetadataCache: null,
  source: { archiveKind: "zip", archivePath: "/a.zip", entryPath: title, kind: "archiveEntry" },
  systemId: "nes",
  title,
});

/** The library's games with what is stored about them, as the batch resolver sees them. */
const createDependencies = (found: readonly LibraryGame[]): MetadataBatchDependencies => ({
  announceChange: () => {},
  appSettings: { getSettings: async () => defaultDesktopAppSettingsSnapshot },
  artworkImporter: importer,
  library: {
    // Reads the stored metadata at each call, so an edit or a deletion made during a lookup shows
    // up in the next snapshot.
    getSnapshot: async () => {
      const { libraryGameMetadataById } = await metadataFile.read();
      const libraryGames = found.map((game) =>
        applyLibraryGameMetadataUpdate(game, libraryGameMetadataById[game.id]),
      );
      return { featuredGameId: null, importedSources: [], libraryGames, watchFolders: [] };
    },
    // Gives the titles as they were found, whatever has been stored since, so that a typed title
    // can be told from a found one.
    readFoundTitles: async () => new Map(found.map(({ id, title }) => [id, title])),
  },
  metadataClient: client,
  metadataFile,
});

const createResolver = (found: readonly LibraryGame[]) =>
  new DesktopLibraryMetadataResolutionBatchResolver(createDependencies(found), {
    addUpdatedCount: () => {},
    setActiveBatch: () => {},
  });

/**
 * Stores the whole game with the changes on top, so an edit without changes stores the found title
 * as it stands.
 */
const edit = (game: LibraryGame, changes: Partial<LibraryGameMetadataPayload>) => {
  const { coverAssetUrl, description, genreTags, id, remoteMetadata, title } = game;
  const stored = { coverAssetUrl, description, genreTags, remoteMetadata, title };
  return metadataFile.update({
    ...stored,
    libraryGameId: id,
    remoteMetadataCache: null,
    ...changes,
  });
};

it("gives every game its own answer, whatever their order, and asks for 50 at most", async () => {
  // Leaves out the answer for g7, turns the others round and spells their ids in capitals, so
  // neither place nor spelling fits. The romId is the game's id here. At place 7 now stands the
  // answer for g42, which was asked for too, so g7 has to go without.
  services.metadata.rearrange = (results) =>
    results
      .filter(({ romId }) => romId !== "g7")
      .reverse()
      .map((result) => ({ ...result, romId: result.romId.toUpperCase() }));
  const games = Array.from({ length: 60 }, (_, index) => createGame(`g${index}`));
  const results = await client.resolveLibraryGameMetadataBatch(games, false, {
    importRemoteArtwork: false,
  });
  // The first small g of a title such as "Game g0" is that of the id, and the service answers with
  // "Game G0".
  expect(results.map(({ metadataUpdate }) => metadataUpdate?.title)).toEqual(
    games.map(({ id, title }) => (id === "g7" ? undefined : title.replace("g", "G"))),
  );
  const asked = services.answered.filter((answer) => answer.endpoint === endpoint);
  // Sixty games make one request of 50 and one of 10.
  expect(asked).toHaveLength(2);
});

it("goes by the place where answers name no game, and null keeps its place", async () => {
  // Takes the ids away and puts null in second place. If the null were dropped, b would get the
  // title of c, and c would get nothing.
  services.metadata.rearrange = (results) =>
    results.map(({ metadata }, index) => (index === 1 ? null : { metadata }));
  const results = await client.resolveLibraryGameMetadataBatch(
    [createGame("a"), createGame("b"), createGame("c")],
    false,
    { importRemoteArtwork: false },
  );
  expect(results.map(({ metadata }) => metadata?.canonicalTitle)).toEqual([
    "Game A",
    undefined,
    "Game C",
  ]);
});

it("passes over games that were edited or deleted while it looked them up", async () => {
  const games = ["kept", "edited", "deleted"].map((id) => createGame(id));
  const [, edited] = games;
  if (!edited) throw new Error("No game.");
  // Bound before the spy takes its place; called through the client afterwards, it would run into
  // the mock again without end.
  const lookUp = client.resolveLibraryGameMetadataBatch.bind(client);
  vi.spyOn(client, "resolveLibraryGameMetadataBatch").mockImplementation(async (...request) => {
    const found = await lookUp(...request);
    // Both changes fall between the service's answer and the moment when the resolver stores it,
    // which is the gap this test is about. The edit also moves the game to another console.
    await edit(edited, { systemId: "snes", title: "Mine" });
    await metadataFile.delete({ libraryGameId: "deleted" });
    return found;
  });
  await createResolver(games).resolveLibraryGameIds(games.map(({ id }) => id));
  const { deletedLibraryGameIds, libraryGameMetadataById } = await metadataFile.read();
  expect(deletedLibraryGameIds).toEqual(["deleted"]);
  expect(libraryGameMetadataById.edited).toMatchObject({ systemId: "snes", title: "Mine" });
  expect(libraryGameMetadataById.kept).toMatchObject({ title: "Game Kept" });
  // One cover is left, that of the kept game: covers fetched for the edited and the deleted game
  // may not stay behind.
  expect(await readdir(paths.getPaths().artworkDirectoryPath)).toEqual([
    path.basename(libraryGameMetadataById.kept?.coverAssetUrl ?? ""),
  ]);
});

it("keeps a title that the user typed, and takes the rest", async () => {
  const typed = createGame("typed");
  const found = createGame("found");
  // "My own" differs from the found title "Game typed" and so counts as the user's. The other game
  // is stored with the title it was found with, which a lookup may replace.
  await edit(typed, { title: "My own" });
  await edit(found, {});
  await createResolver([typed, found]).resolveLibraryGameIds(["typed", "found"]);
  const { libraryGameMetadataById } = await metadataFile.read();
  expect(libraryGameMetadataById.typed).toMatchObject({
    coverAssetUrl: expect.stringContaining("typed"),
    title: "My own",
  });
  expect(libraryGameMetadataById.found?.title).toBe("Game Found");
});

it("gives up a title that came from a look-up for another console", async () => {
  const game = createGame("moved");
  const resolver = createResolver([game]);
  await edit(game, {});
  await resolver.resolveLibraryGameIds(["moved"]);
  const title = "Game Moved";
  // "Game Moved" differs from the found "Game moved" and would pass for a typed title, though it
  // came from the first lookup. The second edit, with a description, checks that it isn't taken
  // for the user's own later either.
  await edit(game, { systemId: "snes", title });
  await edit(game, { description: "My own", systemId: "snes", title });
  services.metadata.rearrange = (results) =>
    results.map((result) => ({ ...result, metadata: { canonicalTitle: "The Right One" } }));
  await resolver.resolveLibraryGameIds(["moved"]);
  const { libraryGameMetadataById } = await metadataFile.read();
  expect(libraryGameMetadataById.moved?.title).toBe("The Right One");
});

it("finds at its next try what a short failure kept back", async () => {
  const games = ["a", "b", "c"].map((id) => createGame(id));
  // Two requests in a row fail with 503, which isn't among the permanent failures, so the games
  // have to be tried again.
  for (let time = 0; time < 2; time += 1) services.switches.once(endpoint, { status: 503 });
  new DesktopLibraryMetadataResolutionQueue(createDependencies(games)).enqueueLibraryGameIds(
    games.map(({ id }) => id),
  );
  const readIds = async () => Object.keys((await metadataFile.read()).libraryGameMetadataById);
  // The queue works in the background and the test has no promise to wait for, so it looks into
  // the file until the three games are there.
  await expect.poll(readIds).toHaveLength(3);
});

it("waits before it asks again for what wasn't found", async () => {
  // The spaces and capitals check that the status is recognised in any spelling; it is stored
  // trimmed, but with its capitals.
  services.metadata.rearrange = (results) =>
    results.map((result) => ({ ...result, metadata: { lookupStatus: " NOT_FOUND " } }));
  const resolver = createResolver([createGame("a")]);
  // Tells whether the service was asked at all. The results are the same each time: "completed"
  // even when the wait held the request back, and "cancelled" for an id that the library doesn't
  // have.
  const ask = async (forceRefresh: boolean) => {
    const before = services.answered.length;
    const results = await resolver.resolveLibraryGameIds(["a", "gone"], { forceRefresh });
    expect([...results.values()]).toEqual(["completed", "cancelled"]);
    return services.answered.length - before > 0;
  };
  // The first try starts the wait, the second falls into it, and the forced third passes it by.
  // The held-back one doesn't count as an attempt, which makes two.
  expect([await ask(false), await ask(false), await ask(true)]).toEqual([true, false, true]);
  expect((await metadataFile.readLookupStates()).a).toMatchObject({
    attemptCount: 2,
    lastFailureReason: null,
    lastStatus: "NOT_FOUND",
  });
});

it("asks a server of covers that doesn't answer for one game of a batch alone", async () => {
  const fetched = vi.spyOn(globalThis, "fetch");
  // Nothing is expected to listen at this port, so a fetch fails without any response.
  services.metadata.coverOrigin = "http://127.0.0.1:9";
  const results = await client.resolveLibraryGameMetadataBatch(
    [createGame("a"), createGame("b"), createGame("c")],
    false,
    { importRemoteArtwork: true },
  );
  expect(results.map(({ metadataUpdate }) => metadataUpdate?.title)).toEqual([
    "Game A",
    "Game B",
    "Game C",
  ]);
  const covers = fetched.mock.calls.filter(([url]) => String(url).includes("/covers/"));
  // One try and three retries, all for the first game; the other two find its host on the batch's
  // list and fetch nothing. The pauses alone take 300 + 1200 + 3000 ms, or 4.5 seconds.
  expect(covers.map(([url]) => path.basename(String(url)))).toEqual(Array(4).fill("Game%20A.png"));
  // With a time of 0, the next attempt is due at 900,000 ms. The two games whose covers weren't
  // asked for get the same short wait as the first, not the two days of a cover that doesn't
  // exist.
  const soon = results.map((result) =>
    createDesktopLibraryGameMetadataLookupStateUpdate(result, undefined, 0),
  );
  expect(soon.map(({ lookupState }) => lookupState?.nextAttemptAfter)).toEqual(
    Array(3).fill(15 * 60_000),
  );
});

it("sends no signature to others than the configured services", async () => {
  const fetched = vi.spyOn(globalThis, "fetch");
  // Both names lead to the same server, but as hostnames they differ, so the cover's address isn't
  // that of a configured service.
  services.metadata.coverOrigin = services.address.replace("127.0.0.1", "localhost");
  const { metadataUpdate } = await client.resolveLibraryGameMetadata(createGame("a"), false, {
    importRemoteArtwork: true,
  });
  expect(metadataUpdate?.coverAssetUrl).toMatch(/^retrovane-artwork:/);
  const headers = fetched.mock.calls.map(([url, init]) => [
    new URL(String(url)).hostname,
    Object.keys(init?.headers ?? {}).includes("Authorization"),
  ]);
  // The cover is fetched after the lookup, so its request is the last one.
  expect(headers.at(-1)).toEqual(["localhost", false]);
});
