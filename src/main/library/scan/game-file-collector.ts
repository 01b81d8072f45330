import path from "node:path";
import type { PlatformId } from "@retrovane/shared/platform";
import { listCompanionFilePaths } from "../disc-images/disc-image.ts";
import { toReadableName } from "../disk-names.ts";
import type { DesktopManagedRomRepository, ManagedRom } from "../managed/managed-rom-repository.ts";
import type { DesktopRomPlatformResolver } from "../platform-probe/rom-platform-resolver.ts";
import { resolveLibraryGameTitleFromRom } from "../rom-metadata/game-title.ts";
import { createFindings, type FoundGame, type SourceFindings } from "./source-findings.ts";

/** Finds the games in single files: ROMs and disc images. */
export class GameFileCollector {
  constructor(
    private readonly repository: DesktopManagedRomRepository,
    private readonly platformResolver: DesktopRomPlatformResolver,
  ) {}

  /** Brings a file from outside the managed library into it. */
  async importGame(
    filePath: string,
    deletedLibraryGameIds: ReadonlySet<string>,
  ): Promise<SourceFindings> {
    const platform = await this.platformResolver.resolveFilePath(filePath);
    const companionFilePaths = await listCompanionFilePaths(filePath);
    if (!platform) {
      return createFindings({ restsOnFilePaths: [filePath, ...companionFilePaths] });
    }
    try {
      const rom = await this.repository.ensureManagedRom({
        source: { kind: "file", filePath },
        fileName: toReadableName(path.basename(filePath)),
        fallbackSourceKey: filePath,
        systemId: platform.id,
        deletedLibraryGameIds,
      });
      return "deletedGameId" in rom
        ? createFindings({
            companionFilePaths,
            deletedGameIds: [rom.deletedGameId],
            restsOnFilePaths: [filePath, ...companionFilePaths],
          })
        : createFindings({
            games: [await this.describeGame(rom, platform.id, filePath)],
            companionFilePaths,
            restsOnFilePaths: rom.filePaths,
          });
    } catch (error) {
      // A missing file may turn up under a name that differs in its letter case.
      const filePaths = [filePath, ...companionFilePaths];
      const restsOnFilePaths = [...new Set([...filePaths, ...filePaths.map(path.dirname)])];
      return createFindings({ companionFilePaths, problems: [error as Error], restsOnFilePaths });
    }
  }

  async findManagedGame(rom: ManagedRom): Promise<SourceFindings> {
    const filePath = rom.managedFilePath;
    const systemId =
      rom.keptSystemId ?? (await this.platformResolver.resolveFilePath(filePath))?.id;
    return createFindings({
      games: systemId ? [await this.describeGame(rom, systemId, filePath)] : [],
      restsOnFilePaths: [filePath],
    });
  }

  /** What a scan finds in the managed copy of a game that it has just met elsewhere. */
  async describeCopy(game: FoundGame): Promise<FoundGame> {
    const { managedFilePath, systemId } = game;
    return { ...game, ...(await describePlace(managedFilePath, managedFilePath, systemId)) };
  }

  private async describeGame(
    { gameId, keptSystemId, managedFilePath }: ManagedRom,
    probedSystemId: PlatformId,
    filePath: string,
  ): Promise<FoundGame> {
    const systemId = keptSystemId ?? probedSystemId;
    return {
      ...(await describePlace(filePath, managedFilePath, systemId)),
      contentKey: await this.repository.resolveContentKeyForFilePath(managedFilePath),
      gameId,
      managedFilePath,
      systemId,
    };
  }
}

async function describePlace(filePath: string, managedFilePath: string, systemId: PlatformId) {
  const fileName = toReadableName(path.basename(filePath));
  return {
    description: `Managed from ${toReadableName(path.dirname(filePath))}.`,
    fileName,
    title: await resolveLibraryGameTitleFromRom(managedFilePath, fileName, systemId),
  };
}
