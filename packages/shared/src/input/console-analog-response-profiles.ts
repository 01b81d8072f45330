/** How a console's stick answers to the travel of the physical one. */
export interface ConsoleAnalogResponseProfile {
  /**
   * profile() sets this to 0.08 for each console here.
   */
  analogDeadzone: number;
  analogCurve: number;
  analogScale: number;
  /** What a key or button produces on the stick. */
  digitalMagnitude: number;
  /** Extra gain on diagonal pushes. */
  analogDiagonalBoost?: number;
}

/**
 * The scale serves twice: profile(1.35, 0.9) also sets digitalMagnitude to 0.9.
 */
function profile(
  analogCurve: number,
  analogScale: number,
  analogDiagonalBoost?: number,
): ConsoleAnalogResponseProfile {
  // Without a boost the key is left out, not set to undefined, so spreading this profile over
  // another can't wipe a boost there.
  return {
    analogCurve,
    analogDeadzone: 0.08,
    ...(analogDiagonalBoost === undefined ? {} : { analogDiagonalBoost }),
    analogScale,
    digitalMagnitude: analogScale,
  };
}

/**
 * About 0.414. Added to 1 it gives √2, the factor that brings the 0.707 per axis of a round
 * stick's full diagonal up to 1.
 */
const fullDiagonal = Math.SQRT2 - 1;

export const nintendo64VerticalAnalogResponseProfile = profile(1.35, 0.9);
export const nintendo64HorizontalAnalogResponseProfile = profile(1.55, 0.9);
export const threeDimensionalVerticalAnalogResponseProfile = profile(1.35, 0.88);
export const threeDimensionalHorizontalAnalogResponseProfile = profile(1.75, 0.72);
/**
 * Curve and scale are 1 here, but the deadzone of 0.08 remains.
 */
export const nintendo3dsAnalogResponseProfile = profile(1, 1);
export const playStationVerticalAnalogResponseProfile = profile(1.35, 0.88);
export const playStationHorizontalAnalogResponseProfile = profile(1.75, 0.72);
export const playStationPortableVerticalAnalogResponseProfile = profile(1.35, 0.88, fullDiagonal);
export const playStationPortableHorizontalAnalogResponseProfile = profile(1.15, 0.82, fullDiagonal);
export const gameCubeMainStickAnalogResponseProfile = profile(1.55, 0.66, 0.3);
export const gameCubeMainStickHorizontalAnalogResponseProfile = profile(1.55, 0.66, 0.3);
export const gameCubeCStickAnalogResponseProfile = profile(1.75, 0.68, 0.3);
