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

export function createControllerAliasVendorProductKey(vendorId: string, productId: string): string {
  return `${vendorId}:${productId}`.toLowerCase();
}

/** The database's lines, found by number; an entry is only read when a lookup wants it. */
interface ControllerAliasCatalog {
  lines: string[];
  linesByGuid: Map<string, number[]>;
  linesByVendorProduct: Map<string, number[]>;
}

let catalog: ControllerAliasCatalog | undefined;

export function findEntriesByGuid(guid: string): ControllerAliasEntry[] {
  catalog ??= createCatalog();
  return readEntries(catalog, catalog.linesByGuid.get(guid.toLowerCase()));
}

export function findEntriesByVendorProduct(
  vendorId: string,
  productId: string,
): ControllerAliasEntry[] {
  catalog ??= createCatalog();
  const key = createControllerAliasVendorProductKey(vendorId, productId);
  return readEntries(catalog, catalog.linesByVendorProduct.get(key));
}

function createCatalog(): ControllerAliasCatalog {
  const lines = readControllerDatabase().split("\n");
  const linesByGuid = new Map<string, number[]>();
  const linesByVendorProduct = new Map<string, number[]>();
  for (const [index, line] of lines.entries()) {
    if (line === "") continue;
    const guid = line.slice(0, 32);
    addTo(linesByGuid, guid, index);
    const { productId, vendorId } = readGuid(guid);
    if (productId) {
      addTo(
        linesByVendorProduct,
        createControllerAliasVendorProductKey(vendorId, productId),
        index,
      );
    }
  }
  return { lines, linesByGuid, linesByVendorProduct };
}

function addTo(index: Map<string, number[]>, key: string, line: number): void {
  const lines = index.get(key);
  if (lines) lines.push(line);
  else index.set(key, [line]);
}

function readEntries(
  { lines }: ControllerAliasCatalog,
  indexes: number[] = [],
): ControllerAliasEntry[] {
  return indexes.map((index) => {
    const [guid = "", family, name = "", ...fields] = (lines[index] ?? "").split(",");
    const mappings = Object.fromEntries(fields.map((field) => field.split(":")));
    return {
      ...readGuid(guid),
      family: family as ControllerFamily,
      guid,
      mappings,
      name,
      normalizedName: normalizeControllerAliasName(name),
      platform: mappings.platform,
      sourceLine: index + 1,
    };
  });
}

function readGuid(guid: string) {
  const field = (byte: number) =>
    guid.slice(byte * 2 + 2, byte * 2 + 4) + guid.slice(byte * 2, byte * 2 + 2);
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
