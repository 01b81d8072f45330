/*
 * Decides for the games of a backup manifest which library id their files should go under. It
 * hashes the library's games once, looks up those with the same content, and for disc images also
 * compares the tracks on disk. A backup game takes the id of its identical game, else that of the
 * library game a deleted one matches, else a free id. Ids given out are remembered during the run,
 * so the order of the manifest's games can change which id is generated.
 */
import { createHash } from "node:crypto";
import path from "node:path";
import { letOthersRun } from "@retrovane/node-kit/slices";
import type { LibraryGame } from "@retrovane/shared/library";
import { isDiscDescriptorFilePath } from "../disc-images/descriptor-references.ts";
import { findManagedFile } from "../find-file.ts";
import { groupBy } from "../group-by.ts";
import type { DesktopManagedRomContentHasher } from "../managed/content-hasher.ts";
import { isSheet } from "../managed/game-content.ts";
import { isGameNote } from "../managed/game-notes.ts";
import { isManagedLibraryGameId } from "../managed/managed-library-game-id.ts";
import { resolveRelativeGameContentPath } from "./archive-paths.ts";
import type { BackupFileRecord, BackupGameRecord, BackupManifest } from "./backup-manifest.ts";

/** Which game of the library gets what belongs to a game of the backup. */
export interface BackupTargetGameResolution {
  backupGame: BackupGameRecord;
  /** The library has a game of that name with another content. */
  differentHashConflict: boolean;
  /**
   * Null when nothing in the library counts as the same content; targetGameId is then a returned
   * game's id or a free one.
   */
  existingIdenticalGameId: string | null;
  targetGameId: string;
}

/** Gives the same answer as long as the library stays the same. */
export async function resolveBackupTargetGames(
  manifest: BackupManifest,
  games: readonly LibraryGame[],
  hasher: DesktopManagedRomContentHasher,
  romsDirectoryPath: string,
): Promise<BackupTargetGameResolution[]> {
  const hashes = await createCurrentLibraryGameHashes(games, hasher);
  // Games whose hash can't be had take no part in matching by content or title, but their ids
  // still count as used.
  const readableGames = games.filter(({ id }) => hashes.has(id));
  const gamesByHash = groupBy(readableGames, ({ id }) => hashes.get(id));
  const titleKeys = new Set(
    readableGames.map(({ systemId, title }) => createTitleKey(systemId, title)),
  );
  const usedIds = new Set(games.map(({ id }) => id));
  const romsByGameId = groupBy(
    manifest.files.filter(({ role }) => role === "rom"),
    ({ gameId }) => gameId,
  );
  const reservedIds = new Set<string>();
  const resolutions: BackupTargetGameResolution[] = [];
  for (const backupGame of manifest.games) {
    await letOthersRun();
    const { contentHashSha1, id, platformId, title } = backupGame;
    const roms = romsByGameId.get(id) ?? [];
    // Without a SHA-1 in the backup there is nothing to look up, so no game can count as
    // identical.
    const candidates = (contentHashSha1 && gamesByHash.get(contentHashSha1)) || [];
    const identical = await findIdenticalGame(
      backupGame,
      roms,
      candidates,
      (gameId, relativePath, rom) =>
        compareFile(path.join(romsDirectoryPath, gameId, relativePath), rom, hasher),
    );
    const returned = findReturnedGame(backupGame, roms, games);
    const targetGameId =
      (identical ?? returned)?.id ?? chooseFreeId(backupGame, usedIds, reservedIds.size);
    // Keeps chooseFreeId from giving a later game of the backup the same id.
    usedIds.add(targetGameId);
    reservedIds.add(targetGameId);
    resolutions.push({
      backupGame: returned ? { ...backupGame, title: returned.title } : backupGame,
      differentHashConflict: !identical && titleKeys.has(createTitleKey(platformId, title)),
      existingIdenticalGameId: identical?.id ?? null,
      targetGameId,
    });
  }
  return resolutions;
}

/** By the games' ids; SHA-1, which the library knows without reading the files again. */
async function createCurrentLibraryGameHashes(
  games: readonly LibraryGame[],
  hasher: DesktopManagedRomContentHasher,
): Promise<ReadonlyMap<string, string>> {
  const hashes = new Map<string, string>();
  for (const { id, source } of games) {
    await letOthersRun();
    if (source.kind !== "file") continue;
    const hash = await hasher.readContentHash(source.filePath).catch(() => undefined);
    if (hash) hashes.set(id, hash);
  }
  return hashes;
}

