import { afterEach, expect, test, vi } from "vitest";
import { openExternalLink } from "./open-external-link.ts";

afterEach(() => vi.restoreAllMocks());

// Digits after the colon, as in localhost:3000, make it a port, not a scheme.
test.each([
  ["example.com:8080/a", "https://example.com:8080/a"],
  ["localhost:3000", "https://localhost:3000"],
  ["http://example.com:8080", "http://example.com:8080"],
  ["mailto:help@example.com", "mailto:help@example.com"],
])("opens %s as %s", (typed, address) => {
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  openExternalLink(typed);
  expect(open).toHaveBeenCalledWith(address, "_blank", "noopener");
});
