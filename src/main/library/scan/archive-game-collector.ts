/*
 * Opens an archive, sorts its entries into playlists, sheets and single files, and has the
 * repository make managed copies of those for which a platform is found. The work goes from the
 * widest claim to the narrowest: known disc sets, playlists, sheets, then what is left. The
 * entries that a step takes are marked in a shared set of keys, and later steps pass over them, so
 * the order matters. Games, deleted ids and problems gather in one findings object for the
 * archive.
 */
import path from "node:path";
import {
  createArchiveEntryLookupKey,
  normalizeArchiveEntryPath,
} from "@retrovane/node-kit/archive/archive-entry-paths";
import type { ArchiveEntryDescriptor } from "@retrovane/node-kit/archive/archive-reader";
import type { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { toReadableName } from "@retrovane/node-kit/disk-names";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import { isResourceFork } from "@retrovane/node-kit/temporary-names";
import {
  canHoldGame,
  defaultPlatformDescriptors,
  type PlatformDescriptor,
  type PlatformId,
  resolvePlatformForFileName,
} from "@retrovane/shared/platform";
import { ArchivePlace } from "../disc-images/archive-place.ts";
import {
  hasDiscCompanionTrackExtension,
  isDiscDescriptorFilePath,
} from "../disc-images/descriptor-references.ts";
import { type DiscImage, readDiscImage } from "../disc-images/disc-image.ts";
import { createManagedMultiDiscM3uContent } from "../disc-images/generated-playlist.ts";
import { hasGameExtension } from "../game-extensions.ts";
import { createManagedLibraryGameId } from "../managed/managed-library-game-id.ts";
import type {
  DeletedRom,
  DesktopManagedRomRepository,
  ManagedRom,
} from "../managed/managed-rom-repository.ts";
import type { DesktopRomPlatformResolver } from "../platform-probe/rom-platform-resolver.ts";
import { nameArchivedGame } from "../rom-metadata/game-title.ts";
import { collectArchiveDiscSetReferences, findArchiveDiscSets } from "./archive-disc-sets.ts";
import type { ScanRun } from "./scan-run.ts";
import { createFindings, describeGame, type SourceFindings } from "./source-findings.ts";

/** Brings the games of ZIP and 7z archives into the managed library. */
export class DesktopArchiveLibraryGameCollector {
  constructor(
    private readonly repository: DesktopManagedRomRepository,
    private readonly platformResolver: DesktopRomPlatformResolver,
    private readonly archiveReaderFactory: DesktopArchiveReaderFactory,
  ) {}

  async collectGamesWithinArchive(archivePath: string, run: ScanRun): Promise<SourceFindings> {
    // Stands outside the try block: when this fails there is no reader to dispose of, and the
    // error goes to the caller.
    const reader = await this.archiveReaderFactory.requireArchive(archivePath);
    try {
      const visit = new ArchiveVisit(
        this.repository,
        this.platformResolver,
        new ArchivePlace(reader, (entry) => this.repository.findEntryCopy(entry)),
        run,
      );
      // The await is needed: with a bare promise returned, the finally block would dispose of the
      // reader while entries are still being read.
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
  /**
   * Entries that a game has taken, and descriptors that couldn't be read. They are held as lookup
   * keys, so marking and asking must both go through createArchiveEntryLookupKey.
   */
  private readonly usedEntryKeys = new Set<string>();

  constructor(
    private readonly repository: DesktopManagedRomRepository,
    private readonly platformResolver: DesktopRomPlatformResolver,
    private readonly archive: ArchivePlace,
    private readonly run: ScanRun,
  ) {
    this.archivePath = archive.reader.archivePath;
    this.archiveName = toReadableName(path.basename(this.archivePath));
    this.findings = createFindings({ restsOnFilePaths: [this.archivePath] });
  }

  async collectGames(): Promise<SourceFindings> {
    const entries = (await this.archive.reader.listEntries()).filter(
      (entry) => !entry.isDirectory && canBelongToGame(entry.entryPath),
    );
    const entryPaths = entries.map((entry) => entry.entryPath);
    const descriptorPaths = entryPaths.filter(isDiscDescriptorFilePath);
    const playlistPaths = descriptorPaths.filter(
      (entryPath) => normalizeFileExtension(entryPath) === "m3u",
    );
    const sheetPaths = descriptorPaths.filter((entryPath) => !playlistPaths.includes(entryPath));
    // Leaves out entries whose size rules out the platform that their name suggests. The lists
    // used below still contain them.
    await this.archive.prepare(entries.filter(hasPossibleSize).map((entry) => entry.entryPath));

    // Has to come before the loop over disc images, which would otherwise take the sheets of a
    // known set as separate games. An archive with a playlist of its own isn't searched for such
    // sets.
    if (playlistPaths.length === 0) await this.addKnownDiscSets(sheetPaths);
    // One after the other, playlists first: a playlist marks its companions as used before the
    // sheets have their turn. Run side by side, both could claim the same entry.
    for (const entryPath of [...playlistPaths, ...sheetPaths]) await this.addDiscImage(entryPath);
    // Taken before the loop below, which marks entries too: a cartridge game imported there must
    // not make a later track look like part of a disc image.
    const hasDiscImages = this.usedEntryKeys.size > 0;
    for (const entryPath of entryPaths) {
      // Beside a disc image, a track is no game even when no sheet names it. In an archive without
      // disc images, the same kind of file gets its chance as a single game.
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
    const { deletedLibraryGameIds, knownLibraryGameIds } = this.run.ids;
    for (const discSet of findArchiveDiscSets(this.archivePath, sheetPaths)) {
      const gameId = createManagedLibraryGameId(discSet.sourceKey);
      const isDeleted = deletedLibraryGameIds.has(gameId);
      const isKnown = isDeleted || (await this.repository.listGames()).has(gameId);
      // The first disc speaks for the whole set. For an unknown set, or one without a platform,
      // the sheets stay unmarked and addDiscImage takes them up one by one.
      const platform = isKnown && (await this.probe(discSet.sheetPaths[0] ?? ""));
      if (!platform) continue;

      const companionReferences = await collectArchiveDiscSetReferences(discSet, this.archive);
      this.use(companionReferences.map(({ sourceFilePath }) => sourceFilePath));
      // The entries are marked above even for a deleted game; otherwise its discs would come back
      // as games of their own in the next steps.
      if (isDeleted) {
        this.findings.deletedGameIds.push(gameId);
        continue;
      }
      const fileName = `${discSet.displayTitle}.m3u`;
      const shownFileName = nameArchivedGame(this.archiveName, fileName);
      // The set's id goes into a copy of the known ids, so those of the run stay as they are for
      // other sources.
      await this.addGame(shownFileName, `Imported from ${this.archiveName}.`, platform.id, () =>
        this.repository.ensureManagedGeneratedRom({
          archivePath: this.archivePath,
          archive: this.archive,
          companionReferences,
          contents: createManagedMultiDiscM3uContent(discSet.sheetPaths),
          fileName,
          formerGameIds: [gameId],
          ids: {
            deletedLibraryGameIds,
            knownLibraryGameIds: new Set([...knownLibraryGameIds, gameId]),
          },
          shownFileName,
          systemId: platform.id,
        }),
      );
    }
  }

  private async addDiscImage(entryPath: string): Promise<void> {
    if (this.isUsed(entryPath)) return;
    let discImage: DiscImage;
    try {
      discImage = await readDiscImage(entryPath, this.archive);
    } catch (error) {
      // Marked although it failed, so that the pass over single files doesn't try the same
      // descriptor again. Its tracks aren't known here and stay unmarked.
      this.use([entryPath]);
      this.findings.problems.push(error as Error);
      return;
    }
    const platform = await this.probe(entryPath);
    // Without a platform nothing is marked, neither the descriptor nor its companions.
    if (!platform) return;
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
    const fileName = getEntryName(entryPath);
    const shownFileName = nameArchivedGame(this.archiveName, fileName);
    // The repository is called from a callback so that its failure falls within the try block of
    // addGame and costs only this one game.
    return this.addGame(shownFileName, description, systemId, () =>
      this.repository.ensureManagedRom({
        archive: this.archive,
        discImage,
        fileName,
        ids: this.run.ids,
        shownFileName,
        source: {
          kind: "archiveEntry",
          archiveKind: this.archive.reader.kind,
          archivePath: this.archivePath,
          entryPath,
        },
        systemId,
      }),
    );
  }

  /** Without a game that can't be had, the rest of the archive goes on. */
  private async addGame(
    fileName: string,
    description: string,
    systemId: PlatformId,
    ensureRom: () => Promise<ManagedRom | DeletedRom>,
  ): Promise<void> {
    try {
      const rom = await ensureRom();
      // The repository answers with a deleted id in place of a ROM when the user no longer wants
      // the game. The id is reported, but no game is added.
      if ("deletedGameId" in rom) {
        this.findings.deletedGameIds.push(rom.deletedGameId);
        return;
      }
      // These ids are gathered in the run, not in the findings of this archive, so they outlast
      // the visit.
      for (const gameId of rom.outgrownGameIds) this.run.outgrownGameIds.add(gameId);
      this.findings.games.push(await describeGame(rom, { description, fileName, systemId }));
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
}

/**
 * Tracks pass as well as games: a sheet needs them, and one may turn out to be a game itself. The
 * test for resource forks looks at the last part of the path, as a folder may precede the prefix.
 */
function canBelongToGame(entryPath: string): boolean {
  return (
    (hasGameExtension(entryPath) || hasDiscCompanionTrackExtension(entryPath)) &&
    !isResourceFork(getEntryName(entryPath))
  );
}

/** As far as its name alone tells; what it holds is checked before it is imported. */
function hasPossibleSize({ entryPath, size = 0 }: ArchiveEntryDescriptor): boolean {
  // A name that suggests no platform passes, since there is no limit to hold its size against. An
  // entry without a listed size is judged as one of 0 bytes.
  const platform = resolvePlatformForFileName(entryPath, defaultPlatformDescriptors);
  return !platform || canHoldGame(platform.id, size);
}

function getEntryName(entryPath: string): string {
  return path.posix.basename(normalizeArchiveEntryPath(entryPath));
}
