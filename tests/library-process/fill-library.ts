/*
 * Writes small files under made-up titles, imports them, and then adds a cover, a description and
 * a genre to each game. The import has to come first, because the covers and the metadata are
 * filed under the ids it returns.
 */
import { randomBytes } from "node:crypto";
import { link, mkdtemp, readdir, writeFile } from "node:fs/promises";
import path from "node:path";
import { defaultGameGenreDescriptors } from "@retrovane/shared/library";
import { createLibrary } from "./library.ts";

// Fills the library with so many games, each with a cover of its own from a folder of pictures.

const [gameCount, coverFolder = ""] = process.argv.slice(2);
const userDataPath = process.env.LIBRARY_USER_DATA ?? "";
const extensions = ["nes", "gb", "sfc", "gba", "gbc", "n64", "md", "sms"];
const firstWords =
  "Amber Bright Clockwork Crystal Distant Ember Falling Frozen Golden Hidden Hollow Iron Ivory Last Lantern Lost Midnight Moss Neon Night Paper Quiet Rusty Scarlet Silent Silver Star Tidal Velvet Wandering".split(
    " ",
  );
const secondWords =
  "Arena Bastion Castle Comet Courier Drift Express Ferry Forest Fox Garden Harbor Hunters Island Kingdom Legion Machine Meadow Orchard Patrol Pilot Planet Quest Raiders River Summit Temple Tower Valley Voyage".split(
    " ",
  );

/**
 * The first word changes with each index, the second after every 30, and a number is added once
 * all 900 pairs are used. So 31 gives "Bright Bastion" and 900 gives "Amber Arena 2".
 */
const titleOf = (index: number) => {
  const first = firstWords[index % firstWords.length];
  const second = secondWords[Math.floor(index / firstWords.length) % secondWords.length];
  const part = Math.floor(index / firstWords.length / secondWords.length) + 1;
  return `${first} ${second}${part > 1 ? ` ${part}` : ""}`;
};

const folder = await mkdtemp(path.join(userDataPath, "games-"));
const filePaths = Array.from({ length: Number(gameCount) }, (_, index) =>
  path.join(folder, `${titleOf(index)}.${extensions[index % extensions.length]}`),
);
const emptySpace = Buffer.alloc(4096);
for (const filePath of filePaths) {
  // Without the random start, all the files would have the same content.
  await writeFile(filePath, Buffer.concat([randomBytes(16), emptySpace]));
}

const { directoryService, metadataFile, snapshotService } = createLibrary();
await directoryService.ensureReady();
const { libraryGames } = await snapshotService.addImportedSourcePaths(filePaths);

const covers = await readdir(coverFolder);
const artworkFolder = path.join(userDataPath, "managed-library", "artwork");
await metadataFile.updateMany(
  await Promise.all(
    libraryGames.map(async (game, index) => {
      // Pictures are used again in turn when there are fewer of them than games; the folder must
      // hold at least one.
      const cover = covers[index % covers.length] ?? "";
      const coverName = `${game.id}${path.extname(cover)}`;
      // A hard link takes no space for another copy, but both folders must be on the same file
      // system.
      await link(path.join(coverFolder, cover), path.join(artworkFolder, coverName));
      const genre = defaultGameGenreDescriptors[index % defaultGameGenreDescriptors.length];
      return {
        ...game,
        coverAssetUrl: `retrovane-artwork://managed/${coverName}`,
        description: `${game.title} sends you out to find what the night has taken.`,
        genreTags: genre ? [genre.id] : [],
        libraryGameId: game.id,
      };
    }),
  ),
);
// Reached only once the metadata is written. Without a channel to a parent the method is
// undefined, and nothing is called.
process.disconnect?.();
