import { execFile } from "node:child_process";
import { mkdtemp, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { promisify } from "node:util";
import type { RomSourceDescriptor } from "@retrovane/shared/library";
import { path7za } from "7zip-bin";

const largestArchivedGameBytes = 1 << 30;

export interface GameFile {
  /** Absent when the core reads the file by itself. */
  content: Buffer | null;
  filePath: string;
  sizeBytes: number;
  /** Removes what had to be unpacked. */
  dispose(): Promise<void>;
}

/** `readByCore`: the core wants a path instead of the content, as those of disc consoles do. */
export async function openGameFile(
  source: RomSourceDescriptor,
  readByCore: boolean,
): Promise<GameFile> {
  if (source.kind === "file") {
    const { filePath } = source;
    const content = readByCore ? null : await readFile(filePath);
    const sizeBytes = content?.length ?? (await stat(filePath)).size;
    return checkNotEmpty({ content, filePath, sizeBytes, dispose: async () => {} });
  }

  const content = await unpack(source.archivePath, source.entryPath);
  const fileName = path.basename(source.entryPath);
  if (!readByCore) {
    const filePath = path.join(path.dirname(source.archivePath), fileName);
    return checkNotEmpty({
      content,
      filePath,
      sizeBytes: content.length,
      dispose: async () => {},
    });
  }
  const folderPath = await mkdtemp(path.join(tmpdir(), "retrovane-game-"));
  const filePath = path.join(folderPath, fileName);
  await writeFile(filePath, content);
  return checkNotEmpty({
    content: null,
    filePath,
    sizeBytes: content.length,
    dispose: () => rm(folderPath, { recursive: true, force: true }),
  });
}

function checkNotEmpty(file: GameFile): GameFile {
  if (file.sizeBytes === 0) throw new Error("The game file is empty.");
  return file;
}

/** Both ZIP and 7z, by the 7-Zip program. */
async function unpack(archivePath: string, entryPath: string): Promise<Buffer> {
  const options = ["x", "-so", "-spd"]; // to its output, and the entry's name as it stands
  const { stdout } = await promisify(execFile)(
    path7za,
    [...options, "--", archivePath, entryPath],
    {
      encoding: "buffer",
      maxBuffer: largestArchivedGameBytes,
    },
  );
  return stdout;
}
