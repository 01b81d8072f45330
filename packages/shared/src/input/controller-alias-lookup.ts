import {
  type ControllerAliasEntry,
  findEntriesByGuid,
  findEntriesByVendorProduct,
  normalizeControllerAliasName,
  unknownHardwareId,
} from "./controller-alias-catalog.ts";
import { resolveStableControllerDeviceId } from "./controller-device-id.ts";

export interface ControllerAliasLookup {
  /** A pad's device id, the id text alone, or an SDL GUID. */
  controllerId: string;
  controllerLabel?: string | null;
  /** The operating system whose entries are preferred; the running one when absent. */
  preferredPlatform?: string | null;
  transport?: string | null;
}

export interface ControllerVendorProduct {
  productId: string;
  vendorId: string;
}

/** What the database knows of a pad; null for a pad it doesn't know. */
export function resolveControllerAliasEntry({
  controllerId,
  controllerLabel = null,
  preferredPlatform = resolveRuntimeSdlPlatform(),
  transport = null,
}: ControllerAliasLookup): ControllerAliasEntry | null {
  const id = resolveStableControllerDeviceId(controllerId);
  const lookupName = createControllerAliasLookupName(id);
  const preferredName = normalizeControllerAliasName(controllerLabel ?? lookupName);
  const select = (entries: ControllerAliasEntry[]) =>
    selectPreferredEntry(entries, preferredPlatform, preferredName);

  const byGuid = select(findEntriesByGuid(id.split(/[,\s(]/, 1)[0] ?? ""));
  if (byGuid) return byGuid;

  const hardware = readControllerAliasVendorProduct(id);
  if (hardware && isUsefulVendorProduct(hardware)) {
    return select(findEntriesByVendorProduct(hardware.vendorId, hardware.productId));
  }

  for (const guid of createSdlNameGuidCandidates(lookupName, transport)) {
    const byName = select(findEntriesByGuid(guid));
    if (byName) return byName;
  }
  return null;
}

export function readControllerAliasVendorProduct(id: string): ControllerVendorProduct | null {
  const match = /vendor:\s*([0-9a-f]{4})\s+product:\s*([0-9a-f]{4})/i.exec(id);
  if (!match?.[1] || !match[2]) return null;
  return { productId: match[2].toLowerCase(), vendorId: match[1].toLowerCase() };
}

function isUsefulVendorProduct({ productId, vendorId }: ControllerVendorProduct): boolean {
  return productId !== unknownHardwareId && vendorId !== unknownHardwareId;
}

const standardGamepadMarker =
  /\(\s*standard gamepad(?:\s+vendor:\s*[0-9a-f]{4}\s+product:\s*[0-9a-f]{4})?\s*\)/gi;

function createControllerAliasLookupName(id: string): string {
  return id.replace(standardGamepadMarker, " ").replace(/\s+/g, " ").trim();
}

/**
 * Each system numbers a pad's buttons in its own way, so another one's entries only count where the
 * platform has none. Makers share hardware numbers: the same name decides, or else most words in
 * common. Of equals the first one wins.
 */
function selectPreferredEntry(
  entries: ControllerAliasEntry[],
  platform: string | null,
  name: string,
): ControllerAliasEntry | null {
  const own = entries.filter((entry) => entry.platform === platform);
  const words = new Set(name.split(" "));
  const score = ({ normalizedName }: ControllerAliasEntry) =>
    normalizedName === name
      ? Number.POSITIVE_INFINITY
      : normalizedName.split(" ").filter((word) => words.has(word)).length;
  return (own.length > 0 ? own : entries).reduce<ControllerAliasEntry | null>(
    (best, entry) => (best && score(best) >= score(entry) ? best : entry),
    null,
  );
}

declare const TextEncoder: new () => { encode(text: string): Uint8Array };

const busByTransport = { bluetooth: 5, usb: 3 };

/** The GUIDs that SDL makes for a pad known only by its name. */
export function createSdlNameGuidCandidates(name: string, transport: string | null): string[] {
  if (name.trim() === "") return [];
  const buses =
    transport === "bluetooth" || transport === "usb"
      ? [busByTransport[transport]]
      : [busByTransport.bluetooth, busByTransport.usb];
  return buses.map((bus) => {
    const guid = new Uint8Array(16);
    guid[0] = bus;
    guid.set(new TextEncoder().encode(name).slice(0, 11), 4);
    return Array.from(guid, (byte) => byte.toString(16).padStart(2, "0")).join("");
  });
}

interface Host {
  navigator?: { platform?: string; userAgent?: string };
  process?: { platform?: string };
}

/** The running operating system, by the name that the database uses for it. */
export function resolveRuntimeSdlPlatform(): string | null {
  const { navigator, process } = globalThis as Host;
  const userAgent = navigator?.userAgent ?? "";
  const platform = navigator?.platform ?? "";
  if (/android/i.test(userAgent)) return "Android";
  if (/iphone|ipad|ipod/i.test(userAgent + platform)) return "iOS";
  if (/win/i.test(platform) || process?.platform === "win32") return "Windows";
  if (/mac/i.test(platform) || process?.platform === "darwin") return "Mac OS X";
  if (/linux|x11/i.test(platform) || process?.platform === "linux") return "Linux";
  return null;
}
