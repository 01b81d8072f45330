/**
 * Holds the timings and the states between which motion elements play. Durations, in seconds, and
 * curves are joined into transitions, which the presets carry inside their states, so changing one
 * duration reaches every preset built on it. What leaves is quicker than what enters: 0.14 against
 * 0.2 or 0.28.
 */
export const motionDurations = { instant: 0.08, fast: 0.14, base: 0.2, slow: 0.28 };

/**
 * The two control points of a cubic Bézier curve as x1, y1, x2, y2. Without the casts below, the
 * arrays would widen to number[].
 */
type Curve = [number, number, number, number];

export const motionEase = {
  standard: [0.2, 0.8, 0.2, 1] as Curve,
  crisp: [0.16, 1, 0.3, 1] as Curve,
  soft: [0.22, 1, 0.36, 1] as Curve,
};

export const motionTransition = {
  fast: { duration: motionDurations.fast, ease: motionEase.standard },
  base: { duration: motionDurations.base, ease: motionEase.crisp },
  soft: { duration: motionDurations.slow, ease: motionEase.soft },
};

export const reducedMotionTransition = { duration: 0.01 };

const { fast, base, soft } = motionTransition;

export const popoverMotion = {
  initial: { opacity: 0, y: -4, scale: 0.98 },
  animate: { opacity: 1, y: 0, scale: 1, transition: base },
  exit: { opacity: 0, y: -3, scale: 0.98, transition: fast },
};

/**
 * Starts fully opaque, so a new message only moves and grows into place.
 */
export const messageMotion = {
  initial: { opacity: 1, y: 5, scale: 0.99 },
  animate: { opacity: 1, y: 0, scale: 1, transition: base },
};

export const pauseOverlayMotion = {
  initial: { opacity: 0 },
  animate: { opacity: 1, transition: base },
  exit: { opacity: 0, transition: fast },
};

export const pauseCardMotion = {
  initial: { opacity: 0, y: 6, scale: 0.96 },
  animate: { opacity: 1, y: 0, scale: 1, transition: soft },
  exit: { opacity: 0, y: 4, scale: 0.98, transition: fast },
};

export const voiceIndicatorMotion = {
  initial: { opacity: 0, width: 0, scale: 0.9 },
  animate: { opacity: 1, width: "auto", scale: 1, transition: base },
  exit: { opacity: 0, width: 0, scale: 0.9, transition: fast },
};
