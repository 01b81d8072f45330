import type { PlatformId } from "../platform/index.ts";

/** The forms in which cheat codes are written. */
export const catalogVariantTypes = [
  "AUTODETECT",
  "GBA_CODEBREAKER",
  "GBA_GAMESHARK",
  "GBA_PRO_ACTION_REPLAY",
  "GBA_VBA",
  "GB_GAMESHARK",
  "GB_GAMEGENIE",
  "GB_VBA",
  "GENESIS_LIBRETRO",
  "GAMECUBE_LIBRETRO",
  "GAME_GEAR_LIBRETRO",
  "MASTER_SYSTEM_LIBRETRO",
  "NES_LIBRETRO",
  "SNES_LIBRETRO",
  "PSP_LIBRETRO",
  "LIBRETRO",
] as const;
export type CheatType = (typeof catalogVariantTypes)[number];

type AcceptedCheatTypes = readonly [CheatType, ...CheatType[]];

const gameBoyTypes: AcceptedCheatTypes = ["AUTODETECT", "GB_GAMESHARK", "GB_GAMEGENIE", "GB_VBA"];

const supportedCheatTypesByPlatform: Partial<Record<PlatformId, AcceptedCheatTypes>> = {
  gba: ["AUTODETECT", "GBA_CODEBREAKER", "GBA_GAMESHARK", "GBA_PRO_ACTION_REPLAY", "GBA_VBA"],
  gb: gameBoyTypes,
  gbc: gameBoyTypes,
  gamecube: ["GAMECUBE_LIBRETRO", "LIBRETRO"],
  genesis: ["GENESIS_LIBRETRO", "LIBRETRO"],
  gg: ["GAME_GEAR_LIBRETRO", "LIBRETRO"],
  sms: ["MASTER_SYSTEM_LIBRETRO", "LIBRETRO"],
  nes: ["NES_LIBRETRO", "LIBRETRO"],
  snes: ["SNES_LIBRETRO", "LIBRETRO"],
  psp: ["PSP_LIBRETRO", "LIBRETRO"],
};

/** The forms that a console's cores take, best first; codes typed by hand are of the first. */
export function getSupportedCheatTypes(platformId: PlatformId): AcceptedCheatTypes {
  return supportedCheatTypesByPlatform[platformId] ?? ["LIBRETRO"];
}
