import path from "node:path";
import { hashFile, sampleFile } from "../file-content.ts";
import { findFile, findManagedFile } from "../find-file.ts";
import type { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import { createManagedLibraryGameId } from "./managed-library-game-id.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import type { SourceGame } from "./source-game.ts";
import type { GameFile } from "./staging-folder.ts";

/** Gives a game the id that it has, and never one that another game has. */
export class ManagedGameIdentity {
  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly hasher: DesktopManagedRomContentHasher,
  ) {}

  async resolveGameId(game: SourceGame, placeKey: string): Promise<string> {
    const placeId = createManagedLibraryGameId(placeKey);
    const gameId = game.contentHash ?? placeId;
    const hasCopyByPlace = gameId !== placeId && this.hasCopy(placeId, game);
    if (hasCopyByPlace && (await this.isSameGame(placeId, game))) return placeId;
    if (game.contentHash && game.files.length === 1) return gameId;

    // A place can hold another game than before, and two discs can have the same sheet.
    const distinctId = createManagedLibraryGameId(await this.createDistinctKey(gameId, game));
    const isOtherGame = this.hasCopy(distinctId, game) || !(await this.isSameGame(gameId, game));
    return isOtherGame ? distinctId : gameId;
  }

  /** True when nothing that the game's folder holds, or last held, contradicts the source. */
  private async isSameGame(gameId: string, game: SourceGame): Promise<boolean> {
    for (const file of game.files) {
      const keptFilePath = this.resolveKeptFilePath(gameId, file);
      const kept = await this.hasher.resolveContentSample(keptFilePath);
      const wanted = kept && (await this.sample(file));
      const isOther = wanted && kept !== wanted;
      if (isOther && !(await isInterruptedCopy(keptFilePath, file.filePath))) return false;
    }
    return true;
  }

  private async createDistinctKey(gameId: string, game: SourceGame): Promise<string> {
    const [main, ...companions] = game.files;
    const lines = [gameId, await this.sample(main)];
    for (const file of companions) lines.push(`${file.relativePath}:${await this.sample(file)}`);
    return lines.join("\n");
  }

  private sample(file: GameFile): Promise<string | undefined> {
    return file.isStaged
      ? sampleFile(file.filePath)
      : this.hasher.resolveContentSample(file.filePath);
  }

  private hasCopy(gameId: string, game: SourceGame): boolean {
    return findManagedFile(this.resolveKeptFilePath(gameId, game.files[0])) !== undefined;
  }

  private resolveKeptFilePath(gameId: string, file: GameFile): string {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    return path.join(romsDirectoryPath, gameId, file.relativePath);
  }
}

async function isInterruptedCopy(copyFilePath: string, sourceFilePath: string): Promise<boolean> {
  const copy = findManagedFile(copyFilePath);
  const source = await findFile(sourceFilePath);
  if (!copy || !source || copy.size >= source.size) return false;
  return (await hashFile(copyFilePath, copy.size)) === (await hashFile(sourceFilePath, copy.size));
}
