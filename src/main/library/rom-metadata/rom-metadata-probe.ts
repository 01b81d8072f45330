/*
 * Reads the start of a ROM file for its header and has the whole file hashed unless it is too
 * large.
 */
import { stat } from "node:fs/promises";
import { readFilePrefix } from "@retrovane/node-kit/file-content";
import type { DesktopManagedRomContentHasher } from "../managed/content-hasher.ts";

const maximumHashedRomBytes = 256 * 1024 * 1024;
const romHeaderProbeByteLength = 2 * 1024 * 1024;

export interface DesktopRomMetadataProbe {
  /** At most the first 2 MiB. */
  headerBytes: Buffer;
  /** Of the whole file; absent above 256 MiB. */
  sha1?: string;
}

export async function readDesktopRomMetadataProbe(
  filePath: string,
  hasher: Pick<DesktopManagedRomContentHasher, "readContentHash">,
): Promise<DesktopRomMetadataProbe> {
  const { size } = await stat(filePath);
  const headerBytes = await readFilePrefix(filePath, Math.min(size, romHeaderProbeByteLength));
  // A file of exactly 256 MiB is still hashed. Above that the header bytes come back alone, and
  // the hasher isn't called.
  if (size > maximumHashedRomBytes) return { headerBytes };
  return { headerBytes, sha1: await hasher.readContentHash(filePath) };
}
