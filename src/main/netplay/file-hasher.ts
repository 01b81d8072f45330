/*
 * Computes SHA-256 digests of bytes, text, JSON values and files. The first three run at once,
 * each building on the one before; files are read elsewhere and their digests remembered by path
 * and version.
 */
import { createHash } from "node:crypto";
import { stat } from "node:fs/promises";
import path from "node:path";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import { hashFile } from "../library/file-threads/file-threads.ts";
import { type FileVersion, isSameVersion } from "../library/find-file.ts";

interface KnownFile {
  /**
   * The promise, not its result, so callers who ask while the file is still being read share that
   * one read.
   */
  digest: Promise<string>;
  version: FileVersion;
}

/** SHA-256 in lower case, as players compare it. */
export class DesktopNetplayFileHasher {
  private readonly knownFiles = new Map<string, KnownFile>();

  hashBuffer(bytes: Uint8Array): string {
    return createHash("sha256").update(bytes).digest("hex");
  }

  hashUtf8(text: string): string {
    return this.hashBuffer(Buffer.from(text));
  }

  /** Equal values have equal digests, whatever the order of their members. */
  hashStableJson(value: unknown): string {
    return this.hashUtf8(stableStringify(value));
  }

  /** Reads a file once until it changes. */
  async hashFile(filePath: string): Promise<string> {
    // Resolved, so relative and absolute spellings of a path share one entry.
    const key = path.resolve(filePath);
    // Looked up before the read: if the file changes meanwhile, the stored version is the older
    // one and the next call reads again.
    const version = await stat(toDiskPath(key));
    const known = this.knownFiles.get(key);
    if (known && isSameVersion(known.version, version)) return known.digest;
    const digest = hashFile(key, version.size, "sha256");
    this.knownFiles.set(key, { digest, version });
    // A failed read isn't remembered, so the next call tries anew. The caller still gets the error
    // through the promise returned.
    digest.catch(() => this.knownFiles.delete(key));
    return digest;
  }
}

/**
 * Sorts members by name at every depth and keeps arrays in order: {b: 1, a: [2]} becomes
 * {"a":[2],"b":1}.
 */
export function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(",")}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value);
  const members = Object.entries(value)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, member]) => `${JSON.stringify(name)}:${stableStringify(member)}`);
  return `{${members.join(",")}}`;
}
