import type { DesktopCoreGraphicsProfile } from "@retrovane/shared/settings";

const sharpnessSteps: readonly DesktopCoreGraphicsProfile[] = [
  "native",
  "balanced",
  "sharp",
  "ultra",
];

/** Settings without which a console's own input would not reach its game. */
const fixedValues: Record<string, string> = {
  desmume_pointer_type: "touch",
  melonds_touch_mode: "Touch",
};

/** `declaration` is what the core says of an option: "Label; default|other|other". */
export function chooseOptionValue(
  key: string,
  declaration: string,
  graphicsProfile: DesktopCoreGraphicsProfile,
): string {
  const values = declaration
    .slice(declaration.indexOf(";") + 1)
    .trim()
    .split("|");
  const fixed = fixedValues[key];
  if (fixed !== undefined && values.includes(fixed)) return fixed;
  // The drawing sizes of a core rise from the console's own.
  const setsDrawingSize = /(internal_resolution|resolution_scale|efb_scale)$/i.test(key);
  const step = setsDrawingSize ? sharpnessSteps.indexOf(graphicsProfile) : 0;
  return values[Math.min(Math.max(step, 0), values.length - 1)] ?? "";
}
