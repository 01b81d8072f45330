import type { LibraryGame, LibraryGameMetadataPayload } from "@retrovane/shared/library";

/** What the user changed and hasn't saved; everything else follows the game's record. */
export type RomSettingsEdits = Partial<
  Omit<LibraryGameMetadataPayload, "libraryGameId" | "systemId">
>;

export function createRomSettingsDraft(
  game: LibraryGame,
  edits: RomSettingsEdits = {},
): Required<LibraryGameMetadataPayload> {
  return {
    coverAssetUrl: game.coverAssetUrl,
    description: game.description,
    genreTags: game.genreTags,
    libraryGameId: game.id,
    remoteMetadata: game.remoteMetadata,
    remoteMetadataCache: game.remoteMetadataCache,
    systemId: game.systemId,
    title: game.title,
    ...edits,
  };
}

/** What an artwork change stores: unsaved edits stay unsaved. */
export function createRomSettingsArtworkDraft(
  game: LibraryGame,
  coverAssetUrl: string | null,
): Required<LibraryGameMetadataPayload> {
  const { remoteMetadata } = game;
  return {
    ...createRomSettingsDraft(game, { coverAssetUrl }),
    // A cleared cover isn't fetched again until the user looks the game up.
    ...(!coverAssetUrl &&
      remoteMetadata && { remoteMetadata: { ...remoteMetadata, remoteCoverUrl: null } }),
  };
}

export function hasRomSettingsGenreTag(genreTags: readonly string[], genreId: string): boolean {
  return genreTags.includes(genreId);
}

export function toggleRomSettingsGenreTag(genreTags: readonly string[], genreId: string): string[] {
  return hasRomSettingsGenreTag(genreTags, genreId)
    ? genreTags.filter((tag) => tag !== genreId)
    : [...genreTags, genreId];
}
