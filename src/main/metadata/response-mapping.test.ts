/*
 * Feeds small payloads through the mapping and checks the fields that each case is about, then the
 * verdict on a match and the translation of genres into ids.
 */
import { expect, it } from "vitest";
import {
  createRemoteLibraryGameMetadata,
  isResolvedMetadataMatch,
  resolveMetadataGenreTags,
} from "./response-mapping.ts";

// Covers blank text that yields to the next name, an id that is no number, and genre lists of
// mixed kinds.
it.each([
  [{ canonicalTitle: "  ", name: " Harbor Lights " }, { canonicalTitle: "Harbor Lights" }],
  [{ background_image: "https://c.example/1" }, { remoteCoverUrl: "https://c.example/1" }],
  [{ id: 7, remoteGameId: "abc" }, { remoteGameId: 7 }],
  [{ remoteGameId: "42" }, { remoteGameId: 42 }],
  [{ genres: ["Action", { name: "RPG" }, 5, " Puzzle"] }, { genres: ["Action", "RPG", " Puzzle"] }],
  [{ genreTags: ["Shmup"] }, { genres: ["Shmup"] }],
  [{ genres: "Action" }, { genres: [] }],
  [{ genresLabel: "Action, , Racing" }, { genres: ["Action", "Racing"] }],
])("reads %j", (payload, expected) => {
  expect(createRemoteLibraryGameMetadata(payload)).toMatchObject(expected);
});

// "lookup_matched_no_art" settles nothing by its status, so there the name decides.
it.each([
  [{ remoteLookupStatus: "Matched" }, true],
  [{ name: "Known", remoteLookupStatus: "NOT_FOUND" }, false],
  [{ remoteLookupStatus: "lookup_matched_no_art" }, false],
  [{ name: "Known", remoteLookupStatus: "lookup_matched_no_art" }, true],
  [{}, false],
])("%j is a match: %s", (payload, isMatch) => {
  expect(isResolvedMetadataMatch(createRemoteLibraryGameMetadata(payload))).toBe(isMatch);
});

it("knows genres by their label and by other words", () => {
  // Unknown words vanish. " Puzzle" does too, as the lookup ignores case but not spaces.
  const tags = resolveMetadataGenreTags(["Action", "RPG", "beat 'em up", " Puzzle", "Unheard of"]);
  expect(tags).toEqual(["action", "role-playing", "beat-em-up"]);
});
