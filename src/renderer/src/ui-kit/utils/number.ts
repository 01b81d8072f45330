/**
 * Keeps numbers within usable limits, so that even a useless maximum or a value that is not finite
 * gives a percentage from 0 to 100.
 */
export function positiveMax(max: number, fallback = 100): number {
  return Number.isFinite(max) && max > 0 ? max : fallback;
}

export function clamp(value: number, min: number, max: number): number {
  const low = Math.min(min, max);
  // Positive infinity lands on the lower bound too, not on the upper one.
  if (!Number.isFinite(value)) return low;
  return Math.min(Math.max(value, low), Math.max(min, max));
}

export function toPercent(value: number, max = 100): number {
  const safeMax = positiveMax(max);
  return Math.round((clamp(value, 0, safeMax) / safeMax) * 100);
}
