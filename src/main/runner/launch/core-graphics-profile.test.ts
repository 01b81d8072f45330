/*
 * Pins which graphics profile is sent for a console, a configured profile and an operating system.
 */
import { expect, it } from "vitest";
import { resolveDesktopCoreGraphicsProfileForLaunch } from "./core-graphics-profile.ts";

// N64 at `ultra` stays so on `win32` but drops to `native` on `darwin`. GBA at `native` is not
// raised to the `balanced` that `sharp` is lowered to.
it.each([
  ["3ds", "ultra", "linux", "native"],
  ["ps1", "ultra", "linux", "native"],
  ["wii", "balanced", "darwin", "native"],
  ["n64", "ultra", "win32", "ultra"],
  ["n64", "ultra", "darwin", "native"],
  ["gba", "sharp", "darwin", "balanced"],
  ["gba", "balanced", "darwin", "balanced"],
  ["gba", "native", "darwin", "native"],
] as const)("launches %s at %s on %s with %s", (platformId, configured, runtimePlatform, sent) => {
  expect(
    resolveDesktopCoreGraphicsProfileForLaunch({
      configuredCoreGraphicsProfile: configured,
      platformId,
      runtimePlatform,
    }),
  ).toBe(sent);
});
