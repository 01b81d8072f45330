import { randomUUID } from "node:crypto";
import path from "node:path";
import { readJsonFile } from "@retrovane/node-kit/atomic-file";
import { letOthersRun } from "@retrovane/node-kit/slices";
import { groupBy } from "../group-by.ts";
import { mapSideBySide } from "../scan/map-side-by-side.ts";
import { resolveExtractedPath } from "./archive-paths.ts";
import type { BackupFileRecord, BackupFileRole, BackupManifest } from "./backup-manifest.ts";
import { moveIntoPlace } from "./place-file.ts";
import type { BackupTargetGameResolution } from "./target-games.ts";

const gamesAtOnce = 8;

export interface GameFile {
  file: BackupFileRecord;
  resolution: BackupTargetGameResolution;
}

/** The files of each game that the manifest names, in the manifest's order. */
export function listGameFiles(
  { files }: BackupManifest,
  resolutions: readonly BackupTargetGameResolution[],
  role: BackupFileRole,
): GameFile[] {
  const resolutionByGameId = new Map(resolutions.map((each) => [each.backupGame.id, each]));
  return files.flatMap((file) => {
    const resolution = file.role === role && resolutionByGameId.get(file.gameId ?? "");
    return resolution ? [{ file, resolution }] : [];
  });
}

/**
 * Some games at a time, since each step waits for the disk; what one game gets, in its order. Its
 * files are put together only then: those of thousands of games would hold up a running one.
 */
export async function forEachGame<Item>(
  files: readonly GameFile[],
  putTogether: (filesOfGame: readonly GameFile[]) => readonly Item[],
  work: (item: Item) => Promise<void>,
): Promise<void> {
  await letOthersRun();
  const games = groupBy(files, ({ resolution }) => resolution.targetGameId);
  await mapSideBySide([...games.values()], gamesAtOnce, async (filesOfGame) => {
    for (const item of putTogether(filesOfGame)) await work(item);
  });
}

/** A backup whose files are verified and lie in a folder, from which they are moved. */
export class ExtractedBackup {
  constructor(
    private readonly directoryPath: string,
    readonly manifest: BackupManifest,
    readonly resolutions: readonly BackupTargetGameResolution[],
  ) {}

  listFiles(role: BackupFileRole): GameFile[] {
    return listGameFiles(this.manifest, this.resolutions, role);
  }

  resolvePath({ path: archivePath }: { path: string }): string {
    return resolveExtractedPath(this.directoryPath, archivePath);
  }

  /** Nothing for a file that holds no JSON. */
  readJson(file: BackupFileRecord): Promise<unknown> {
    return readJsonFile(this.resolvePath(file)).catch(() => undefined);
  }

  /** Files by their paths in the new folder, which then appears in its place as a whole. */
  async moveFolder(
    files: Iterable<readonly [relativePath: string, file: BackupFileRecord]>,
    destinationPath: string,
    complete: (folderPath: string) => Promise<void> = async () => {},
  ): Promise<void> {
    const folderPath = `${this.directoryPath}-${randomUUID()}`;
    for (const [relativePath, file] of files) {
      await moveIntoPlace(this.resolvePath(file), path.join(folderPath, relativePath));
    }
    await complete(folderPath);
    await moveIntoPlace(folderPath, destinationPath);
  }
}
