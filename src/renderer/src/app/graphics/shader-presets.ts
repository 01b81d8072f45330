/*
 * Holds the wording and drawing hints of each shader preset and joins them with the shared list of
 * ids into one catalog, built once when the module loads. Lookups search that catalog and hand out
 * its own objects, so the same id gives the same object each time.
 */
import { type DesktopShaderPresetId, desktopShaderPresetIds } from "@retrovane/shared/settings";

export interface DesktopShaderPresetDescriptor {
  /**
   * Also part of the shortcut action's name: resolveShaderPresetShortcutAction turns
   * "setShaderDimCrt" into "dimCrt", so an id can't be renamed without its action.
   */
  id: DesktopShaderPresetId;
  label: string;
  /**
   * A briefer form of the label, such as "Scanlines" for "CRT scanlines"; it may equal the label
   * where that is short already, as with "Dim CRT".
   */
  shortLabel: string;
  description: string;
  /**
   * A rough class and not a measurement. The presets marked medium are those described with bloom,
   * glow, or drift and noise; plain colour changes and grids are low.
   */
  renderCost: "low" | "medium";
  /**
   * How the frame is sampled when scaled: "nearest" takes the closest pixel and keeps edges hard,
   * "linear" blends neighbouring pixels. The soft, glowing and analog looks use linear, while
   * "off" and the sharp ones would blur with it.
   */
  textureFilter: "nearest" | "linear";
}

/**
 * The key is the id, which is why the entries leave it out and can't contradict it. Because of the
 * Record type, an id added to the shared list fails to compile until it is described here. The
 * order of the entries has no effect on the catalog, which follows the shared list.
 */
const descriptors: Record<DesktopShaderPresetId, Omit<DesktopShaderPresetDescriptor, "id">> = {
  off: {
    label: "Off",
    shortLabel: "Off",
    description: "Use the emulator frame exactly as rendered.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  sharpPixels: {
    label: "Sharp pixels",
    shortLabel: "Sharp",
    description: "Crisp pixel edges with no extra styling.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  softPixels: {
    label: "Soft pixels",
    shortLabel: "Soft",
    description: "Light smoothing for scaled 2D and 3D output.",
    renderCost: "low",
    textureFilter: "linear",
  },
  highContrastPixels: {
    label: "High contrast pixels",
    shortLabel: "Contrast",
    description: "Sharper light and dark areas without added saturation.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  colorBoost: {
    label: "Color boost",
    shortLabel: "Boost",
    description: "Higher saturation and contrast without scanlines.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  posterized: {
    label: "Posterized",
    shortLabel: "Poster",
    description: "Reduced color levels for bold thumbnails and clips.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  warmRetroTv: {
    label: "Warm retro TV",
    shortLabel: "Warm TV",
    description: "Warmer color temperature and softer contrast.",
    renderCost: "low",
    textureFilter: "linear",
  },
  nightMode: {
    label: "Night mode",
    shortLabel: "Night",
    description: "Reduced brightness and blue output for late play.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  crtScanlines: {
    label: "CRT scanlines",
    shortLabel: "Scanlines",
    description: "Classic scanline pass with subtle contrast.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  dimCrt: {
    label: "Dim CRT",
    shortLabel: "Dim CRT",
    description: "Darker CRT scanlines for moodier late-night footage.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  crtGlow: {
    label: "CRT glow",
    shortLabel: "CRT glow",
    description: "Scanlines, soft bloom, and edge falloff.",
    renderCost: "medium",
    textureFilter: "linear",
  },
  fadedArcade: {
    label: "Faded arcade",
    shortLabel: "Faded",
    description: "Softer contrast, slight color bleed, and gentle glow.",
    renderCost: "medium",
    textureFilter: "linear",
  },
  vhsLite: {
    label: "VHS-lite",
    shortLabel: "VHS-lite",
    description: "Subtle analog softness, line drift, and tape noise.",
    renderCost: "medium",
    textureFilter: "linear",
  },
  lcdHandheld: {
    label: "LCD handheld",
    shortLabel: "LCD",
    description: "Fine handheld screen grid with gentle desaturation.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  softHandheld: {
    label: "Soft handheld",
    shortLabel: "Soft LCD",
    description: "A gentler LCD grid for handheld systems.",
    renderCost: "low",
    textureFilter: "linear",
  },
  gameBoyGreen: {
    label: "Game Boy green",
    shortLabel: "GB green",
    description: "Four-tone green handheld palette.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  amberMonochrome: {
    label: "Amber monochrome",
    shortLabel: "Amber",
    description: "Warm amber monitor tones for classic capture styling.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  coolBlueMonochrome: {
    label: "Cool blue monochrome",
    shortLabel: "Blue mono",
    description: "Cool blue grayscale for stylized handheld footage.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  blackAndWhite: {
    label: "Black and white",
    shortLabel: "B&W",
    description: "Monochrome output for handheld and classic footage.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  warmBlackAndWhite: {
    label: "Warm black and white",
    shortLabel: "Warm B&W",
    description: "Monochrome output with a light sepia warmth.",
    renderCost: "low",
    textureFilter: "nearest",
  },
};

/** The looks that a game can be drawn with, in the order of every list. */
export const desktopShaderPresetDescriptors: readonly DesktopShaderPresetDescriptor[] =
  desktopShaderPresetIds.map((id) => ({ id, ...descriptors[id] }));

/** An id that the catalog lacks counts as "off", its first entry. */
export function resolveDesktopShaderPresetDescriptor(presetId: string) {
  // The fallback is taken by position and not by name, so it holds only as long as "off" stays
  // first in the shared id list.
  const [off] = desktopShaderPresetDescriptors;
  // The parameter is a plain string, so stored or outside values can be passed without a check.
  // The comparison is exact: "crtGlow" is found, while "CrtGlow" ends up with the fallback.
  const descriptor = desktopShaderPresetDescriptors.find(({ id }) => id === presetId) ?? off;
  // Reached only if the shared id list is empty, since otherwise the first entry exists. It also
  // narrows the type, so callers get a descriptor that is never undefined.
  if (!descriptor) throw new Error("Shader preset descriptors are not configured.");
  return descriptor;
}
