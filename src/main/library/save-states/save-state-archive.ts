import { createWriteStream } from "node:fs";
import { pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";
import { replaceFileAtomically } from "../../persistence/atomic-file.ts";
import { isRecord } from "../../settings/members.ts";
import { ZipArchiveReader } from "../archive/zip-archive-reader.ts";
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
    zip.addFile(archive.stateFilePath, "state.ss");
    if (archive.previewFilePath) zip.addFile(archive.previewFilePath, "preview.png");
    zip.end();
    await replaceFileAtomically(archive.archiveFilePath, async (temporaryPath) => {
      const unreadableFile = new Promise<never>((_resolve, reject) => zip.on("error", reject));
      const written = pipeline(zip.outputStream, createWriteStream(temporaryPath));
      await Promise.race([written, unreadableFile]);
    });
  }

  async readArchive(archiveFilePath: string): Promise<SaveStateArchiveContent> {
    const archive = await ZipArchiveReader.open(archiveFilePath);
    const manifest = parseManifest(await readBounded(archive, manifestEntryName, maxManifestBytes));
    if (!manifest) {
      throw new Error("The selected file is not a valid Retrovane save state archive.");
    }
    const { preview, state } = manifest.files;
    if (!(await hasUsableSize(archive, state, maxImportedStateBytes))) {
      throw new Error("The save state archive does not contain a usable state file.");
    }
    const stateBytes = await archive.readEntryBuffer(state);
    if (!stateBytes) throw new Error("The save state archive state file could not be read.");
    return {
      metadata: normalizeSaveStateLibraryEntryMetadata(manifest.metadata),
      previewBytes: preview ? await readBounded(archive, preview, maxImportedPreviewBytes) : null,
      stateBytes,
    };
  }
}

async function readBounded(
  archive: ZipArchiveReader,
  entryName: string,
  maxBytes: number,
): Promise<Buffer | null> {
  if (!(await hasUsableSize(archive, entryName, maxBytes))) return null;
  return (await archive.readEntryBuffer(entryName)) ?? null;
}

/** The reader stops inflating at the size that the archive states. */
async function hasUsableSize(archive: ZipArchiveReader, entryName: string, maxBytes: number) {
  const size = (await archive.getEntry(entryName))?.size ?? 0;
  return size >= 1 && size <= maxBytes;
}

function parseManifest(bytes: Buffer | null): SaveStateArchiveManifest | null {
  const manifest = parseJson(bytes);
  if (!isRecord(manifest) || !isRecord(manifest.files) || !isRecord(manifest.metadata)) return null;
  const { gameId, id, sourceSlotId, title } = manifest.metadata;
  const texts = [manifest.exportedAt, manifest.files.state, gameId, id, sourceSlotId, title];
  const isAcceptable =
    manifest.format === "retrovane-save-state" &&
    manifest.formatVersion === 1 &&
    texts.every((text) => typeof text === "string");
  return isAcceptable ? (manifest as unknown as SaveStateArchiveManifest) : null;
}

function parseJson(bytes: Buffer | null): unknown {
  try {
    return bytes && JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
  } catch {
    return null;
  }
}
