/*
 * Checks the address pattern and both sides of the length limit.
 */
import { expect, test } from "vitest";
import { isValidDesktopNetplayInviteEmail } from "./invite-email.ts";

const domain = "@mail.example";

// The domain has 13 characters, so 241 letters before it make exactly 254, the longest accepted.
test.each([
  [" friend@mail.example ", true],
  [`${"a".repeat(254 - domain.length)}${domain}`, true],
  [`${"a".repeat(255 - domain.length)}${domain}`, false],
  ["friend@localhost", false],
  ["a friend@mail.example", false],
  ["a@b@mail.example", false],
  ["<friend@mail.example>", false],
  ["", false],
])("%j can be invited: %s", (text, isValid) => {
  expect(isValidDesktopNetplayInviteEmail(text)).toBe(isValid);
});
