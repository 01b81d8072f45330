/*
 * Turns one game file into findings, either by bringing an outside file into the managed library
 * or by describing a copy that is already there. Both ways settle the platform first, then let
 * describeGame work out the title, and both name the files that the findings rest on, so that a
 * later scan can tell whether they still hold. Without a platform there is no game, only that list
 * of files and perhaps problems.
 */
import path from "node:path";
import { toReadableName } from "@retrovane/node-kit/disk-names";
import { listCompanionFilePaths } from "../disc-images/disc-image.ts";
import { FolderPlace } from "../disc-images/file-place.ts";
import { isMissing } from "../find-file.ts";
import type { ManagedGame } from "../managed/managed-game.ts";
import type { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import type { DesktopRomPlatformResolver } from "../platform-probe/rom-platform-resolver.ts";
import type { ScanRun } from "./scan-run.ts";
import { createFindings, describeGame, type SourceFindings } from "./source-findings.ts";

/** Finds the games in single files: ROMs and disc images. */
export class GameFileCollector {
  constructor(
    private readonly repository: DesktopManagedRomRepository,
    private readonly platformResolver: DesktopRomPlatformResolver,
  ) {}

  /** Brings a file from outside the managed library into it. */
  async importGame(
    filePath: string,
    run: ScanRun,
    formerGameIds: readonly string[],
  ): Promise<SourceFindings> {
    // Stands before the try, so that the catch can name the companions too. A rejection here
    // reaches the caller instead of becoming a problem.
    const companionFilePaths = await listCompanionFilePaths(filePath);
    const restsOnFilePaths = [filePath, ...companionFilePaths];
    const fileName = toReadableName(path.basename(filePath));
    try {
      const platform = await this.platformResolver.resolveFilePath(filePath);
      // The companions count only as files to rest on here: with no game, there is nothing for
      // them to belong to.
      if (!platform) return createFindings({ restsOnFilePaths });
      const rom = await this.repository.ensureManagedRom({
        source: { kind: "file", filePath },
        sourceVersion: run.stamps.getVersion(filePath),
        fileName,
        formerGameIds,
        ids: run.ids,
        shownFileName: fileName,
        systemId: platform.id,
      });
      // Findings with a deleted id are recalled only while that id still counts as deleted, so a
      // game that comes back is looked at afresh.
      if ("deletedGameId" in rom) {
        const deletedGameIds = [rom.deletedGameId];
        return createFindings({ companionFilePaths, deletedGameIds, restsOnFilePaths });
      }
      // Only noted here. The removal waits for finishRun, which spares games that are still needed
      // or that the user has data for.
      for (const gameId of rom.outgrownGameIds) run.outgrownGameIds.add(gameId);
      const description = describeFolder(filePath);
      const game = await describeGame(rom, { description, fileName, systemId: platform.id });
      return createFindings({ companionFilePaths, games: [game], restsOnFilePaths });
    } catch (error) {
      // A missing file may turn up under a name that differs in its letter case.
      const folderPaths = restsOnFilePaths.map((each) => path.dirname(each));
      // The Set keeps a shared folder once: /roms/a.cue with /roms/a.bin rests on those two files
      // and /roms, three paths in all.
      return createFindings({
        companionFilePaths,
        problems: [error as Error],
        restsOnFilePaths: [...new Set([...restsOnFilePaths, ...folderPaths])],
      });
    }
  }

  /** What the copy alone tells; a damaged one by its name, so that it can still be deleted. */
  async findManagedGame(game: ManagedGame): Promise<SourceFindings> {
    const { keptFileName, primaryFilePaths } = game;
    const [managedFilePath = ""] = primaryFilePaths;
    const restsOnFilePaths = [managedFilePath];
    const problems: Error[] = [];
    // The callback can add problems during the title read below as well as during the probe, so
    // the array is handed on by reference and not copied early.
    const folders = new FolderPlace((error) => {
      if (!isMissing(error)) problems.push(error);
    });
    // A platform kept with the copy spares the probe, and with it a read of the file.
    const systemId =
      game.keptSystemId ??
      (await this.platformResolver.resolveFilePath(managedFilePath, folders))?.id;
    if (!systemId) return createFindings({ problems, restsOnFilePaths });
    const place = {
      description: describeFolder(managedFilePath),
      fileName: keptFileName ?? path.basename(managedFilePath),
      systemId,
    };
    const found = await describeGame({ ...game, managedFilePath }, place, (...part) =>
      folders.readPrefix(...part),
    );
    return createFindings({ games: [found], problems, restsOnFilePaths });
  }
}

/**
 * An imported file gives the user's folder, a managed copy the folder of the copy itself:
 * /roms/snes/a.sfc yields "Managed from /roms/snes."
 */
function describeFolder(filePath: string): string {
  return `Managed from ${toReadableName(path.dirname(filePath))}.`;
}