type Comparison = "different" | "equal" | "missing";

/** Many discs have the same sheet: their tracks tell them apart. A game that lost some is the same. */
async function findIdenticalGame(
  { id }: BackupGameRecord,
  roms: readonly BackupFileRecord[],
  candidates: readonly LibraryGame[],
  compare: (gameId: string, relativePath: string, rom: BackupFileRecord) => Promise<Comparison>,
): Promise<LibraryGame | undefined> {
  const own = candidates.find((game) => game.id === id);
  const isDescribed = candidates.some(
    ({ source }) => source.kind === "file" && isDiscDescriptorFilePath(source.filePath),
  );
  // Equal hashes are enough when no candidate is described by a sheet. The game with the backup's
  // own id goes first, so that a game that is still there keeps its id.
  if (!isDescribed) return own ?? candidates[0];
  // The backup has no tracks to compare here, so the id has to decide.
  if (roms.length === 0) return own;
  for (const candidate of own ? [own, ...candidates] : candidates) {
    const comparisons = new Set<Comparison>();
    for (const rom of roms) {
      const relativePath = resolveRelativeGameContentPath(rom.path, "roms", id);
      // Only the other files, such as tracks, are compared, since sheets can be alike between
      // discs.
      if (isGameNote(relativePath) || isSheet(relativePath)) continue;
      comparisons.add(await compare(candidate.id, relativePath, rom));
      if (comparisons.has("different")) break;
    }
    // One track that is there and equal proves another game to be the same, but with all tracks
    // missing only the game with the backup's id is accepted. Of two tracks, one equal and one
    // missing passes; one equal and one different doesn't.
    const isKnown = candidate === own || comparisons.has("equal");
    if (isKnown && !comparisons.has("different")) return candidate;
  }
  return undefined;
}

/** What a deleted game has saved is for that game, which the library may have again. */
function findReturnedGame(
  { id, isDeleted }: BackupGameRecord,
  roms: readonly BackupFileRecord[],
  games: readonly LibraryGame[],
): LibraryGame | undefined {
  return isDeleted && roms.length === 0 ? games.find((game) => game.id === id) : undefined;
}

async function compareFile(
  filePath: string,
  { sha256, sizeBytes }: BackupFileRecord,
  hasher: DesktopManagedRomContentHasher,
): Promise<Comparison> {
  const file = findManagedFile(filePath);
  if (!file) return "missing";
  // The size is compared first, since a mismatch there saves reading and hashing a whole track.
  if (file.size !== sizeBytes) return "different";
  return (await hasher.readSha256(filePath)) === sha256 ? "equal" : "different";
}

/** The id from the backup, unless the library can't have it. */
function chooseFreeId(
  game: BackupGameRecord,
  usedIds: ReadonlySet<string>,
  reservedCount: number,
): string {
  const ownId = game.id.toLowerCase();
  if (isManagedLibraryGameId(ownId) && !usedIds.has(ownId)) return ownId;
  let id = createGeneratedGameId(game);
  // Each round hashes the last id together with the number of ids given out so far, until one is
  // free. The same input gives the same chain of ids.
  while (usedIds.has(id)) id = hashText(`${id}:${reservedCount}`);
  return id;
}

function createGeneratedGameId(game: BackupGameRecord): string {
  const { contentHashSha1, contentHashSha256, fileName, platformId, title } = game;
  const contentHash = contentHashSha256 ?? contentHashSha1 ?? "";
  // The separator keeps the fields apart: without it, title "AB" with file "C" would hash like
  // title "A" with file "BC".
  return hashText(
    ["retrovane-backup-import", contentHash, platformId, title, fileName].join("\u001f"),
  );
}

function hashText(text: string): string {
  return createHash("sha1").update(text).digest("hex");
}

/**
 * Case and extra spaces don't count: " Sea   Of Ice " on "gb" becomes "gb:sea of ice".
 */
function createTitleKey(systemId: string, title: string): string {
  return `${systemId}:${title.trim().replace(/\s+/g, " ").toLocaleLowerCase()}`;
}
