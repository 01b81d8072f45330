/*
 * Checks that page storage keeps a browser's refusal from its callers.
 */
import { afterEach, expect, test, vi } from "vitest";
import { pageStorage } from "./page-storage.ts";

afterEach(() => vi.unstubAllGlobals());

test("a browser that stores nothing is one in which nothing is stored", () => {
  const deny = () => {
    throw new DOMException("Access is denied for this document.", "SecurityError");
  };
  // Both functions throw, so setItem must swallow the error and getItem turn it into null.
  vi.stubGlobal("localStorage", { getItem: deny, setItem: deny });
  pageStorage.setItem("key", "value");
  expect(pageStorage.getItem("key")).toBeNull();
});
