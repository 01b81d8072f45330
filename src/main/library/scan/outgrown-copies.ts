import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { isDiscDescriptorFilePath } from "../disc-images/descriptor-references.ts";
import { isBeginningOfFile } from "../file-content.ts";
import type { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import type { DesktopLibraryGamePlayMetricsFile } from "../play-metrics/play-metrics-file.ts";
import type { FoundGame, SourceFindings } from "./source-findings.ts";

/** A copy or download into a watch folder may pause for so long that it looks complete. */
export class OutgrownCopies {
  constructor(
    private readonly repository: DesktopManagedRomRepository,
    private readonly playMetricsFile: DesktopLibraryGamePlayMetricsFile,
  ) {}

  /** Takes the game that the file seemed to be out of the library, unless it was played. */
  async remove(filePath: string, earlier: SourceFindings, current: SourceFindings): Promise<void> {
    // Different discs may have sheets that begin alike.
    if (isDiscDescriptorFilePath(filePath)) return;
    const currentPaths = current.games.map((game) => game.managedFilePath);
    for (const { gameId, managedFilePath } of earlier.games) {
      if (currentPaths.length === 0 || currentPaths.includes(managedFilePath)) continue;
      if (await isBeginningOfFile(managedFilePath, filePath)) {
        await this.removeUnlessPlayed({ gameId, managedFilePath });
      }
    }
  }

  /** The same for the parts of a disc image whose sheet or playlist arrived after them. */
  async removeParts(parts: Iterable<SourceFindings>): Promise<void> {
    for (const game of [...parts].flatMap(({ games }) => games)) {
      // A playlist can name cartridges, too.
      if (supportsLibraryDiscSets(game.systemId)) await this.removeUnlessPlayed(game);
    }
  }

  private async removeUnlessPlayed({
    gameId,
    managedFilePath,
  }: Pick<FoundGame, "gameId" | "managedFilePath">): Promise<void> {
    const { playMetricsByLibraryGameId } = await this.playMetricsFile.read();
    if (!playMetricsByLibraryGameId[gameId]) await this.repository.removeCopy(managedFilePath);
  }
}
