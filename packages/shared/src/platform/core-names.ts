import type { CoreId } from "./platform-catalog.ts";

/** As their makers write them. */
export const coreNames: Record<CoreId, string> = {
  azahar: "Azahar",
  desmume: "DeSmuME",
  dolphin: "Dolphin",
  fceumm: "FCEUmm",
  flycast: "Flycast",
  "genesis-plus-gx": "Genesis Plus GX",
  "mednafen-saturn": "Beetle Saturn",
  mgba: "mGBA",
  "mupen64plus-next": "Mupen64Plus Next",
  panda3ds: "Panda3DS",
  pcsx2: "PCSX2",
  play: "Play!",
  ppsspp: "PPSSPP",
  snes9x: "SNES9x",
  swanstation: "SwanStation",
};
