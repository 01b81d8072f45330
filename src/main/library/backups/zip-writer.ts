/*
 * Streams files into a ZIP archive by writing at positions it tracks itself. An entry added as
 * chunks or stored has its header's place left free, its data written, and the header filled in
 * last; a packed entry goes through a buffer together with its header. The entries collected on
 * the way become the directory in finish, and until then the file is no complete archive. Calls
 * must not overlap, since they share the position, the buffer and the list of entries. After a
 * failed add, keepFirst has to put these right before the next one.
 */
import { type FileHandle, open } from "node:fs/promises";
import { promisify } from "node:util";
import { constants, crc32, deflateRaw } from "node:zlib";
import { letOthersRun } from "@retrovane/node-kit/slices";

const deflate = promisify(deflateRaw);
/** As many as Node has threads for it. */
const deflatedAtOnce = 4;
/** Writing each small piece alone would take longer than making it. */
const writtenAtOnce = 1024 * 1024;
/** An empty last block, after others that end with their bytes. */
const endOfDeflatedData = Buffer.from([3, 0]);

const utf8Names = 0x0800;
const timeField = 0x5455;
const largeSizesField = 0x0001;
const largest32 = 0xffffffff;
/** Entries have their dates twice; this is the last that fits into both places. */
const latestTimeMs = (2 ** 31 - 1) * 1000;
/** Deflated data may be a little larger than the file. */
const largestPlainSize = 0xf0000000;
const plainVersion = 20;
const largeVersion = 45;
const regularFile = (3 << 8) | largeVersion;
/**
 * Multiplied, since a shift by 16 would give a negative 32-bit number, which writeUInt32LE
 * refuses.
 */
const regularFileAttributes = 0o100644 * 2 ** 16;

interface EntryDescription {
  modifiedAt: Date;
  size: number;
}

interface WrittenEntry extends EntryDescription {
  checksum: number;
  compressedSize: number;
  isDeflated: boolean;
  name: Buffer;
  position: number;
}

/**
 * Writes a ZIP file of any size as fast as the disk takes it. An entry's header is written once its
 * data is, so that both places which describe an entry say the same.
 */
export class ZipWriter {
  private readonly entries: WrittenEntry[] = [];

  private constructor(
    private readonly file: FileHandle,
    private readonly onBytes: (byteLength: number) => void,
  ) {}

  private position = 0;
  /** They end at the position. */
  private unwritten: Uint8Array[] = [];
  private unwrittenLength = 0;

  static async create(filePath: string, onBytes: (byteLength: number) => void): Promise<ZipWriter> {
    return new ZipWriter(await open(filePath, "w"), onBytes);
  }

  /** `size` is what `chunks` will give altogether. */
  async addChunks(
    name: string,
    about: EntryDescription,
    chunks: AsyncIterable<Buffer> | Iterable<Buffer>,
  ): Promise<void> {
    const entry = await this.begin(name, about);
    for await (const chunk of deflateChunks(checkChunks(chunks, entry))) await this.write(chunk);
    await this.complete(entry);
  }

  /** For content that doesn't shrink: `store` writes it into the archive from the given position. */
  async addStored(
    name: string,
    about: EntryDescription,
    store: (
      position: number,
      onBytes: (byteLength: number) => void,
    ) => Promise<{ checksum: number }>,
  ): Promise<void> {
    const entry = await this.begin(name, about);
    entry.isDeflated = false;
    entry.checksum = (await store(this.position, this.onBytes)).checksum;
    // The data went into the file without passing through write, so the position has to be moved
    // here.
    this.position += entry.size;
    await this.complete(entry);
  }

  /** For content that is packed already. */
  async addPacked(
    name: string,
    about: EntryDescription,
    { checksum, data, isDeflated }: { checksum: number; data: Uint8Array; isDeflated: boolean },
  ): Promise<void> {
    const entry = {
      ...this.describe(name, about),
      checksum,
      compressedSize: data.length,
      isDeflated,
    };
    this.entries.push(entry);
    // The header can go first, since sizes and checksum are known. Only a reference to the data is
    // kept until the next writeRest, so the caller must not change it meanwhile.
    await this.append(createLocalHeader(entry), data);
  }

  /** Whatever comes next takes the place of the later entries, and of one that failed half-way. */
  async keepFirst(entryCount: number): Promise<void> {
    // Buffered pieces must be gone before the position moves back, or they would later land in the
    // wrong place.
    await this.writeRest();
    this.entries.length = entryCount;
    const last = this.entries.at(-1);
    this.position = last ? findEnd(last) : 0;
  }

