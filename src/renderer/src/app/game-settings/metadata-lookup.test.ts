/*
 * Checks the sentence that explains a lookup without changes, with one table row per mix of status
 * and known title.
 */
import type { MetadataResolutionResult } from "@retrovane/shared/library";
import { expect, test } from "vitest";
import { resolveRomSettingsMetadataNoUpdateMessage } from "./metadata-lookup.ts";

const unmatched = "but the service did not find a confirmed catalog match or cover artwork.";
const unchanged = "but there were no changed fields or usable cover artwork to apply.";

// The padded, mixed-case status only matches once it is trimmed and lowercased. The empty
// canonical title gives "this ROM" instead of falling through to "moss.gb".
test.each([
  [
    { canonicalTitle: "Moss", remoteLookupStatus: " Not_Found " },
    `Metadata checked Moss, ${unmatched}`,
  ],
  [
    { canonicalTitle: "", remoteLookupStatus: "no-match" },
    `Metadata checked this ROM, ${unmatched}`,
  ],
  [{ headerTitle: "MOSS", remoteLookupStatus: "matched" }, `Metadata returned MOSS, ${unchanged}`],
  [{}, `Metadata returned moss.gb, ${unchanged}`],
  [
    null,
    "Metadata lookup finished, but the service did not return a usable response for this ROM.",
  ],
])("says why %j changes nothing", (metadata, message) => {
  // The cast allows a result with just the fields that the message is made from.
  const result = { metadata, requestItem: { rawDisplayName: "moss.gb" } };
  expect(resolveRomSettingsMetadataNoUpdateMessage(result as MetadataResolutionResult)).toBe(
    message,
  );
});
