/**
 * Reads game code, title, maker code and version from the first bytes of a ROM or disc image. The
 * platform id picks the offsets; GameCube and Wii images must also carry their magic word, or
 * nothing is read from them. Each field is checked against the length of the bytes by itself, so a
 * short image gives undefined for the fields that it doesn't reach and still gives the others.
 */
export interface DesktopRomHeaderMetadata {
  gameCode?: string;
  headerTitle?: string;
  makerCode?: string;
  /** The header's version byte. */
  version?: number;
}

/** Where the header of a GameCube or Wii disc ends. */
export const opticalDiscHeaderByteLength = 1024;

/** What the cartridge or disc header says about the game; nothing for consoles without one. */
export function readDesktopRomHeaderMetadata(
  bytes: Uint8Array,
  platformId: string,
): DesktopRomHeaderMetadata {
  switch (platformId) {
    case "gba":
      return {
        gameCode: readAsciiField(bytes, 0xac, 4),
        headerTitle: readAsciiField(bytes, 0xa0, 12),
        makerCode: readAsciiField(bytes, 0xb0, 2),
        version: bytes[0xbc],
      };
    case "gb":
    case "gbc":
      // The title's 16 bytes end at 0x143, whose high bit can hold the colour flag: 0x80 there
      // becomes NUL and vanishes, 0xc0 becomes "@".
      return { headerTitle: readAsciiField(bytes, 0x134, 16), version: bytes[0x14c] };
    case "ds":
      return {
        gameCode: readAsciiField(bytes, 0x0c, 4),
        headerTitle: readAsciiField(bytes, 0, 12),
        makerCode: readAsciiField(bytes, 0x10, 2),
        version: bytes[0x1e],
      };
    case "gamecube":
      return containsGameCubeHeaderMagic(bytes) ? readOpticalDiscHeader(bytes) : {};
    case "wii":
      return containsWiiHeaderMagic(bytes) ? readOpticalDiscHeader(bytes) : {};
    default:
      return {};
  }
}

export function containsGameCubeHeaderMagic(bytes: Uint8Array): boolean {
  return readBigEndianWord(bytes, 0x1c) === 0xc2339f3d;
}

export function containsWiiHeaderMagic(bytes: Uint8Array): boolean {
  return readBigEndianWord(bytes, 0x18) === 0x5d1c9ea3;
}

function readOpticalDiscHeader(bytes: Uint8Array): DesktopRomHeaderMetadata {
  // The maker code is the end of the game code: "GSPE01" gives "01". The title field ends at 0x20
  // + 992 = 1024, so fewer bytes give no title.
  return {
    gameCode: readAsciiField(bytes, 0, 6),
    headerTitle: readAsciiNullTerminatedField(bytes, 0x20, 992),
    makerCode: readAsciiField(bytes, 4, 2),
    version: bytes[7],
  };
}

function readAsciiField(bytes: Uint8Array, offset: number, length: number): string | undefined {
  const field = readField(bytes, offset, length);
  // NULs are removed wherever they stand, and a field with no text left counts as absent.
  return field && (toAscii(field).replaceAll("\0", "").trim() || undefined);
}

function readAsciiNullTerminatedField(
  bytes: Uint8Array,
  offset: number,
  length: number,
): string | undefined {
  const field = readField(bytes, offset, length);
  if (!field) return undefined;
  // The end is sought before the high bits are cleared, so 0x80 doesn't end the title but becomes
  // a space.
  const end = field.indexOf(0);
  const text = toAscii(end < 0 ? field : field.subarray(0, end));
  return (
    text
      .replace(/[^ -~]/g, " ")
      .replace(/\s+/g, " ")
      .trim() || undefined
  );
}

function readField(bytes: Uint8Array, offset: number, length: number): Uint8Array | undefined {
  return bytes.length >= offset + length ? bytes.subarray(offset, offset + length) : undefined;
}

/** Headers use seven bits; some put flags into the eighth. */
function toAscii(field: Uint8Array): string {
  return String.fromCharCode(...field.map((byte) => byte & 0x7f));
}

function readBigEndianWord(bytes: Uint8Array, offset: number): number | undefined {
  if (bytes.length < offset + 4) return undefined;
  // The offset of the view counts too, since a Buffer may begin in the middle of its ArrayBuffer.
  return new DataView(bytes.buffer, bytes.byteOffset + offset, 4).getUint32(0);
}
