import path from "node:path";
import type { PlatformDescriptor, PlatformId } from "@retrovane/shared/platform";
import {
  createArchiveEntryLookupKey,
  normalizeArchiveEntryPath,
} from "../archive/archive-entry-paths.ts";
import { ArchivePlace } from "../archive/archive-place.ts";
import type { DesktopArchiveReaderFactory } from "../archive/archive-reader-factory.ts";
import {
  hasDiscCompanionTrackExtension,
  isDiscDescriptorFilePath,
} from "../disc-images/descriptor-references.ts";
import { type DiscImage, readDiscImage } from "../disc-images/disc-image.ts";
import { createManagedMultiDiscM3uContent } from "../disc-images/generated-playlist.ts";
import { toReadableName } from "../disk-names.ts";
import { hasGameExtension, normalizeFileExtension } from "../file-extension.ts";
import { createManagedLibraryGameId } from "../managed/managed-library-game-id.ts";
import type {
  DeletedRom,
  DesktopManagedRomRepository,
  ManagedRomImportResult,
} from "../managed/managed-rom-repository.ts";
import type { DesktopRomPlatformResolver } from "../platform-probe/rom-platform-resolver.ts";
import {
  isSerialLikeDiscImageFileName,
  resolveLibraryGameTitleFromRom,
} from "../rom-metadata/game-title.ts";
import { collectArchiveDiscSetReferences, findArchiveDiscSets } from "./archive-disc-sets.ts";
import { isResourceFork } from "./folder-walk.ts";
import { createFindings, type FoundGame, type SourceFindings } from "./source-findings.ts";

/** Brings the games of ZIP and 7z archives into the managed library. */
export class DesktopArchiveLibraryGameCollector {
  constructor(
    private readonly repository: DesktopManagedRomRepository,
    private readonly platformResolver: DesktopRomPlatformResolver,
    private readonly archiveReaderFactory: DesktopArchiveReaderFactory,
  ) {}

  async collectGamesWithinArchive(
    archivePath: string,
    deletedLibraryGameIds: ReadonlySet<string>,
  ): Promise<SourceFindings> {
    const reader = await this.archiveReaderFactory.openArchive(archivePath);
    if (!reader) {
      const problem = new Error(`${path.basename(archivePath)} can't be opened.`);
      return createFindings({ problems: [problem], restsOnFilePaths: [archivePath] });
    }
    try {
      const visit = new ArchiveVisit(
        this.repository,
        this.platformResolver,
        new ArchivePlace(reader, (entry) => this.repository.findEntryCopy(entry)),
        deletedLibraryGameIds,
      );
      return await visit.collectGames();
    } finally {
      await reader.dispose?.();
    }
  }
}

/** One look through one open archive. */
class ArchiveVisit {
  private readonly archivePath: string;
  private readonly archiveName: string;
  private readonly findings: SourceFindings;
  private readonly usedEntryKeys = new Set<string>();

  constructor(
    private readonly repository: DesktopManagedRomRepository,
    private readonly platformResolver: DesktopRomPlatformResolver,
    private readonly archive: ArchivePlace,
    private readonly deletedLibraryGameIds: ReadonlySet<string>,
  ) {
    this.archivePath = archive.reader.archivePath;
    this.archiveName = toReadableName(path.basename(this.archivePath));
    this.findings = createFindings({ restsOnFilePaths: [this.archivePath] });
  }

  async collectGames(): Promise<SourceFindings> {
    const entryPaths = (await this.archive.reader.listEntries())
      .filter((entry) => !entry.isDirectory)
      .map((entry) => entry.entryPath)
      .filter(canBelongToGame);
    const descriptorPaths = entryPaths.filter(isDiscDescriptorFilePath);
    const playlistPaths = descriptorPaths.filter(
      (entryPath) => normalizeFileExtension(entryPath) === "m3u",
    );
    const sheetPaths = descriptorPaths.filter((entryPath) => !playlistPaths.includes(entryPath));
    await this.archive.prepare(entryPaths);

    if (playlistPaths.length === 0) await this.addKnownDiscSets(sheetPaths);
    for (const entryPath of [...playlistPaths, ...sheetPaths]) await this.addDiscImage(entryPath);
    const hasDiscImages = this.usedEntryKeys.size > 0;
    for (const entryPath of entryPaths) {
      const isLooseTrack = hasDiscImages && hasDiscCompanionTrackExtension(entryPath);
      if (!isLooseTrack) await this.addSingleFile(entryPath);
    }
    return this.findings;
  }

