/**
 * Holds a constant table of consoles and finds a console from a file's name. The unions of
 * platform ids and core ids are drawn from the table's literals, so they grow with it, and the
 * same table is exported under the wider descriptor type. The lookup searches whatever list it is
 * given, so a caller can pass one already adapted to a machine. The flags here belong to a console
 * together with its core, and many entries share one ready-made set of them.
 */
export interface PlatformCapabilities {
  supportsAnalogInput: boolean;
  supportsCheats: boolean;
  /**
   * Can differ by machine: the switch to panda3ds sets it to false for the 3DS.
   */
  supportsSaveStates: boolean;
  supportsScreenshots: boolean;
  supportsShoulderButtons: boolean;
}

/** One console that games are played on. */
export interface PlatformDescriptor {
  /**
   * Several consoles point to the same object, so a change for one of them needs a copy, as the
   * runtime override makes.
   */
  readonly capabilities: Readonly<PlatformCapabilities>;
  /**
   * A Mac with an ARM processor gets another core for some consoles through a copied descriptor;
   * this entry stays as it is.
   */
  readonly defaultCoreId: CoreId;
  readonly displayName: string;
  /** Lower case, without the dot. Some belong to several consoles. */
  readonly fileExtensions: readonly string[];
  readonly id: PlatformId;
  readonly shortLabel: string;
}

/**
 * The sets below are spread from this one, so a flag added here reaches them too.
 */
const everything: PlatformCapabilities = {
  supportsAnalogInput: true,
  supportsCheats: true,
  supportsSaveStates: true,
  supportsScreenshots: true,
  supportsShoulderButtons: true,
};

const noAnalogInput = { ...everything, supportsAnalogInput: false };
/**
 * Built on the set above, so both flags are off.
 */
const noAnalogInputOrShoulderButtons = { ...noAnalogInput, supportsShoulderButtons: false };
const noCheats = { ...everything, supportsCheats: false };

/**
 * Has no type annotation because PlatformId and CoreId are read from its literals; the assignment
 * to defaultPlatformDescriptors checks the shape instead.
 */
