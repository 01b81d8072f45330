import type { RomSourceDescriptor } from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import type { ArchiveReader } from "../archive/archive-reader.ts";
import { DesktopArchiveReaderFactory } from "../archive/archive-reader-factory.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";

export interface ManagedRom {
  gameId: string;
  managedFilePath: string;
  /** The console found when the game was copied, where the copy alone can't tell it. */
  keptSystemId?: PlatformId;
}

export interface ManagedRomImportResult extends ManagedRom {
  /** Every file, of the source and of the copy, that this answer rests on. */
  filePaths: string[];
}

export interface ArchiveCompanionReference {
  entryPath: string;
  /** Where the file goes, seen from the managed copy's folder. */
  relativePath: string;
}

interface ImportRequest {
  fileName: string;
  /** What the probe found for the source. */
  systemId: PlatformId;
  /** A game on this list is not brought in again. */
  deletedLibraryGameIds: ReadonlySet<string>;
  /** Stays the caller's. */
  archiveReader?: ArchiveReader;
  companionReferences?: readonly ArchiveCompanionReference[];
}

export interface ManagedRomImportRequest extends ImportRequest {
  source: RomSourceDescriptor;
  /** Names the source's place; used when its content gives no key. */
  fallbackSourceKey: string;
}

export interface ManagedGeneratedRomRequest extends ImportRequest {
  sourceKey: string;
  contents: string;
  archivePath: string;
}

/** Decides where a game's managed copy lives, under which id, and when it has to be made. */
export class DesktopManagedRomRepository {
  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly archiveReaderFactory = new DesktopArchiveReaderFactory(),
  ) {}

  getPathResolver(): DesktopManagedLibraryPathResolver {
    return this.pathResolver;
  }

  /** Finds the complete managed copy of a source, or makes it. */
  async ensureManagedRom(
    _request: ManagedRomImportRequest,
  ): Promise<ManagedRomImportResult | undefined> {
    throw new Error("Not built yet.");
  }

  async ensureManagedGeneratedRom(
    _request: ManagedGeneratedRomRequest,
  ): Promise<ManagedRomImportResult | undefined> {
    throw new Error("Not built yet.");
  }

  async listManagedRoms(): Promise<ManagedRom[]> {
    throw new Error("Not built yet.");
  }

  async resolveExistingManagedRom(_filePath: string): Promise<ManagedRom | undefined> {
    throw new Error("Not built yet.");
  }

  async isManagedDiscCompanionFilePath(_filePath: string): Promise<boolean> {
    throw new Error("Not built yet.");
  }

  /** Equal keys mean equal games; a descriptor counts with its tracks. */
  async resolveContentKeyForFilePath(_filePath: string): Promise<string | undefined> {
    throw new Error("Not built yet.");
  }

  async isInsideManagedLibrary(_filePath: string): Promise<boolean> {
    throw new Error("Not built yet.");
  }

  /** After this the games' copies survive a power cut. */
  async flushManagedRoms(_gameIds: Iterable<string>): Promise<void> {
    throw new Error("Not built yet.");
  }
}