  /** Everything is on the disk afterwards. */
  async finish(): Promise<void> {
    const start = this.position;
    for (const entry of this.entries) {
      await letOthersRun();
      await this.append(createDirectoryRecord(entry));
    }
    await this.append(createEnd(this.entries.length, start, this.position));
    await this.writeRest();
    // After keepFirst the file can be longer than the new archive, and readers look for the end
    // record at the very end.
    await this.file.truncate(this.position);
    await this.file.sync();
  }

  close(): Promise<void> {
    return this.file.close();
  }

  private describe(name: string, about: EntryDescription): WrittenEntry {
    return {
      ...about,
      modifiedAt: new Date(Math.min(about.modifiedAt.getTime(), latestTimeMs)),
      checksum: 0,
      compressedSize: 0,
      isDeflated: true,
      name: Buffer.from(name),
      position: this.position,
    };
  }

  private async begin(name: string, about: EntryDescription): Promise<WrittenEntry> {
    // write goes straight to the position, so what waits in the buffer must be in the file first.
    await this.writeRest();
    const entry = this.describe(name, about);
    // Leaves the header's place free. Its length depends only on the name and the size, not on the
    // compressed size, so that complete can fill it in exactly: 30 + 9 bytes plus the name, and 20
    // more for a large file.
    this.position += createLocalHeader(entry).length;
    return entry;
  }

  private async complete(entry: WrittenEntry): Promise<void> {
    entry.compressedSize = this.position - entry.position - createLocalHeader(entry).length;
    const header = createLocalHeader(entry);
    await this.file.write(header, 0, header.length, entry.position);
    this.entries.push(entry);
  }

  private async append(...pieces: Uint8Array[]): Promise<void> {
    for (const piece of pieces) {
      this.unwritten.push(piece);
      this.unwrittenLength += piece.length;
      this.position += piece.length;
    }
    if (this.unwrittenLength >= writtenAtOnce) await this.writeRest();
  }

  private async writeRest(): Promise<void> {
    const rest = Buffer.concat(this.unwritten);
    this.unwritten = [];
    this.unwrittenLength = 0;
    // append has counted these bytes already, and write counts them again.
    this.position -= rest.length;
    await this.write(rest);
  }

  private async write(chunk: Buffer): Promise<void> {
    let written = 0;
    while (written < chunk.length) {
      const rest = chunk.length - written;
      const result = await this.file.write(chunk, written, rest, this.position + written);
      written += result.bytesWritten;
    }
    this.position += chunk.length;
    this.onBytes(chunk.length);
  }
}

async function* checkChunks(
  chunks: AsyncIterable<Buffer> | Iterable<Buffer>,
  entry: WrittenEntry,
): AsyncGenerator<Buffer> {
  let size = 0;
  for await (const chunk of chunks) {
    // crc32 goes on from the previous value, so the entry holds the checksum of the whole file at
    // the end.
    entry.checksum = crc32(chunk, entry.checksum);
    size += chunk.length;
    yield chunk;
  }
  // The choice between the plain and the large header rests on the announced size, so a file that
  // grew or shrank must not pass.
  if (size !== entry.size) throw new Error(`The file changed while it was read: ${entry.name}`);
}

/** Side by side: each chunk becomes blocks of its own. */
async function* deflateChunks(chunks: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  const pending: Promise<Buffer>[] = [];
  for await (const chunk of chunks) {
    // Z_SYNC_FLUSH ends the output at a whole byte and without a last block, so the results can be
    // joined to one stream. A chunk must stay unchanged until it is compressed, which goes on
    // while later ones are read.
    pending.push(deflate(chunk, { finishFlush: constants.Z_SYNC_FLUSH }));
    // Waiting for the oldest keeps the chunks in order and bounds how many are pending.
    if (pending.length === deflatedAtOnce) yield (await pending.shift()) as Buffer;
  }
  for (const chunk of pending) yield await chunk;
  // A file without chunks consists of these two bytes alone.
  yield endOfDeflatedData;
}

function findEnd(entry: WrittenEntry): number {
  return entry.position + createLocalHeader(entry).length + entry.compressedSize;
}

function createLocalHeader(entry: WrittenEntry): Buffer {
  const extra = createExtra(entry, listLargeSizes(entry));
  const header = Buffer.alloc(30);
  header.writeUInt32LE(0x04034b50, 0);
  writeDescription(header, 4, entry);
  header.writeUInt16LE(extra.length, 28);
  return Buffer.concat([header, entry.name, extra]);
}

function createDirectoryRecord(entry: WrittenEntry): Buffer {
  // Only the directory states where an entry starts, so a far position adds a field here and not
  // in the local header. ZIP64 wants it after the two sizes.
  const isFar = entry.position >= largest32;
  const extra = createExtra(entry, [...listLargeSizes(entry), ...(isFar ? [entry.position] : [])]);
  const header = Buffer.alloc(46);
  header.writeUInt32LE(0x02014b50, 0);
  header.writeUInt16LE(regularFile, 4);
  writeDescription(header, 6, entry);
  header.writeUInt16LE(extra.length, 30);
  header.writeUInt32LE(regularFileAttributes, 38);
  header.writeUInt32LE(isFar ? largest32 : entry.position, 42);
  return Buffer.concat([header, entry.name, extra]);
}