const descriptors = [
  {
    id: "gb",
    displayName: "Game Boy",
    shortLabel: "GB",
    fileExtensions: ["gb"],
    defaultCoreId: "mgba",
    capabilities: noAnalogInputOrShoulderButtons,
  },
  {
    id: "gbc",
    displayName: "Game Boy Color",
    shortLabel: "GBC",
    fileExtensions: ["gbc"],
    defaultCoreId: "mgba",
    capabilities: noAnalogInputOrShoulderButtons,
  },
  {
    id: "gba",
    displayName: "Game Boy Advance",
    shortLabel: "GBA",
    fileExtensions: ["gba"],
    defaultCoreId: "mgba",
    capabilities: noAnalogInput,
  },
  {
    id: "nes",
    displayName: "Nintendo Entertainment System",
    shortLabel: "NES",
    fileExtensions: ["nes", "fds"],
    defaultCoreId: "fceumm",
    capabilities: noAnalogInputOrShoulderButtons,
  },
  {
    id: "n64",
    displayName: "Nintendo 64",
    shortLabel: "N64",
    fileExtensions: ["n64", "v64", "z64"],
    defaultCoreId: "mupen64plus-next",
    capabilities: everything,
  },
  {
    id: "ds",
    displayName: "Nintendo DS",
    shortLabel: "DS",
    fileExtensions: ["nds"],
    defaultCoreId: "desmume",
    capabilities: noAnalogInput,
  },
  {
    id: "3ds",
    displayName: "Nintendo 3DS",
    shortLabel: "3DS",
    fileExtensions: ["3ds", "3dsx", "cci", "cxi"],
    defaultCoreId: "azahar",
    capabilities: noCheats,
  },
  {
    id: "psp",
    displayName: "PlayStation Portable",
    shortLabel: "PSP",
    fileExtensions: ["chd", "cso", "elf", "iso", "pbp"],
    defaultCoreId: "ppsspp",
    capabilities: noCheats,
  },
  {
    id: "ps1",
    displayName: "PlayStation",
    shortLabel: "PS1",
    fileExtensions: ["cue", "m3u", "psx"],
    defaultCoreId: "swanstation",
    capabilities: everything,
  },
  {
    id: "ps2",
    displayName: "PlayStation 2",
    shortLabel: "PS2",
    fileExtensions: ["bin", "chd", "cso", "elf", "img", "iso", "m3u", "mdf", "nrg"],
    defaultCoreId: "pcsx2",
    capabilities: noCheats,
  },
  {
    id: "dreamcast",
    displayName: "Dreamcast",
    shortLabel: "DC",
    fileExtensions: ["cdi", "chd", "cue", "gdi", "m3u"],
    defaultCoreId: "flycast",
    capabilities: everything,
  },
  {
    id: "saturn",
    displayName: "Sega Saturn",
    shortLabel: "SAT",
    fileExtensions: ["ccd", "chd", "cue", "m3u", "toc"],
    defaultCoreId: "mednafen-saturn",
    capabilities: { ...noCheats, supportsAnalogInput: false },
  },
  {
    id: "gamecube",
    displayName: "Nintendo GameCube",
    shortLabel: "GC",
    fileExtensions: ["ciso", "dol", "elf", "gcm", "gcz", "iso", "rvz", "tgc"],
    defaultCoreId: "dolphin",
    capabilities: everything,
  },
  {
    id: "wii",
    displayName: "Nintendo Wii",
    shortLabel: "Wii",
    fileExtensions: ["dol", "elf", "iso", "rvz", "wad", "wbfs", "wia"],
    defaultCoreId: "dolphin",
    capabilities: everything,
  },
  {
    id: "genesis",
    displayName: "Sega Genesis",
    shortLabel: "GEN",
    fileExtensions: ["bin", "gen", "md", "smd"],
    defaultCoreId: "genesis-plus-gx",
    capabilities: noAnalogInputOrShoulderButtons,
  },
  {
    id: "gg",
    displayName: "Game Gear",
    shortLabel: "GG",
    fileExtensions: ["gg"],
    defaultCoreId: "genesis-plus-gx",
    capabilities: noAnalogInputOrShoulderButtons,
  },
  {
    id: "sms",
    displayName: "Master System",
    shortLabel: "SMS",
    fileExtensions: ["bms", "sms"],
    defaultCoreId: "genesis-plus-gx",
    capabilities: noAnalogInputOrShoulderButtons,
  },
  {
    id: "snes",
    displayName: "Super Nintendo",
    shortLabel: "SNES",
    fileExtensions: ["sfc", "smc"],
    defaultCoreId: "snes9x",
    capabilities: noAnalogInput,
  },
] as const;

/**
 * A new entry above widens this union, and platformTraits then fails to compile until it has a row
 * for the new id.
 */
export type PlatformId = (typeof descriptors)[number]["id"];

/** An emulator core as the runner knows it; the last two replace a default core on some machines. */
export type CoreId = (typeof descriptors)[number]["defaultCoreId"] | "panda3ds" | "play";

/** Every console, in the order in which lists and filters show them. */
export const defaultPlatformDescriptors: readonly PlatformDescriptor[] = descriptors;

/** The console that a file's extension names; null when it names none or several. */
export function resolvePlatformForFileName(
  fileName: string,
  platforms: readonly PlatformDescriptor[],
): PlatformDescriptor | null {
  // Takes what follows the last dot: "Zelda.Z64" gives "z64". A dot in a folder name alone does no
  // harm, as "old.set/game" gives "set/game", which no console lists.
  const extension = /\.([^.]*)$/.exec(fileName)?.[1]?.toLowerCase();
  // Covers both a name without a dot and one that ends in a dot, whose extension is an empty
  // string.
  if (!extension) return null;
  const matches = platforms.filter(({ fileExtensions }) => fileExtensions.includes(extension));
  // A shared extension decides nothing: "disc.chd" fits four consoles of the default table and
  // gives null. Adding an extension to a second console therefore ends its recognition for the
  // first.
  return matches.length === 1 ? (matches[0] ?? null) : null;
}
