/*
 * Measures that a search over a large library doesn't hold up the event loop. The hasher gets
 * records of games that aren't on disk, the list loads them as games without a content key, and
 * the lookups then have to compare each new file with them.
 */
import path from "node:path";
import { setImmediate } from "node:timers/promises";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { expect, it, vi } from "vitest";
import { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import { ManagedGames } from "./managed-games.ts";
import { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";

const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));

it("lets others have their turn while many new files are compared with games of unknown content", async () => {
  userData.path = await createTestFolder();
  const pathResolver = new DesktopManagedLibraryPathResolver();
  const { metadataDirectoryPath, romsDirectoryPath } = pathResolver.getPaths();
  const hasher = new DesktopManagedRomContentHasher(() =>
    path.join(metadataDirectoryPath, "hashes.jsonl"),
  );
  const version = { ctimeMs: 1, mtimeMs: 1, size: 1 };
  // A record with a sample but no hash leaves the game's content key unknown.
  for (let index = 0; index < 5_000; index += 1) {
    const filePath = path.join(romsDirectoryPath, `${index}`, "Game.nes");
    await hasher.remember(filePath, version, { sample: "a".repeat(40) });
  }
  const games = new ManagedGames(pathResolver, hasher);
  await games.list();

  // Sizes 2 to 101 differ from the recorded size 1, so no file has to be read.
  const newFiles = Array.from({ length: 100 }, (_, index) => ({ filePath: "", size: 2 + index }));
  let isCompared = false;
  const comparison = Promise.all(newFiles.map((file) => games.findByContent("new", [file])));
  comparison.then(() => {
    isCompared = true;
  });
  let turns = 0;
  // Counts the event loop's turns until the comparison ends.
  for (; !isCompared; turns += 1) await setImmediate();
  expect(turns).toBeGreaterThan(5);
});
