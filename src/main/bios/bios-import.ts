/*
 * Takes a BIOS file from a dialog or a path, checks it against a requirement, saves a copy in the
 * managed library and returns the record of it. A plain file and the best entry of an archive both
 * become a candidate, which brings its own way of being saved, so the later steps are the same for
 * both. Then follow the region, the folder, the save and the record. The record goes to the caller
 * and isn't stored here. A cancelled file dialog gives undefined; failures are thrown.
 */
import { createHash, randomUUID } from "node:crypto";
import { copyFile, mkdir, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import { crc32 } from "node:zlib";
import type {
  ArchiveEntryDescriptor,
  ArchiveReader,
} from "@retrovane/node-kit/archive/archive-reader";
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import type { DesktopBiosRequirement, ManagedBiosFileRecord } from "@retrovane/shared/bios";
import { type BrowserWindow, dialog } from "electron";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import {
  type BiosFileDescription,
  type BiosValidationResult,
  hasAcceptedBiosExtension,
  validateDesktopBiosFile,
  validationRankByStatus,
} from "./file-validation.ts";
import { hashDesktopBiosFile } from "./hash-file.ts";
import { inferDesktopBiosRegion } from "./region.ts";

/**
 * Entries are held in memory whole, so this also bounds what one of them may take up. It is
 * checked against the listing and again against the bytes read.
 */
const maximumBiosArchiveEntryBytes = 64 * 1024 * 1024;
/**
 * The order matters: the first is the default button, and the last is what a dismissed question
 * counts as.
 */
const biosRegionPickerOptions = ["US", "Europe", "Japan", "All-region", "Other"];

/**
 * Nothing is written while candidates are compared; `saveTo` is called just for the one that was
 * chosen.
 */
interface BiosCandidate extends BiosFileDescription {
  validation: BiosValidationResult;
  saveTo(filePath: string): Promise<void>;
}

/** Takes a BIOS file, or an archive that holds one, into the managed library. */
export class DesktopBiosImportService {
  private readonly archives = new DesktopArchiveReaderFactory();

  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  /** Nothing when the user cancels. */
  async importRequirement(
    requirement: DesktopBiosRequirement,
    window: BrowserWindow | null,
  ): Promise<ManagedBiosFileRecord | undefined> {
    const { acceptedExtensions, label } = requirement;
    // A requirement may itself accept an extension that archives have; the Set below then lists it
    // once.
    const extensions = [...acceptedExtensions, ...this.archives.supportedArchiveExtensions];
    const options = {
      title: `Import ${label}`,
      filters: [
        { name: `${label} files or archives`, extensions: [...new Set(extensions)] },
        { name: "All files", extensions: ["*"] },
      ],
    };
    const { canceled, filePaths } = window
      ? await dialog.showOpenDialog(window, options)
      : await dialog.showOpenDialog(options);
    // Nobody asked for several files, so the first path is the choice.
    const [filePath] = filePaths;
    if (canceled || !filePath) return undefined;
    return this.importRequirementFromPath(requirement, filePath, ({ fileName }) =>
      promptForBiosRegion(requirement, fileName, window),
    );
  }

  /**
   * Works without a dialog, too: unless the caller passes a question, an undetermined region is
   * recorded as null.
   */
  async importRequirementFromPath(
    requirement: DesktopBiosRequirement,
    filePath: string,
    askForRegion: (candidate: BiosCandidate) => Promise<string | null> = async () => null,
  ): Promise<ManagedBiosFileRecord> {
    // The path decides whether this is an archive, before any check against the requirement.
    const candidate = this.archives.isSupportedArchivePath(filePath)
      ? await this.findInArchive(requirement, filePath)
      : await readFileCandidate(requirement, filePath);
    const { fileName, sha256, sizeBytes, validation } = candidate;
    // What validation says goes before what the file name suggests, and the user is asked only if
    // both give nothing.
    const region =
      validation.region ?? inferDesktopBiosRegion(fileName) ?? (await askForRegion(candidate));
    const { coreId, id: requirementId, platformId } = requirement;
    // The same id goes into the path and the record, which ties the stored copy to its entry.
    const id = randomUUID();
    const storagePath = this.paths.resolveManagedBiosFilePath(platformId, id, fileName);
    await mkdir(path.dirname(storagePath), { recursive: true });
    // The folder must exist by now. If saving fails, the error reaches the caller and no record is
    // made.
    await candidate.saveTo(storagePath);
    return {
      coreId,
      fileName,
      id,
      importedAt: new Date().toISOString(),
      knownLabel: validation.knownLabel,
      platformId,
      region,
      requirementId,
      sha256,
      sizeBytes,
      storagePath,
      validationMessage: validation.validationMessage,
      validationStatus: validation.validationStatus,
    };
  }

  private async findInArchive(
    requirement: DesktopBiosRequirement,
    archivePath: string,
  ): Promise<BiosCandidate> {
    // Whatever went wrong in opening is reduced to one message that the user can read.
    const archive = await this.archives.openArchive(archivePath).catch(() => undefined);
    if (!archive) throw new Error("The selected BIOS archive could not be opened.");
    try {
      // The await is needed: without it `finally` would dispose of the archive while its entries
      // are still being read.
      return await findBestCandidate(requirement, archive);
    } finally {
      await archive.dispose?.();
    }
  }
}

async function readFileCandidate(
  requirement: DesktopBiosRequirement,
  filePath: string,
): Promise<BiosCandidate> {
  const file = {
    fileName: path.basename(filePath),
    sha256: await hashDesktopBiosFile(filePath),
    sizeBytes: (await stat(filePath)).size,
  };
  const validation = validateDesktopBiosFile(requirement, file);
  // A file picked directly is refused here, before anything is copied, with the reason from
  // validation if there is one.
  if (validation.validationStatus === "invalid") {
    throw new Error(validation.validationMessage ?? "The selected file is not a valid BIOS.");
  }
  // The copy is made from the original path later on, so the source must still be there when the
  // candidate is saved.
  return { ...file, saveTo: (storagePath) => copyFile(filePath, storagePath), validation };
}

/** The first of those that look best. */
async function findBestCandidate(
  requirement: DesktopBiosRequirement,
  archive: ArchiveReader,
): Promise<BiosCandidate> {
  const { acceptedExtensions, label } = requirement;
  // An entry without a listed size counts as 0 and passes; its true length is judged after
  // reading.
  const entries = (await archive.listEntries()).filter(
    ({ entryPath, isDirectory, size = 0 }) =>
      !isDirectory &&
      size <= maximumBiosArchiveEntryBytes &&
      hasAcceptedBiosExtension(requirement, entryPath),
  );
  if (entries.length === 0) {
    throw new Error(
      `The selected archive does not contain a supported ${label} file. Expected one of: ${acceptedExtensions.join(", ")}.`,
    );
  }
  let best: BiosCandidate | undefined;
  const rankOf = ({ validation }: BiosCandidate) =>
    validationRankByStatus[validation.validationStatus];
  for (const entry of entries) {
    const candidate = await readEntryCandidate(requirement, archive, entry);
    // A later entry must rank strictly higher to win, so among equals the first in the listing
    // stays. Unreadable or damaged entries give no candidate and are passed over.
    if (candidate && (!best || rankOf(candidate) > rankOf(best))) best = candidate;
    // A known file ends the search, which spares unpacking the rest.
    if (best?.validation.validationStatus === "known") break;
  }
  if (!best) throw new Error(`The selected archive does not contain a valid ${label} file.`);
  return best;
}

async function readEntryCandidate(
  requirement: DesktopBiosRequirement,
  archive: ArchiveReader,
  entry: ArchiveEntryDescriptor,
): Promise<BiosCandidate | undefined> {
  // The listing may name a smaller size than there is.
  const bytes = await archive.readEntryPrefix(entry.entryPath, maximumBiosArchiveEntryBytes + 1);
  // Asking for one byte more than the limit shows an overlong entry: 67,108,864 bytes are still
  // accepted, while 67,108,865 are not, instead of passing as a cut-off file.
  if (!bytes || !isWholeEntry(entry, bytes)) return undefined;
  // Folders inside the archive are dropped: "eu/a.bin" gives "a.bin".
  const file = {
    fileName: path.posix.basename(entry.entryPath),
    sha256: createHash("sha256").update(bytes).digest("hex"),
    sizeBytes: bytes.length,
  };
  const validation = validateDesktopBiosFile(requirement, file);
  // The bytes stay in memory with the candidate, because the archive is already disposed of when
  // it is saved.
  return { ...file, saveTo: (storagePath) => writeFile(storagePath, bytes), validation };
}

function isWholeEntry({ crc32: checksum, size }: ArchiveEntryDescriptor, bytes: Buffer): boolean {
  // A size or checksum that the archive doesn't state isn't held against the entry: a missing size
  // is compared as the length read, a missing checksum is skipped.
  return (
    bytes.length <= maximumBiosArchiveEntryBytes &&
    bytes.length === (size ?? bytes.length) &&
    (checksum === undefined || crc32(bytes) === checksum)
  );
}

async function promptForBiosRegion(
  { label }: DesktopBiosRequirement,
  fileName: string,
  window: BrowserWindow | null,
): Promise<string | null> {
  // With five buttons `cancelId` is 4, so closing the question gives "Other" and not null.
  const options = {
    type: "question" as const,
    title: `Import ${label}`,
    message: `Choose the region for ${fileName}.`,
    detail: "This only labels the managed BIOS file so you can choose the right one later.",
    buttons: biosRegionPickerOptions,
    cancelId: biosRegionPickerOptions.length - 1,
    defaultId: 0,
  };
  const { response } = window
    ? await dialog.showMessageBox(window, options)
    : await dialog.showMessageBox(options);
  // The answer is the index of a button, which is why buttons and regions must be the same list.
  return biosRegionPickerOptions[response] ?? null;
}
