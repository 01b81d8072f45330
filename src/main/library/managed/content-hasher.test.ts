/*
 * Checks when the hasher reads a game's content and when it trusts what was stored about it.
 * Before each test a new folder with one small game is made and the spy on the hashing function is
 * cleared, so that its calls tell how often content was read. Hashers made one after another share
 * only the cache path, so a later one knows just what an earlier one left on disk.
 */
import { createHash } from "node:crypto";
import { stat, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { beforeEach, describe, expect, it, vi } from "vitest";
import * as fileThreads from "../file-threads/file-threads.ts";
import { DesktopManagedRomContentHasher } from "./content-hasher.ts";

const hashFile = vi.spyOn(fileThreads, "hashFile");

const sha1 = (text: string) => createHash("sha1").update(text).digest("hex");

let folder: string;
let cacheFilePath: string;
let formerFilePath: string;
let gamePath: string;

beforeEach(async () => {
  folder = await createTestFolder({ "Game.nes": "rom" });
  cacheFilePath = path.join(folder, "hashes.jsonl");
  formerFilePath = path.join(folder, "hashes.json");
  gamePath = path.join(folder, "Game.nes");
  hashFile.mockClear();
});

/**
 * A new hasher has no records in memory, so creating another one stands for a restart.
 */
const createHasher = () => new DesktopManagedRomContentHasher(() => cacheFilePath);

describe("content hashes", () => {
  it("are read once, also after a restart, until the file changes", async () => {
    const hasher = createHasher();
    expect(await hasher.readContentHash(gamePath)).toBe(sha1("rom"));
    await hasher.save();
    expect(await createHasher().readContentHash(gamePath)).toBe(sha1("rom"));
    expect(hashFile).toHaveBeenCalledTimes(1);

    // Only the time changes, not the text: the hash stays the same, but the count goes from 1 to
    // 2.
    await utimes(gamePath, 1, 1);
    expect(await createHasher().readContentHash(gamePath)).toBe(sha1("rom"));
    expect(hashFile).toHaveBeenCalledTimes(2);
  });

  it("are found in the file of an earlier version", async () => {
    const { mtimeMs, size } = await stat(gamePath);
    const files = { [gamePath]: { hash: "A".repeat(40), mtimeMs, size } };
    await writeFile(formerFilePath, JSON.stringify({ files, version: 1 }));
    expect(await createHasher().readContentHash(gamePath)).toBe("a".repeat(40));
    await expect(stat(formerFilePath)).rejects.toThrow();
    // The former file is gone by now, so this answer comes from the journal that took it over.
    expect(await createHasher().readContentHash(gamePath)).toBe("a".repeat(40));
  });

  it.each([
    ["sound, in capitals", { hash: "A".repeat(40) }, "a".repeat(40)],
    ["a hash that is too short", { hash: "a".repeat(39) }, sha1("rom")],
    ["a size that is text", { hash: "a".repeat(40), size: "3" }, sha1("rom")],
    ["of another size", { hash: "a".repeat(40), size: 4 }, sha1("rom")],
    ["nothing", null, sha1("rom")],
  ])("trust the stored record only when it fits: %s", async (_, stored, hash) => {
    const { mtimeMs, size } = await stat(gamePath);
    // Spread last, the stored members win: a size of 4 replaces the real 3.
    const record = stored && { mtimeMs, size, ...stored };
    await writeFile(cacheFilePath, `\n${JSON.stringify([gamePath, record])}`);
    expect(await createHasher().readContentHash(gamePath)).toBe(hash);
  });
});
