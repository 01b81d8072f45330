/*
 * Checks when a game's metadata is looked up again, over the combinations of stored metadata,
 * downloaded cover and the cover setting.
 */
import { expect, test } from "vitest";
import type { RemoteLibraryGameMetadata } from "./game-metadata.ts";
import { shouldRefreshLibraryGameMetadata } from "./metadata-lookup.ts";

/**
 * The casts leave out the other fields, as the decision reads only the cover URL.
 */
const known = { remoteCoverUrl: "https://covers.example/1.png" } as RemoteLibraryGameMetadata;
const withoutCover = { remoteCoverUrl: null } as RemoteLibraryGameMetadata;

// Missing metadata outweighs the cover setting, hence the second row still refreshes.
test.each([
  ["never found", null, null, true, true],
  ["never found, covers off", null, null, false, true],
  ["cover not downloaded", null, known, true, true],
  ["cover not downloaded, covers off", null, known, false, false],
  ["cover downloaded", "retrovane-artwork://managed/1.png", known, true, false],
  ["no cover known", null, withoutCover, true, false],
])("%s", (_name, coverAssetUrl, remoteMetadata, importsRemoteArtwork, refreshes) => {
  const game = { coverAssetUrl, remoteMetadata };
  expect(shouldRefreshLibraryGameMetadata(game, importsRemoteArtwork)).toBe(refreshes);
});
