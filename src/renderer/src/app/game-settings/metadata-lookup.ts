/*
 * Deals with the outcome of a metadata lookup: it words the reason when there is nothing to apply,
 * and otherwise narrows an update to the fields that kept their stored value while the lookup ran.
 */
import {
  type LibraryGame,
  type LibraryGameMetadataPayload,
  type MetadataResolutionResult,
  noMatchStatuses,
} from "@retrovane/shared/library";
import { createRomSettingsDraft, type RomSettingsEdits } from "./rom-settings-draft.ts";

/** Why a lookup changes nothing. */
export function resolveRomSettingsMetadataNoUpdateMessage({
  metadata,
  requestItem,
}: Pick<MetadataResolutionResult, "metadata" | "requestItem">): string {
  const status = metadata?.remoteLookupStatus?.trim().toLowerCase() ?? "";
  // `??` passes over null and undefined only, so an empty canonical title ends the chain and gets
  // the generic wording below.
  const title = metadata?.canonicalTitle ?? metadata?.headerTitle ?? requestItem.rawDisplayName;
  if (noMatchStatuses.includes(status)) {
    return `Metadata checked ${title || "this ROM"}, but the service did not find a confirmed catalog match or cover artwork.`;
  }
  return metadata
    ? `Metadata returned ${title || "a response"}, but there were no changed fields or usable cover artwork to apply.`
    : "Metadata lookup finished, but the service did not return a usable response for this ROM.";
}

/** What a lookup brings, without what was stored for the game while it ran. */
export function keepLookupNews(
  update: LibraryGameMetadataPayload,
  before: LibraryGame,
  now: LibraryGame,
): RomSettingsEdits {
  const earlier = new Map(Object.entries(createRomSettingsDraft(before)));
  const { libraryGameId, systemId, ...stored } = createRomSettingsDraft(now);
  // Compared as JSON, since lists and objects can be equal without being the same object. Tags
  // that went from ["arcade"] to ["arcade", "puzzle"] meanwhile are left out of the news.
  const untouched = Object.entries(stored).filter(
    ([field, value]) => JSON.stringify(value) === JSON.stringify(earlier.get(field)),
  );
  const news = new Map(Object.entries(update));
  return Object.fromEntries(untouched.map(([field]) => [field, news.get(field)]));
}
