/*
 * Narrows the default BIOS requirements to the platforms of a given system and compares the ids
 * that remain.
 */
import { expect, test } from "vitest";
import {
  defaultPlatformDescriptors,
  resolveDesktopPlatformDescriptorsForRuntime,
} from "../platform/index.ts";
import {
  defaultDesktopBiosRequirements,
  filterDesktopBiosRequirementsForPlatforms,
} from "./bios-requirements.ts";

test.each([
  [{ arch: "x64", platform: "linux" }, ["ps2-pcsx2-bios", "saturn-mednafen-bios"]],
  [{ arch: "arm64", platform: "darwin" }, ["saturn-mednafen-bios"]],
])("the cores of %o need %j", (target, ids) => {
  const requirements = filterDesktopBiosRequirementsForPlatforms(
    defaultDesktopBiosRequirements,
    resolveDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, target),
  );
  // Order counts as well: filtering keeps that of the default list, with PlayStation 2 before
  // Saturn.
  expect(requirements.map(({ id }) => id)).toEqual(ids);
});
