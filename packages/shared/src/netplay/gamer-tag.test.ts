/*
 * Checks which gamer tags are accepted and which error comes first when a text breaks several
 * rules.
 */
import { expect, test } from "vitest";
import { normalizeOptionalDesktopGamerTag, validateDesktopGamerTag } from "./gamer-tag.ts";

test("keeps a tag as written, without the blanks around it", () => {
  expect(normalizeOptionalDesktopGamerTag("  Ace_01 ")).toEqual({
    gamerTag: "Ace_01",
    normalizedGamerTag: "ace_01",
  });
  expect(normalizeOptionalDesktopGamerTag(12345)).toBeNull();
});

// Length counts code points: two emoji are too short despite four UTF-16 units, and 24 pass on to
// the character check.
test.each([
  ["   ", "empty"],
  ["ab", "length"],
  ["a".repeat(25), "length"],
  ["!".repeat(25), "length"],
  ["🎮🎮", "length"],
  ["🎮".repeat(24), "characters"],
  ["Player 1", "characters"],
  ["Zoë", "characters"],
  ["ADMIN", "reserved"],
])("refuses %j: %s", (text, error) => {
  expect(validateDesktopGamerTag(text)).toEqual({ error, ok: false });
});
