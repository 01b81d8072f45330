import { readControllerDatabase } from "./controller-database.generated.ts";

export type ControllerFamily = "generic" | "playstation" | "8bitdo" | "nintendo" | "xbox" | "steam";

/** One pad on one operating system, as the controller database describes it. */
export interface ControllerAliasEntry {
  busType: string;
  family: ControllerFamily;
  guid: string;
  /** SDL field names to mapping values such as "b0", "a2" or "h0.1". */
  mappings: Record<string, string>;
  name: string;
  normalizedName: string;
  platform: string;
  productId: string | null;
  /** The line in the source database, counted from 1. */
  sourceLine: number;
  vendorId: string;
  version: string | null;
}

/** A vendor or product number that identifies nothing. */
export const unknownHardwareId = "0000";

/** The form in which two spellings of a controller's name meet. */
export function normalizeControllerAliasName(name: string): string {
  return name
    .toLowerCase()
    .replace(/\bstandard gamepad\b/g, "")
    .replace(/\bvendor:\s*[0-9a-f]{4}\b/g, "")
    .replace(/\bproduct:\s*[0-9a-f]{4}\b/g, "")
    .replace(/\([^)]*\)/g, " ")
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
}

/** The database's lines; an entry is only read when a lookup wants it. */
let lines: readonly string[] | undefined;

export function findEntriesByGuid(guid: string): ControllerAliasEntry[] {
  return guid.length === 32 ? findEntries(guid.toLowerCase(), 0) : [];
}

export function findEntriesByVendorProduct(
  vendorId: string,
  productId: string,
): ControllerAliasEntry[] {
  return findEntries(`${swapBytes(vendorId)}0000${swapBytes(productId)}0000`.toLowerCase(), 8);
}

/** Those whose GUID holds the digits at this place. */
function findEntries(digits: string, place: number): ControllerAliasEntry[] {
  lines ??= readControllerDatabase().split("\n");
  return lines.flatMap((line, index) =>
    line.startsWith(digits, place) ? [readEntry(line, index + 1)] : [],
  );
}

function readEntry(line: string, sourceLine: number): ControllerAliasEntry {
  const [guid = "", family, name = "", ...fields] = line.split(",");
  const mappings = Object.fromEntries(fields.map((field) => field.split(":")));
  return {
    ...readGuid(guid),
    family: family as ControllerFamily,
    guid,
    mappings,
    name,
    normalizedName: normalizeControllerAliasName(name),
    platform: mappings.platform,
    sourceLine,
  };
}

function readGuid(guid: string) {
  const field = (byte: number) => swapBytes(guid.slice(byte * 2, byte * 2 + 4));
  const orNull = (id: string) => (id === unknownHardwareId ? null : id);
  // Other GUIDs spell a name, which fills the gaps between the fields.
  const namesHardware = field(6) === "0000" && field(10) === "0000";
  return {
    busType: field(0),
    productId: namesHardware ? orNull(field(8)) : null,
    vendorId: namesHardware ? field(4) : unknownHardwareId,
    version: orNull(field(12)),
  };
}

/** GUIDs hold a number's lower byte first. */
function swapBytes(id: string): string {
  return id.slice(2) + id.slice(0, 2);
}
