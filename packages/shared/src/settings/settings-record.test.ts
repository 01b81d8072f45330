/*
 * Checks that a path added to one default record doesn't show up in the next.
 */
import { expect, test } from "vitest";
import { createDefaultDesktopSettingsRecord } from "./settings-record.ts";

test("every default record has path lists of its own", () => {
  createDefaultDesktopSettingsRecord().watchFolderPaths.push("/games");
  expect(createDefaultDesktopSettingsRecord().watchFolderPaths).toEqual([]);
});
