/*
 * Checks that only a Mac with an ARM processor swaps cores, both in the list of consoles and in
 * the core that a launch ends up with.
 */
import { expect, test } from "vitest";
import { defaultPlatformDescriptors } from "./platform-catalog.ts";
import {
  resolveDesktopCoreIdForLaunch,
  resolveDesktopPlatformDescriptorsForRuntime,
} from "./runtime-platforms.ts";

const macArm64 = { arch: "arm64", platform: "darwin" };

test("plays the 3DS and the PlayStation 2 with other cores on a Mac with an ARM processor", () => {
  const platforms = resolveDesktopPlatformDescriptorsForRuntime(
    defaultPlatformDescriptors,
    macArm64,
  );
  // Compares by identity, which works because a console without an override is returned as the
  // same object. Positions line up because no console is withdrawn.
  const changed = platforms.filter((platform, at) => platform !== defaultPlatformDescriptors[at]);
  expect(platforms).toHaveLength(defaultPlatformDescriptors.length);
  // Only panda3ds costs the 3DS its save states; the PlayStation 2 keeps them with play.
  expect(changed).toMatchObject([
    { id: "3ds", defaultCoreId: "panda3ds", capabilities: { supportsSaveStates: false } },
    { id: "ps2", defaultCoreId: "play", capabilities: { supportsSaveStates: true } },
  ]);
});

test.each([
  { arch: "x64", platform: "darwin" },
  { arch: "arm64", platform: "linux" },
  { arch: "arm64", platform: "win32" },
])("plays every console with its own core on $platform $arch", (target) => {
  expect(resolveDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, target)).toEqual(
    defaultPlatformDescriptors,
  );
});

// The first two rows ask for the replaced core and get its substitute.
test.each([
  ["azahar", "3ds", macArm64, "panda3ds"],
  ["pcsx2", "ps2", macArm64, "play"],
  ["mgba", "gb", macArm64, "mgba"],
  ["azahar", "3ds", { arch: "x64", platform: "linux" }, "azahar"],
] as const)("launches %s for %s on %o with %s", (coreId, platformId, target, launched) => {
  expect(resolveDesktopCoreIdForLaunch({ coreId, platformId, target })).toBe(launched);
});
