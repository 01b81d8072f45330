import { type PlatformId, platformTraits } from "../platform/index.ts";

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

export type AcceptedCheatTypes = readonly [CheatType, ...CheatType[]];

/** The forms that a console's cores take, best first; codes typed by hand are of the first. */
export function getSupportedCheatTypes(platformId: PlatformId): AcceptedCheatTypes {
  return platformTraits[platformId].cheatTypes;
}
