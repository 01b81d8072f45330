/*
 * Turns the flat list of library games into the list to show, where a disc set appears as its
 * parent and its other discs are left out. The sets come from the reconciled record and are
 * matched with the games passed in, so discs that are gone drop out of the summary and the
 * playlist. A parent is returned only once its playlist is in place, because its source then
 * points to that file. A set that can't be shown hides nothing: its games stay in the list as they
 * were.
 */
import { readFile } from "node:fs/promises";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import type {
  LibraryGame,
  LibraryGameDiscSetSummary,
  LibraryGameDiscSummary,
} from "@retrovane/shared/library";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import type { GetDiscKey } from "./disc-set-detection.ts";
import type { DesktopLibraryGameDiscSetFile } from "./disc-set-file.ts";
import type { LibraryGameDiscSetEntry } from "./disc-set-record.ts";

/**
 * Narrowed to games with a file of their own, as the playlist needs a path for each line.
 */
interface FileDisc extends LibraryGameDiscSummary {
  source: { kind: "file"; filePath: string };
}

/** Shows each disc set as its parent game, which starts from a playlist of all its discs. */
export class DesktopLibraryGameDiscSetResolver {
  constructor(
    private readonly library: {
      discSetFile: DesktopLibraryGameDiscSetFile;
      /** Of the game that runs now. */
      getPlayedGameId(): string | undefined;
    },
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
  ) {}

  async resolveLibraryGamesWithDiscSets(
    games: readonly LibraryGame[],
    getDiscKey?: GetDiscKey,
  ): Promise<LibraryGame[]> {
    const gameById = new Map(games.map((game) => [game.id, game]));
    const parents = new Map<string, LibraryGame>();
    const hiddenGameIds = new Set<string>();
    for (const discSet of await this.readDiscSets(games, getDiscKey)) {
      const parent = await this.resolveParent(discSet, gameById);
      if (!parent) continue;
      parents.set(parent.id, parent);
      for (const disc of parent.discSet?.discs ?? []) {
        // The parent is usually one of the discs itself, and hiding it would take the whole set
        // out of the list.
        if (disc.libraryGameId !== parent.id) hiddenGameIds.add(disc.libraryGameId);
      }
    }
    return games
      .filter((game) => !hiddenGameIds.has(game.id))
      .map((game) => parents.get(game.id) ?? game);
  }

  private async readDiscSets(
    games: readonly LibraryGame[],
    getDiscKey?: GetDiscKey,
  ): Promise<LibraryGameDiscSetEntry[]> {
    // Taken off its object, getPlayedGameId is called without a `this`, so an implementation must
    // not rely on one.
    const { discSetFile, getPlayedGameId } = this.library;
    // If reconciling fails, the sets as last stored still serve. Only a failure of that second
    // read reaches the caller.
    const { discSetsById } = await discSetFile
      .reconcileAutoDetectedDiscSets(games, { getDiscKey, runningGameId: getPlayedGameId() })
      .catch((error) => {
        console.warn("[library] disc sets not stored", { error });
        return discSetFile.read();
      });
    return Object.values(discSetsById);
  }

  /** The parent as the library shows it; absent when fewer than two discs are there. */
  private async resolveParent(
    discSet: LibraryGameDiscSetEntry,
    gameById: ReadonlyMap<string, LibraryGame>,
  ): Promise<LibraryGame | undefined> {
    const parent = gameById.get(discSet.parentLibraryGameId);
    const discs = createDiscSummaries(discSet, gameById);
    const [firstDisc] = discs;
    if (!parent || !firstDisc || discs.length < 2) return undefined;

    const { id, parentLibraryGameId, systemId, title } = discSet;
    // When the chosen boot disc is missing from the library, the first disc that is left takes its
    // place, in this result only.
    const bootDisc =
      discs.find((disc) => disc.libraryGameId === discSet.bootDiscLibraryGameId) ?? firstDisc;
    const summary: LibraryGameDiscSetSummary = {
      bootDiscLibraryGameId: bootDisc.libraryGameId,
      discCount: discs.length,
      discs,
      id,
      parentLibraryGameId,
      systemId,
      title,
    };
    try {
      // The boot disc goes first and the others keep their order: with discs one, two, three and
      // boot disc two, the playlist reads two, one, three. The summary keeps the order of the set.
      const filePath = await this.writePlaylist(id, [
        bootDisc,
        ...discs.filter((disc) => disc !== bootDisc),
      ]);
      return { ...parent, discSet: summary, source: { kind: "file", filePath } };
    } catch (error) {
      console.warn("[library] disc set not shown", { title, error });
      return undefined;
    }
  }

  private async writePlaylist(discSetId: string, discs: FileDisc[]): Promise<string> {
    const filePath = this.pathResolver.resolveLibraryGameDiscSetPlaylistFilePath(discSetId);
    const playlist = discs.map((disc) => `${disc.source.filePath}\n`).join("");
    // A missing or unreadable playlist gives undefined, which differs from any text, so it is
    // written anew. An unchanged one is left alone.
    const written = await readFile(filePath, "utf8").catch(() => undefined);
    if (written !== playlist) await writeFileAtomically(filePath, playlist, { backup: false });
    return filePath;
  }
}

function createDiscSummaries(
  discSet: LibraryGameDiscSetEntry,
  gameById: ReadonlyMap<string, LibraryGame>,
): FileDisc[] {
  // Numbers are given after missing discs have dropped out, so they are places and not the numbers
  // in the file names: without the second of three discs, the third becomes "Disc 2".
  return discSet.discLibraryGameIds
    .flatMap((id) => gameById.get(id) ?? [])
    .flatMap(({ id, fileName, source }) =>
      source.kind === "file" ? [{ fileName, libraryGameId: id, source }] : [],
    )
    .map((disc, index) => ({
      discNumber: index + 1,
      label: `Disc ${index + 1}`,
      ...disc,
    }));
}
