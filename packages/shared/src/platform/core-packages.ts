/** Debian's and Ubuntu's emulator cores for the consoles that people play most. */
export const debianCorePackages = [
  "libretro-mgba",
  "libretro-nestopia",
  "libretro-bsnes-mercury-balanced",
  "libretro-desmume",
  "libretro-gambatte",
];