  /**
   * Older versions took the discs of an archive in as one game with a playlist of its own. Those
   * games stay; the discs of every other archive become games that a disc set holds together.
   */
  private async addKnownDiscSets(sheetPaths: readonly string[]): Promise<void> {
    for (const discSet of findArchiveDiscSets(this.archivePath, sheetPaths)) {
      const { displayTitle, sourceKey } = discSet;
      const fileName = `${displayTitle}.m3u`;
      const gameId = createManagedLibraryGameId(sourceKey);
      const managedFilePath = this.repository
        .getPathResolver()
        .resolveManagedRomFilePath(gameId, fileName);
      const isKnown =
        this.deletedLibraryGameIds.has(gameId) ||
        (await this.repository.resolveExistingManagedRom(managedFilePath));
      const platform = isKnown && (await this.probe(discSet.sheetPaths[0] ?? ""));
      if (!platform) continue;

      const companionReferences = await collectArchiveDiscSetReferences(discSet, this.archive);
      this.use(companionReferences.map(({ sourceFilePath }) => sourceFilePath));
      await this.addGame(
        platform.id,
        () =>
          this.repository.ensureManagedGeneratedRom({
            archivePath: this.archivePath,
            archive: this.archive,
            companionReferences,
            contents: createManagedMultiDiscM3uContent(discSet.sheetPaths),
            deletedLibraryGameIds: this.deletedLibraryGameIds,
            fileName,
            sourceKey,
            systemId: platform.id,
          }),
        async () => ({
          description: `Imported from ${this.archiveName}.`,
          fileName: `${this.archiveName} :: ${fileName}`,
          title: displayTitle,
        }),
      );
    }
  }

  private async addDiscImage(entryPath: string): Promise<void> {
    const platform = this.isUsed(entryPath) ? undefined : await this.probe(entryPath);
    if (!platform) return;
    const discImage = await readDiscImage(entryPath, this.archive);
    this.use([entryPath, ...discImage.companions.map(({ sourceFilePath }) => sourceFilePath)]);
    const description = `Imported from ${this.archiveName}.`;
    await this.importEntry(entryPath, platform.id, description, discImage);
  }

  private async addSingleFile(entryPath: string): Promise<void> {
    const platform = this.isUsed(entryPath) ? undefined : await this.probe(entryPath);
    if (!platform) return;
    this.use([entryPath]);
    const description = `Archived in ${toReadableName(this.archivePath)}.`;
    await this.importEntry(entryPath, platform.id, description);
  }

  private importEntry(
    entryPath: string,
    systemId: PlatformId,
    description: string,
    discImage?: DiscImage,
  ): Promise<void> {
    const entryName = getEntryName(entryPath);
    const ensureRom = () =>
      this.repository.ensureManagedRom({
        archive: this.archive,
        deletedLibraryGameIds: this.deletedLibraryGameIds,
        discImage,
        fallbackSourceKey: `${this.archivePath}#${entryPath}`,
        fileName: entryName,
        source: {
          kind: "archiveEntry",
          archiveKind: this.archive.reader.kind,
          archivePath: this.archivePath,
          entryPath,
        },
        systemId,
      });
    return this.addGame(systemId, ensureRom, async (rom) => ({
      description,
      fileName: `${this.archiveName} :: ${entryName}`,
      title: await resolveLibraryGameTitleFromRom(
        rom.managedFilePath,
        this.getTitleFileName(entryPath),
        rom.keptSystemId ?? systemId,
      ),
    }));
  }

  /** Without a game that can't be had, the rest of the archive goes on. */
  private async addGame(
    probedSystemId: PlatformId,
    ensureRom: () => Promise<ManagedRomImportResult | DeletedRom>,
    describe: (
      rom: ManagedRomImportResult,
    ) => Promise<Pick<FoundGame, "description" | "fileName" | "title">>,
  ): Promise<void> {
    try {
      const rom = await ensureRom();
      if ("deletedGameId" in rom) {
        this.findings.deletedGameIds.push(rom.deletedGameId);
      } else {
        const { gameId, managedFilePath, keptSystemId } = rom;
        this.findings.games.push({
          ...(await describe(rom)),
          contentKey: await this.repository.resolveContentKeyForFilePath(managedFilePath),
          gameId,
          managedFilePath,
          systemId: keptSystemId ?? probedSystemId,
        });
        this.findings.restsOnFilePaths.push(...rom.filePaths);
      }
    } catch (error) {
      this.findings.problems.push(error as Error);
    }
  }

  private probe(entryPath: string): Promise<PlatformDescriptor | undefined> {
    return this.platformResolver.resolveArchiveEntryPath(entryPath, this.archive);
  }

  private use(entryPaths: readonly string[]): void {
    for (const entryPath of entryPaths) {
      this.usedEntryKeys.add(createArchiveEntryLookupKey(entryPath));
    }
  }

  private isUsed(entryPath: string): boolean {
    return this.usedEntryKeys.has(createArchiveEntryLookupKey(entryPath));
  }

  /** Disc images named by their serial say nothing; their archive's name does. */
  private getTitleFileName(entryPath: string): string {
    const entryName = getEntryName(entryPath);
    return isSerialLikeDiscImageFileName(entryName) ? this.archiveName : entryName;
  }
}

function canBelongToGame(entryPath: string): boolean {
  return (
    (hasGameExtension(entryPath) || hasDiscCompanionTrackExtension(entryPath)) &&
    !isResourceFork(getEntryName(entryPath))
  );
}

function getEntryName(entryPath: string): string {
  return path.posix.basename(normalizeArchiveEntryPath(entryPath));
}
