import { createHash } from "node:crypto";
import { readFile, stat, truncate, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import { beforeEach, describe, expect, it, vi } from "vitest";
import * as fileContent from "../file-content.ts";
import { createTestFolder } from "../testing/test-files.ts";
import { DesktopManagedRomContentHasher } from "./content-hasher.ts";

const hashFile = vi.spyOn(fileContent, "hashFile");

const sha1 = (text: string) => createHash("sha1").update(text).digest("hex");

let folder: string;
let cacheFilePath: string;
let gamePath: string;

beforeEach(async () => {
  folder = await createTestFolder({ "Game.nes": "rom" });
  cacheFilePath = path.join(folder, "hashes.json");
  gamePath = path.join(folder, "Game.nes");
  hashFile.mockClear();
});

const createHasher = () => new DesktopManagedRomContentHasher(() => cacheFilePath);

describe("content hashes", () => {
  it("are read once, also after a restart, until the file changes", async () => {
    const hasher = createHasher();
    expect(await hasher.resolveContentHashForFilePath(gamePath)).toBe(sha1("rom"));
    await hasher.save();
    expect(await createHasher().resolveContentHashForFilePath(gamePath)).toBe(sha1("rom"));
    expect(hashFile).toHaveBeenCalledTimes(1);

    await utimes(gamePath, 1, 1);
    expect(await createHasher().resolveContentHashForFilePath(gamePath)).toBe(sha1("rom"));
    expect(hashFile).toHaveBeenCalledTimes(2);
  });

  it("are written together", async () => {
    const hasher = createHasher();
    for (let index = 0; index < 20; index += 1) {
      await writeFile(path.join(folder, `${index}.nes`), `rom ${index}`);
      await hasher.resolveContentHashForFilePath(path.join(folder, `${index}.nes`));
    }
    await expect(readFile(cacheFilePath)).rejects.toThrow();
    await hasher.save();
    const { files, version } = JSON.parse(await readFile(cacheFilePath, "utf8"));
    expect(version).toBe(1);
    expect(Object.keys(files)).toHaveLength(20);
    expect(files[path.join(folder, "7.nes")].hash).toBe(sha1("rom 7"));
  });

  it.each([
    ["sound, in capitals", { hash: "A".repeat(40) }, "a".repeat(40)],
    ["a hash that is too short", { hash: "a".repeat(39) }, sha1("rom")],
    ["a size that is text", { hash: "a".repeat(40), size: "3" }, sha1("rom")],
    ["of another size", { hash: "a".repeat(40), size: 4 }, sha1("rom")],
    ["nothing", null, sha1("rom")],
  ])("trust the stored record only when it fits: %s", async (_, stored, hash) => {
    const { mtimeMs, size } = await stat(gamePath);
    const files = { [gamePath]: stored && { mtimeMs, size, ...stored } };
    await writeFile(cacheFilePath, JSON.stringify({ files }));
    expect(await createHasher().resolveContentHashForFilePath(gamePath)).toBe(hash);
  });

  it("exist for files of up to 256 MiB that can be read", async () => {
    await truncate(gamePath, 256 * 1024 * 1024);
    expect(await createHasher().resolveContentHashForFilePath(gamePath)).toMatch(/^[0-9a-f]{40}$/);
    await truncate(gamePath, 256 * 1024 * 1024 + 1);
    expect(await createHasher().resolveContentHashForFilePath(gamePath)).toBeUndefined();
    expect(await createHasher().resolveContentHashForFilePath(folder)).toBeUndefined();
  });
});
