import type { AcceptedCheatTypes } from "../cheats/cheat-types.ts";
import type { PlatformId } from "./platform-catalog.ts";

/** What sets a console apart from others in the library and in play. */
export interface PlatformTraits {
  /** Of its games' cards. */
  readonly accentColor: string;
  /** The forms that its cores take, best first; codes typed by hand are of the first. */
  readonly cheatTypes: AcceptedCheatTypes;
  /** Its discs or cartridges can hold more than a gigabyte. */
  readonly hasLargeGames: boolean;
  /** So large that writing one is felt in the game: autosaves wait for its end. */
  readonly hasLargeStates: boolean;
  /** Its pictures were never meant as single pixels. */
  readonly hasSmoothPicture: boolean;
  readonly hasTouchScreen: boolean;
  /** Why it is held at the Native graphics profile on every operating system. */
  readonly nativeOnlyNotice: string | null;
  readonly playerCount: 1 | 2 | 4;
  /**
   * The shape of its screen where its frames don't have it, or have it only in one of the
   * resolutions between which its games change.
   */
  readonly screenAspectRatio: number | null;
  /** Whether several of its discs can be grouped into one game. */
  readonly supportsDiscSets: boolean;
}

const gameBoyCheatTypes: AcceptedCheatTypes = [
  "AUTODETECT",
  "GB_GAMESHARK",
  "GB_GAMEGENIE",
  "GB_VBA",
];
const dolphinNotice = "Dolphin platforms use Native until enhanced profiles are validated.";

export const platformTraits: Readonly<Record<PlatformId, PlatformTraits>> = {
  gb: {
    accentColor: "#78c850",
    cheatTypes: gameBoyCheatTypes,
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 1,
    screenAspectRatio: null,
    supportsDiscSets: false,
  },
  gbc: {
    accentColor: "#52d4ff",
    cheatTypes: gameBoyCheatTypes,
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 1,
    screenAspectRatio: null,
    supportsDiscSets: false,
  },
  gba: {
    accentColor: "#9b5cff",
    cheatTypes: [
      "AUTODETECT",
      "GBA_CODEBREAKER",
      "GBA_GAMESHARK",
      "GBA_PRO_ACTION_REPLAY",
      "GBA_VBA",
    ],
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 1,
    screenAspectRatio: null,
    supportsDiscSets: false,
  },
  nes: {
    accentColor: "#ff5fa2",
    cheatTypes: ["NES_LIBRETRO", "LIBRETRO"],
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 2,
    screenAspectRatio: null,
    supportsDiscSets: false,
  },
  n64: {
    accentColor: "#ffc44d",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: true,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 4,
    screenAspectRatio: 4 / 3,
    supportsDiscSets: false,
  },
  ds: {
    accentColor: "#9b5cff",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: false,
    hasLargeStates: true,
    hasSmoothPicture: false,
    hasTouchScreen: true,
    nativeOnlyNotice: null,
    playerCount: 1,
    screenAspectRatio: null,
    supportsDiscSets: false,
  },
  "3ds": {
    accentColor: "#ff4f72",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: true,
    hasSmoothPicture: true,
    hasTouchScreen: true,
    nativeOnlyNotice: "Nintendo 3DS uses Native until Azahar enhanced profiles are validated.",
    playerCount: 1,
    screenAspectRatio: 4 / 3,
    supportsDiscSets: false,
  },
  psp: {
    accentColor: "#49d6ff",
    cheatTypes: ["PSP_LIBRETRO", "LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: true,
    hasSmoothPicture: true,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 1,
    screenAspectRatio: 480 / 272,
    supportsDiscSets: false,
  },
  ps1: {
    accentColor: "#d9d8cf",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: false,
    hasSmoothPicture: true,
    hasTouchScreen: false,
    nativeOnlyNotice: "PlayStation uses Native until enhanced SwanStation profiles are validated.",
    playerCount: 2,
    screenAspectRatio: 4 / 3,
    supportsDiscSets: true,
  },
  ps2: {
    accentColor: "#9b5cff",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: true,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 1,
    screenAspectRatio: 640 / 448,
    supportsDiscSets: true,
  },
  dreamcast: {
    accentColor: "#ff6f4d",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: true,
    hasSmoothPicture: true,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 4,
    screenAspectRatio: 4 / 3,
    supportsDiscSets: true,
  },
  saturn: {
    accentColor: "#f6c34d",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: true,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: "Sega Saturn uses Native for software-rendered output.",
    playerCount: 2,
    screenAspectRatio: 320 / 224,
    supportsDiscSets: true,
  },
  gamecube: {
    accentColor: "#6f5cff",
    cheatTypes: ["GAMECUBE_LIBRETRO", "LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: true,
    hasSmoothPicture: true,
    hasTouchScreen: false,
    nativeOnlyNotice: dolphinNotice,
    playerCount: 4,
    screenAspectRatio: 4 / 3,
    supportsDiscSets: true,
  },
  wii: {
    accentColor: "#5fc8ff",
    cheatTypes: ["LIBRETRO"],
    hasLargeGames: true,
    hasLargeStates: true,
    hasSmoothPicture: true,
    hasTouchScreen: false,
    nativeOnlyNotice: dolphinNotice,
    playerCount: 4,
    screenAspectRatio: 4 / 3,
    supportsDiscSets: false,
  },
  genesis: {
    accentColor: "#52d4ff",
    cheatTypes: ["GENESIS_LIBRETRO", "LIBRETRO"],
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 2,
    screenAspectRatio: 320 / 224,
    supportsDiscSets: false,
  },
  gg: {
    accentColor: "#2fd07f",
    cheatTypes: ["GAME_GEAR_LIBRETRO", "LIBRETRO"],
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 1,
    screenAspectRatio: null,
    supportsDiscSets: false,
  },
  sms: {
    accentColor: "#ff335f",
    cheatTypes: ["MASTER_SYSTEM_LIBRETRO", "LIBRETRO"],
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 2,
    screenAspectRatio: null,
    supportsDiscSets: false,
  },
  snes: {
    accentColor: "#ff8d4d",
    cheatTypes: ["SNES_LIBRETRO", "LIBRETRO"],
    hasLargeGames: false,
    hasLargeStates: false,
    hasSmoothPicture: false,
    hasTouchScreen: false,
    nativeOnlyNotice: null,
    playerCount: 2,
    screenAspectRatio: 256 / 224,
    supportsDiscSets: false,
  },
};

/** Stored games may be of a console that isn't known here. */
export function supportsLibraryDiscSets(platformId: PlatformId): boolean {
  return platformTraits[platformId]?.supportsDiscSets ?? false;
}

/** False for sizes that no game of the console has, whatever a small archive unpacks to. */
export function canHoldGame(platformId: PlatformId, byteLength: number): boolean {
  return platformTraits[platformId].hasLargeGames || byteLength <= 1024 ** 3;
}
