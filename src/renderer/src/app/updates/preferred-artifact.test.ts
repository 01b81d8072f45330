/*
 * Checks the choice of a download and the text for its size. Each choice is written as a line of
 * text, the computer first and then the offers as platform, arch, kind and file name, which the
 * test splits into artifacts.
 */
import type { UpdateArtifact } from "@retrovane/shared/account";
import { expect, test } from "vitest";
import {
  formatDesktopUpdateSize,
  selectPreferredDesktopUpdateArtifact,
} from "./preferred-artifact.ts";

// In the second case arch outweighs kind, and kind outweighs extension: a.deb ranks [1, 0, 0],
// b.bin [0, 1, 99] and c.deb [0, 99, 0], so b.bin wins.
test.each([
  [
    "linux arm64",
    "linux x64 deb a.deb, linux arm64 appimage b.AppImage, linux arm64 deb c.deb",
    "c.deb",
  ],
  ["linux x64", "linux arm64 deb a.deb, linux x64 AppImage b.bin, linux x64 snap c.deb", "b.bin"],
  ["win32 amd64", "windows x64 other a.zip, windows x64 other b.EXE", "b.EXE"],
  ["darwin arm64", "macos x64 dmg b.dmg, macos x64 dmg a.dmg", "a.dmg"],
  ["win32 x64", "macos x64 dmg a.dmg, linux x64 deb b.deb", undefined],
  ["haiku riscv", "macos x64 dmg a.dmg, linux x64 deb b.deb", "b.deb"],
])("%s takes of %s: %s", (computer, offered, fileName) => {
  const [runtimePlatform = "", runtimeArch = ""] = computer.split(" ");
  const artifacts = offered.split(", ").map((line) => {
    const [platform, arch, kind, name] = line.split(" ");
    return { arch, fileName: name, kind, platform } as UpdateArtifact;
  });
  const chosen = selectPreferredDesktopUpdateArtifact(artifacts, { runtimeArch, runtimePlatform });
  expect(chosen?.fileName).toBe(fileName);
});

// 99.96 is below 100 before rounding, so it keeps its decimal and shows as 100.0.
test.each([
  [0, "Unknown size"],
  [Number.NaN, "Unknown size"],
  [50, "50.0 MB"],
  [99.96, "100.0 MB"],
  [150, "150 MB"],
])("%d MiB shows as %s", (mebibytes, text) => {
  expect(formatDesktopUpdateSize(mebibytes * 1024 * 1024)).toBe(text);
});
