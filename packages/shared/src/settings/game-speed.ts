import { isMemberOf } from "../is-member-of.ts";

/** In the order in which the speed shortcut steps through them. */
export const desktopGameSpeeds = ["0.5x", "1x", "1.5x", "2x"] as const;
export type DesktopGameSpeed = (typeof desktopGameSpeeds)[number];
export const isDesktopGameSpeed = isMemberOf(desktopGameSpeeds);

export const defaultDesktopGameSpeed: DesktopGameSpeed = "1x";

const ratioBySpeed: Record<DesktopGameSpeed, number> = {
  "0.5x": 0.5,
  "1x": 1,
  "1.5x": 1.5,
  "2x": 2,
};

/** The playback speed that the runner takes. */
export function getDesktopGameSpeedRatio(speed: DesktopGameSpeed): number {
  return ratioBySpeed[speed];
}

/** Speeds as older versions stored them; 1.25x is no longer offered. */
const speedByLegacyText = new Map<unknown, DesktopGameSpeed>([
  [".5x", "0.5x"],
  ["0-5x", "0.5x"],
  ["1-25x", "1x"],
  ["1.25x", "1x"],
  ["1-5x", "1.5x"],
]);

export function normalizeDesktopGameSpeed(value: unknown): DesktopGameSpeed {
  if (isDesktopGameSpeed(value)) return value;
  return speedByLegacyText.get(value) ?? defaultDesktopGameSpeed;
}
