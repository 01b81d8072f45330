import type { PlatformId } from "@retrovane/shared/platform";
import type { FilePlace } from "../disc-images/file-place.ts";
import type { ManagedRom } from "../managed/managed-rom-repository.ts";
import {
  resolveLibraryGameTitleFromRom,
  resolveTitleFileName,
} from "../rom-metadata/game-title.ts";

/** What a scan finds out about a game, before anything stored is laid over it. */
export interface FoundGame {
  /** Equal for games with the same content; absent as long as that isn't known. */
  contentKey?: string;
  description: string;
  fileName: string;
  gameId: string;
  managedFilePath: string;
  systemId: PlatformId;
  title: string;
}

/** What one file of the user, a ROM or an archive, gives the library. */
export interface SourceFindings {
  games: FoundGame[];
  /** Files beside the source that belong to its games and are none of their own. */
  companionFilePaths: string[];
  /** Games that were passed over because the user had deleted them. */
  deletedGameIds: string[];
  /** Why games of the source are missing. */
  problems: Error[];
  /** The findings hold for as long as all these files stay the same. */
  restsOnFilePaths: string[];
}

export type FindingsByFilePath = Map<string, SourceFindings>;

export function createFindings(findings: Partial<SourceFindings> = {}): SourceFindings {
  return {
    games: [],
    companionFilePaths: [],
    deletedGameIds: [],
    problems: [],
    restsOnFilePaths: [],
    ...findings,
  };
}

/** `place` is where the game was found; what was kept with its copy counts more. */
export async function describeGame(
  rom: Pick<ManagedRom, "gameId" | "keptSystemId" | "managedFilePath"> & { contentKey?: string },
  place: Pick<FoundGame, "description" | "fileName" | "systemId">,
  readPrefix?: FilePlace["readPrefix"],
): Promise<FoundGame> {
  const { contentKey, gameId, managedFilePath } = rom;
  const systemId = rom.keptSystemId ?? place.systemId;
  const titleFileName = resolveTitleFileName(place.fileName);
  const title = await resolveLibraryGameTitleFromRom(
    managedFilePath,
    titleFileName,
    systemId,
    readPrefix,
  );
  return { ...place, contentKey, gameId, managedFilePath, systemId, title };
}
