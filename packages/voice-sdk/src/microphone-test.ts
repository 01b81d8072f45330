import { toUnitRange } from "./unit-range.ts";

const clippingLevel = 0.98;

export type VoiceInputLevelStatus = "muted" | "clipping" | "speaking" | "silent";

export function resolveVoiceInputLevelStatus(input: {
  inputLevel: number;
  muted: boolean;
  threshold: number;
}): VoiceInputLevelStatus {
  const level = toUnitRange(input.inputLevel);
  if (input.muted) return "muted";
  if (level >= clippingLevel) return "clipping";
  return level >= toUnitRange(input.threshold) ? "speaking" : "silent";
}

/** The threshold just above the noise of a room in which somebody has spoken for a while. */
export function recommendVoiceThreshold(samples: readonly number[]): number {
  if (samples.length === 0) return 0.2;
  const levels = samples.map(toUnitRange).sort((a, b) => a - b);
  const noiseFloor = levels[Math.floor(levels.length * 0.65)] ?? 0;
  return toUnitRange(Math.max(0.12, noiseFloor + 0.08));
}
