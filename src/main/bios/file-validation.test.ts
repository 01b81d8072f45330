/*
 * Checks the verdict on a BIOS file and the region read from its name, with tables of examples. No
 * real files are needed, since validation works on a name, a size and a checksum alone. Each row
 * for validation is tried twice where that makes sense: with the default requirement, and with one
 * that knows the checksum.
 */
import { defaultDesktopBiosRequirements } from "@retrovane/shared/bios";
import { expect, it } from "vitest";
import { validateDesktopBiosFile } from "./file-validation.ts";
import { inferDesktopBiosRegion } from "./region.ts";

const mebibyte = 1024 * 1024;

it.each([
  ["ps2", "SCPH10000.BIN", 4 * mebibyte, "plausible", /known list/],
  ["ps2", "SCPH10000.BIN", 100, "warning", /size is unusual/],
  ["ps2", "bios.zip", 4 * mebibyte, "invalid", /^Expected one of: bin, rom\.$/],
  ["ps2", "bios", 4 * mebibyte, "invalid", /Expected/],
  ["saturn", "mpr-17933.BIN", mebibyte / 2, "plausible", /known list/],
  ["saturn", "firmware.bin", mebibyte / 2, "warning", /name does not match/],
  ["saturn", "saturn.bin", 4 * mebibyte, "warning", /size is unusual/],
])("for %s, %s of %i bytes is %s", (platformId, fileName, sizeBytes, status, message) => {
  const [requirement] = defaultDesktopBiosRequirements.filter((it) => it.platformId === platformId);
  if (!requirement) throw new Error("No such requirement.");
  const file = { fileName, sha256: "ab", sizeBytes };
  // The default lists don't contain the checksum "ab", so the verdict rests on extension, size and
  // name.
  expect(validateDesktopBiosFile(requirement, file)).toEqual({
    knownLabel: null,
    region: null,
    validationMessage: expect.stringMatching(message),
    validationStatus: status,
  });
  // Written in capitals while the file's is in lower case, to show that the case of a listed
  // checksum doesn't matter.
  const knownSha256 = [{ label: "First", region: "US", sha256: "AB" }];
  // A wrong extension is refused before checksums are compared, so a known one wouldn't help
  // there. It does override the warnings about size and name.
  if (status !== "invalid") {
    expect(validateDesktopBiosFile({ ...requirement, knownSha256 }, file)).toEqual({
      knownLabel: "First",
      region: "US",
      validationMessage: null,
      validationStatus: "known",
    });
  }
});

// The rows that give null are near misses: "palette" merely begins with "pal", an underscore may
// not stand between "scph" and the number, and 70012 ends in 12, which has no region. In
// SCPH-39001 the last two digits, 01, give US.
it.each([
  ["sega_101.bin", "Japan"],
  ["MPR-17933.bin", "US"],
  ["SCPH-39001.bin", "US"],
  ["scph10000.bin", "Japan"],
  ["bios_eur.bin", "Europe"],
  ["ps2-bios-ntsc-j.bin", "Japan"],
  ["Sega Saturn BIOS (Japan) (Rev A).bin", "Japan"],
  ["World BIOS.bin", "All-region"],
  ["palette.bin", null],
  ["scph_10000.bin", null],
  ["SCPH-70012.bin", null],
])("%s is for %s", (fileName, region) => expect(inferDesktopBiosRegion(fileName)).toBe(region));
