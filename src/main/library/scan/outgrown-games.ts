import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { isDiscDescriptorFilePath } from "../disc-images/descriptor-references.ts";
import { isBeginningOfFile } from "../file-content.ts";
import { hasGameExtension } from "../file-extension.ts";
import type { DesktopLibraryScanMemory } from "./scan-memory.ts";
import type { ScanRun } from "./scan-run.ts";
import type { FoundGame, SourceFindings } from "./source-findings.ts";

/**
 * The games that a watched file and its parts seemed to be before all of it had arrived: a copy or
 * download may pause for so long that it looks complete.
 */
export async function findOutgrownGames(
  filePath: string,
  current: SourceFindings,
  memory: DesktopLibraryScanMemory,
  run: ScanRun,
): Promise<FoundGame[]> {
  if (current.games.length === 0) return [];
  // Their text tells nothing: different discs may have sheets that begin alike.
  if (isDiscDescriptorFilePath(filePath)) {
    // A playlist can also name archives and cartridges, which stay games of their own.
    const parts = await memory.recall(current.companionFilePaths.filter(hasGameExtension), run);
    const games = [...parts.values()].flatMap((part) => part.games);
    return games.filter((game) => supportsLibraryDiscSets(game.systemId));
  }
  const earlier = await memory.recallEarlier(filePath);
  const currentPaths = current.games.map((game) => game.managedFilePath);
  const outgrown: FoundGame[] = [];
  for (const game of earlier?.games ?? []) {
    if (currentPaths.includes(game.managedFilePath)) continue;
    if (await isBeginningOfFile(game.managedFilePath, filePath)) outgrown.push(game);
  }
  return outgrown;
}
