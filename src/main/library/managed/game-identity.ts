import { stat } from "node:fs/promises";
import path from "node:path";
import { hashFile, isBeginningOfFile, sampleFile } from "../file-content.ts";
import { normalizeFileExtension } from "../file-extension.ts";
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
    const distinctId = await this.createDistinctId(gameId, game, (file) => this.sample(file));
    const candidateIds =
      this.hasCopy(distinctId, game) || !(await this.isNamedByText(gameId, game))
        ? [distinctId, gameId]
        : [gameId, distinctId];
    for (const candidateId of candidateIds) {
      if (await this.isSameGame(candidateId, game)) return candidateId;
    }
    return this.createDistinctId(gameId, game, (file) => this.readHash(file));
  }

  /**
   * A "ccd" sheet names no files, so that one for a translated disc has the original's text. Copies
   * that go by their text keep their ids.
   */
  private async isNamedByText(gameId: string, { files: [main] }: SourceGame): Promise<boolean> {
    if (normalizeFileExtension(main.relativePath) !== "ccd") return true;
    const keptFilePath = this.resolveKeptFilePath(gameId, main);
    return (await this.hasher.resolveContentSample(keptFilePath)) !== undefined;
  }

  /** True when nothing that the game's folder holds, or last held, contradicts the source. */
  private async isSameGame(gameId: string, game: SourceGame): Promise<boolean> {
    for (const file of game.files) {
      if (!(await this.isSameFile(this.resolveKeptFilePath(gameId, file), file))) return false;
    }
    return true;
  }

  private async isSameFile(keptFilePath: string, file: GameFile): Promise<boolean> {
    const keptSample = await this.hasher.resolveContentSample(keptFilePath);
    const sample = keptSample && (await this.sample(file));
    if (!sample) return true;
    // A copy that was interrupted is made complete.
    if (sample !== keptSample) return isBeginningOfFile(keptFilePath, file.filePath);
    // A disc that was patched can have the sample of the original.
    const copy = findManagedFile(keptFilePath);
    const keptHash = await this.hasher.recallContentHash(keptFilePath, copy);
    const source = await findFile(file.filePath);
    const isUnchangedSource = copy && source && source.ctimeMs < copy.ctimeMs;
    if (!keptHash && (!copy || isUnchangedSource)) return true;
    return (
      (await this.readHash(file)) ===
      (keptHash ?? (await this.hasher.readContentHash(keptFilePath)))
    );
  }

  private async createDistinctId(
    gameId: string,
    game: SourceGame,
    describeContent: (file: GameFile) => Promise<string | undefined>,
  ): Promise<string> {
    const [main, ...companions] = game.files;
    const lines = [gameId, await describeContent(main)];
    for (const file of companions)
      lines.push(`${file.relativePath}:${await describeContent(file)}`);
    return createManagedLibraryGameId(lines.join("\n"));
  }

  private async readHash(file: GameFile): Promise<string> {
    if (!file.isStaged) return this.hasher.readContentHash(file.filePath);
    const { size } = await stat(file.filePath);
    return hashFile(file.filePath, size);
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