/** What the local header and the directory have in common. */
function writeDescription(header: Buffer, start: number, entry: WrittenEntry): void {
  const { checksum, compressedSize, isDeflated, modifiedAt, name, size } = entry;
  const isLarge = listLargeSizes(entry).length > 0;
  header.writeUInt16LE(isLarge ? largeVersion : plainVersion, start);
  header.writeUInt16LE(utf8Names, start + 2);
  header.writeUInt16LE(isDeflated ? 8 : 0, start + 4);
  header.writeUInt32LE(toDosTime(modifiedAt), start + 6);
  header.writeUInt32LE(checksum, start + 10);
  header.writeUInt32LE(isLarge ? largest32 : compressedSize, start + 14);
  header.writeUInt32LE(isLarge ? largest32 : size, start + 18);
  header.writeUInt16LE(name.length, start + 22);
}

function listLargeSizes({ compressedSize, size }: WrittenEntry): number[] {
  // Decided by the size alone, because begin needs the header's length before anything is
  // compressed. The limit lies about 268 million bytes below what 32 bits hold, which leaves room
  // for data that grows.
  return size > largestPlainSize ? [size, compressedSize] : [];
}

function createExtra({ modifiedAt }: WrittenEntry, largeSizes: readonly number[]): Buffer {
  const time = Buffer.alloc(9);
  time.writeUInt16LE(timeField, 0);
  time.writeUInt16LE(5, 2);
  time.writeUInt8(1, 4);
  time.writeInt32LE(toSeconds(modifiedAt), 5);
  if (largeSizes.length === 0) return time;
  const sizes = Buffer.alloc(4 + 8 * largeSizes.length);
  sizes.writeUInt16LE(largeSizesField, 0);
  sizes.writeUInt16LE(8 * largeSizes.length, 2);
  for (const [index, size] of largeSizes.entries()) {
    sizes.writeBigUInt64LE(BigInt(size), 4 + 8 * index);
  }
  return Buffer.concat([time, sizes]);
}

function createEnd(entryCount: number, start: number, end: number): Buffer {
  // 0xffff and 0xffffffff themselves tell readers to look into the ZIP64 record, so reaching them
  // is enough to need it.
  const isLarge = entryCount >= 0xffff || end >= largest32;
  const record = Buffer.alloc(22);
  record.writeUInt32LE(0x06054b50, 0);
  // Some programs refuse archives that leave out here what would fit.
  record.writeUInt16LE(Math.min(entryCount, 0xffff), 8);
  record.writeUInt16LE(Math.min(entryCount, 0xffff), 10);
  record.writeUInt32LE(Math.min(end - start, largest32), 12);
  record.writeUInt32LE(Math.min(start, largest32), 16);
  if (!isLarge) return record;
  const large = Buffer.alloc(56 + 20);
  large.writeUInt32LE(0x06064b50, 0);
  large.writeBigUInt64LE(44n, 4);
  large.writeUInt16LE(regularFile, 12);
  large.writeUInt16LE(largeVersion, 14);
  large.writeBigUInt64LE(BigInt(entryCount), 24);
  large.writeBigUInt64LE(BigInt(entryCount), 32);
  large.writeBigUInt64LE(BigInt(end - start), 40);
  large.writeBigUInt64LE(BigInt(start), 48);
  large.writeUInt32LE(0x07064b50, 56);
  // The ZIP64 record follows the directory directly, so it starts at end.
  large.writeBigUInt64LE(BigInt(end), 64);
  large.writeUInt32LE(1, 72);
  return Buffer.concat([large, record]);
}

function toSeconds(time: Date): number {
  // Times too early for a signed 32-bit number are raised to the smallest one; describe has capped
  // the late ones.
  return Math.max(Math.round(time.getTime() / 1000), -(2 ** 31));
}

/** Time below, date above, in UTC. */
function toDosTime(time: Date): number {
  // 2000-01-02 03:04:07 gives the date 20 * 512 + 32 + 2 = 10274 and the clock 3 * 2048 + 4 * 32 +
  // 3 = 6275, as seconds are kept in steps of two. Years before 1980 become 1980.
  const year = Math.max(time.getUTCFullYear() - 1980, 0);
  const date = (year << 9) | ((time.getUTCMonth() + 1) << 5) | time.getUTCDate();
  const clock =
    (time.getUTCHours() << 11) | (time.getUTCMinutes() << 5) | (time.getUTCSeconds() >> 1);
  return date * 2 ** 16 + clock;
}
