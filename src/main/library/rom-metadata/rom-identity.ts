import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopManagedRomContentHasher } from "../managed/content-hasher.ts";
import { type DesktopRomHeaderMetadata, readDesktopRomHeaderMetadata } from "./rom-header.ts";
import { readDesktopRomMetadataProbe } from "./rom-metadata-probe.ts";

export interface RomIdentity extends DesktopRomHeaderMetadata {
  /** Of the whole file; absent above 256 MiB. */
  sha1?: string;
}

/** What a game's file says about itself, for the maker's catalogues. Archives say nothing. */
export async function readRomIdentity(
  game: LibraryGame,
  hasher: Pick<DesktopManagedRomContentHasher, "readContentHash">,
): Promise<RomIdentity> {
  const source = findBootDisc(game)?.source ?? game.source;
  if (source.kind !== "file") return {};
  const { headerBytes, sha1 } = await readDesktopRomMetadataProbe(source.filePath, hasher);
  return { ...readDesktopRomHeaderMetadata(headerBytes, game.systemId), ...(sha1 && { sha1 }) };
}

/** The library's own source for a set is a playlist, which is different on every computer. */
function findBootDisc({ discSet }: LibraryGame) {
  return discSet?.discs.find((disc) => disc.libraryGameId === discSet.bootDiscLibraryGameId);
}
