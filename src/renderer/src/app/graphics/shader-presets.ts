import type { DesktopShaderPresetId } from "@retrovane/shared/settings";

export interface DesktopShaderPresetDescriptor {
  id: DesktopShaderPresetId;
  label: string;
  shortLabel: string;
  description: string;
  renderCost: "low" | "medium";
  textureFilter: "nearest" | "linear";
}

/** The looks that a game can be drawn with, in the order of every list. */
export const desktopShaderPresetDescriptors: readonly DesktopShaderPresetDescriptor[] = [
  {
    id: "off",
    label: "Off",
    shortLabel: "Off",
    description: "Use the emulator frame exactly as rendered.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "sharpPixels",
    label: "Sharp pixels",
    shortLabel: "Sharp",
    description: "Crisp pixel edges with no extra styling.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "softPixels",
    label: "Soft pixels",
    shortLabel: "Soft",
    description: "Light smoothing for scaled 2D and 3D output.",
    renderCost: "low",
    textureFilter: "linear",
  },
  {
    id: "highContrastPixels",
    label: "High contrast pixels",
    shortLabel: "Contrast",
    description: "Sharper light and dark areas without added saturation.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "colorBoost",
    label: "Color boost",
    shortLabel: "Boost",
    description: "Higher saturation and contrast without scanlines.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "posterized",
    label: "Posterized",
    shortLabel: "Poster",
    description: "Reduced color levels for bold thumbnails and clips.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "warmRetroTv",
    label: "Warm retro TV",
    shortLabel: "Warm TV",
    description: "Warmer color temperature and softer contrast.",
    renderCost: "low",
    textureFilter: "linear",
  },
  {
    id: "nightMode",
    label: "Night mode",
    shortLabel: "Night",
    description: "Reduced brightness and blue output for late play.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "crtScanlines",
    label: "CRT scanlines",
    shortLabel: "Scanlines",
    description: "Classic scanline pass with subtle contrast.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "dimCrt",
    label: "Dim CRT",
    shortLabel: "Dim CRT",
    description: "Darker CRT scanlines for moodier late-night footage.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "crtGlow",
    label: "CRT glow",
    shortLabel: "CRT glow",
    description: "Scanlines, soft bloom, and edge falloff.",
    renderCost: "medium",
    textureFilter: "linear",
  },
  {
    id: "fadedArcade",
    label: "Faded arcade",
    shortLabel: "Faded",
    description: "Softer contrast, slight color bleed, and gentle glow.",
    renderCost: "medium",
    textureFilter: "linear",
  },
  {
    id: "vhsLite",
    label: "VHS-lite",
    shortLabel: "VHS-lite",
    description: "Subtle analog softness, line drift, and tape noise.",
    renderCost: "medium",
    textureFilter: "linear",
  },
  {
    id: "lcdHandheld",
    label: "LCD handheld",
    shortLabel: "LCD",
    description: "Fine handheld screen grid with gentle desaturation.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "softHandheld",
    label: "Soft handheld",
    shortLabel: "Soft LCD",
    description: "A gentler LCD grid for handheld systems.",
    renderCost: "low",
    textureFilter: "linear",
  },
  {
    id: "gameBoyGreen",
    label: "Game Boy green",
    shortLabel: "GB green",
    description: "Four-tone green handheld palette.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "amberMonochrome",
    label: "Amber monochrome",
    shortLabel: "Amber",
    description: "Warm amber monitor tones for classic capture styling.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "coolBlueMonochrome",
    label: "Cool blue monochrome",
    shortLabel: "Blue mono",
    description: "Cool blue grayscale for stylized handheld footage.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "blackAndWhite",
    label: "Black and white",
    shortLabel: "B&W",
    description: "Monochrome output for handheld and classic footage.",
    renderCost: "low",
    textureFilter: "nearest",
  },
  {
    id: "warmBlackAndWhite",
    label: "Warm black and white",
    shortLabel: "Warm B&W",
    description: "Monochrome output with a light sepia warmth.",
    renderCost: "low",
    textureFilter: "nearest",
  },
];

/** An id that the catalog lacks counts as "off", its first entry. */
export function resolveDesktopShaderPresetDescriptor(presetId: string) {
  const [off] = desktopShaderPresetDescriptors;
  const descriptor = desktopShaderPresetDescriptors.find(({ id }) => id === presetId) ?? off;
  if (!descriptor) throw new Error("Shader preset descriptors are not configured.");
  return descriptor;
}
