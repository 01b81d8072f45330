import { rm } from "node:fs/promises";
import type { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import type { DesktopLibraryScanner } from "../scan/library-scanner.ts";
import type { FindingsByFilePath, SourceFindings } from "../scan/source-findings.ts";

/**
 * Deletes files that the user imported, with what else they chose of the same disc images. A file
 * stays when the library lacks anything of it, or when it is the library's own.
 */
export async function deleteOriginalFiles(
  chosenFilePaths: readonly string[],
  findings: FindingsByFilePath,
  scanner: DesktopLibraryScanner,
  repository: DesktopManagedRomRepository,
): Promise<void> {
  const keptGameIds = await scanner.listManagedGameIds();
  const isWhollyKept = ({ games, leavesSomethingOut, problems }: SourceFindings) =>
    games.length > 0 &&
    !leavesSomethingOut &&
    problems.length === 0 &&
    games.every((game) => keptGameIds.has(game.gameId));

  const disposable = new Set<string>();
  const needed = new Set<string>();
  const gameIds = new Set<string>();
  for (const [filePath, source] of findings) {
    const paths = isWhollyKept(source) ? disposable : needed;
    for (const path of [filePath, ...source.companionFilePaths]) paths.add(path);
    for (const { gameId } of source.games) gameIds.add(gameId);
  }
  const originals = chosenFilePaths.filter(
    (filePath) => disposable.has(filePath) && !needed.has(filePath),
  );
  if (originals.length === 0) return;
  await repository.flushManagedRoms(gameIds);
  for (const filePath of originals) {
    if (!(await repository.isInsideManagedLibrary(filePath))) await rm(filePath).catch(() => {});
  }
}
