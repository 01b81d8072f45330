/*
 * Writes a kept save state with its metadata and optional preview into a ZIP archive, and reads
 * such an archive back. A JSON manifest names the other entries, so reading begins with it and
 * then fetches the state and the preview by those names. Sizes stated in the archive are checked
 * before an entry is inflated. A bad manifest or state stops the import with an error, while a
 * preview of an unusable size just becomes null.
 */
import { createWriteStream } from "node:fs";
import { readFile } from "node:fs/promises";
import path from "node:path";
import { pipeline } from "node:stream/promises";
import { ZipArchiveReader } from "@retrovane/node-kit/archive/zip-archive-reader";
import { replaceFileAtomically } from "@retrovane/node-kit/atomic-file";
import { explainFailure } from "@retrovane/node-kit/system-reason";
import { ZipFile } from "yazl";
import {
  hasMembers,
  isRecord,
  isText,
  isTextOrNull,
  type MemberTests,
} from "../../settings/members.ts";
import {
  normalizeSaveStateLibraryEntryMetadata,
  type SaveStateLibraryEntryMetadata,
} from "./save-state-metadata.ts";

const manifestEntryName = "retrovane-save-state.json";
const maxManifestBytes = 1024 ** 2;
const maxImportedStateBytes = 1024 ** 3;
const maxImportedPreviewBytes = 20 * 1024 ** 2;

interface SaveStateArchiveManifest {
  exportedAt: string;
  /**
   * Names of entries in the archive. The preview is null when the state has none.
   */
  files: { preview: string | null; state: string };
  format: "retrovane-save-state";
  formatVersion: 1;
  metadata: SaveStateLibraryEntryMetadata;
}

interface SaveStateArchiveContent {
  metadata: SaveStateLibraryEntryMetadata;
  previewBytes: Buffer | null;
  stateBytes: Buffer;
}

/** One kept state as an ".rvsave" file. */
export class DesktopSaveStateLibraryArchiveCodec {
  async writeArchive(archive: {
    archiveFilePath: string;
    metadata: SaveStateLibraryEntryMetadata;
    previewFilePath: string | null;
    stateFilePath: string;
  }): Promise<void> {
    const manifest: SaveStateArchiveManifest = {
      exportedAt: new Date().toISOString(),
      files: { preview: archive.previewFilePath && "preview.png", state: "state.ss" },
      format: "retrovane-save-state",
      formatVersion: 1,
      metadata: archive.metadata,
    };
    const zip = new ZipFile();
    zip.addBuffer(Buffer.from(JSON.stringify(manifest, null, 2)), manifestEntryName);
    // Both files are read before the target is touched, so a missing one fails without leaving an
    // archive.
    zip.addBuffer(await readFile(archive.stateFilePath), "state.ss");
    if (archive.previewFilePath) {
      zip.addBuffer(await readFile(archive.previewFilePath), "preview.png");
    }
    // Without this the output stream would never end, and the pipeline below would wait for ever.
    zip.end();
    // The pipeline writes to the temporary path and rejects if either stream fails, so the target
    // isn't replaced by half an archive.
    await replaceFileAtomically(archive.archiveFilePath, (temporaryPath) =>
      pipeline(zip.outputStream, createWriteStream(temporaryPath)),
    );
  }

  async readArchive(archiveFilePath: string): Promise<SaveStateArchiveContent> {
    const archive = await ZipArchiveReader.open(archiveFilePath).catch((error) => {
      throw explainFailure(error, `“${path.basename(archiveFilePath)}” can't be imported`);
    });
    const manifest = parseManifest(await readBounded(archive, manifestEntryName, maxManifestBytes));
    if (!manifest) {
      throw new Error("The selected file is not a valid Retrovane save state archive.");
    }
    const { preview, state } = manifest.files;
    // Checked apart from reading, so that a missing, empty or oversized state gets another message
    // than one that can't be inflated.
    if (!(await hasUsableSize(archive, state, maxImportedStateBytes))) {
      throw new Error("The save state archive does not contain a usable state file.");
    }
    const stateBytes = await readWhole(archive, state);
    if (!stateBytes) throw new Error("The save state archive state file could not be read.");
    return {
      metadata: normalizeSaveStateLibraryEntryMetadata(manifest.metadata),
      previewBytes:
        typeof preview === "string"
          ? await readBounded(archive, preview, maxImportedPreviewBytes)
          : null,
      stateBytes,
    };
  }
}

async function readBounded(
  archive: ZipArchiveReader,
  entryName: string,
  maxBytes: number,
): Promise<Buffer | null> {
  return (await hasUsableSize(archive, entryName, maxBytes)) ? readWhole(archive, entryName) : null;
}

async function hasUsableSize(archive: ZipArchiveReader, entryName: string, maxBytes: number) {
  // A missing entry counts as size 0 and is refused like an empty one.
  const size = (await archive.getEntry(entryName))?.size ?? 0;
  return size >= 1 && size <= maxBytes;
}

/** The reader gives up on an entry that inflates beyond the size that the archive states. */
async function readWhole(archive: ZipArchiveReader, entryName: string): Promise<Buffer | null> {
  return (await archive.readEntryPrefix(entryName, Number.POSITIVE_INFINITY)) ?? null;
}

/**
 * The members left out here aren't tested on import.
 */
type ArchivedMetadata = Omit<
  SaveStateLibraryEntryMetadata,
  "createdAt" | "notesFormat" | "updatedAt"
>;

const metadataTests: MemberTests<ArchivedMetadata> = {
  coreId: isTextOrNull,
  gameId: isText,
  gameTitle: isTextOrNull,
  id: isText,
  notes: isTextOrNull,
  sourceSlotId: isText,
  tags: (tags) => Array.isArray(tags) && tags.every(isText),
  title: isText,
};

/**
 * Gives null for a missing, unreadable or unsuitable manifest, so the caller has one case to
 * handle. A format version other than 1 is refused too.
 */
function parseManifest(bytes: Buffer | null): SaveStateArchiveManifest | null {
  const manifest = parseJson(bytes);
  const isAcceptable =
    isRecord(manifest) &&
    manifest.format === "retrovane-save-state" &&
    manifest.formatVersion === 1 &&
    isText(manifest.exportedAt) &&
    isRecord(manifest.files) &&
    isText(manifest.files.state) &&
    hasMembers(manifest.metadata, metadataTests, ["coreId", "gameTitle", "notes", "tags"]);
  return isAcceptable ? (manifest as unknown as SaveStateArchiveManifest) : null;
}

function parseJson(bytes: Buffer | null): unknown {
  try {
    // With "fatal", bytes that aren't UTF-8 throw and end in the catch, instead of being replaced
    // and parsed.
    return bytes && JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
  } catch {
    return null;
  }
}
