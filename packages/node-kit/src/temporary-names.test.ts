/*
 * Makes many temporary names in one go, then has them judged as a later process would.
 */
import { expect, it, vi } from "vitest";
import { createTemporaryPath, isLeftoverTemporaryName } from "./temporary-names.ts";

it("of many names made at once none is like another, and the next process knows them all as left", () => {
  const names = Array.from({ length: 1000 }, () => createTemporaryPath("import"));
  expect(new Set(names).size).toBe(names.length);
  // Puts this process's start after the time in each name.
  vi.spyOn(performance, "timeOrigin", "get").mockReturnValue(Date.now() + 1);
  expect(names.filter((name) => !isLeftoverTemporaryName(name))).toEqual([]);
  vi.restoreAllMocks();
});
