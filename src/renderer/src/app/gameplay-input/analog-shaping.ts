/*
 * Turns one axis of a pad into the push it gives an emulated stick. The response (deadzone,
 * curves, scales, boost) is resolved from the target first, with missing or non-finite values
 * replaced and the rest clamped. Then the axis and its partner are read as a point, whose distance
 * from the centre is shaped and split back onto this axis. An axis without a partner, or a raw
 * target, skips that geometry. Nothing is kept between calls.
 */
import {
  defaultAxisDeadzone,
  type EmulatorAnalogTarget,
  type InputBindingSource,
  maximumDeadzone,
} from "@retrovane/shared/input";
import { clamp } from "../../ui-kit/index.ts";

export type AxisSource = Extract<InputBindingSource, { kind: "gamepadAxis" }>;

const minimumAnalogCurve = 0.25;
const maximumAnalogCurve = 4;
/**
 * At 45° an axis gets 1/√2 of the distance; a boost of √2 - 1 multiplies it by √2 and cancels just
 * that.
 */
const maximumDiagonalBoost = Math.SQRT2 - 1;

/** The axis that completes a stick. */
const stickPartnerAxes = [1, 0, 3, 2];

/**
 * What an axis of a pad gives to an emulated stick: the stick's direction is kept, its distance from
 * the centre follows the console's feel. Undefined where the axis gives nothing.
 */
export function readShapedGamepadAxisAnalogContribution(
  source: AxisSource,
  target: EmulatorAnalogTarget,
  axes: readonly number[],
  readerDeadzone: number,
): number | undefined {
  const response = resolveResponse(target, readerDeadzone);
  const own = readAxis(axes, source.axisIndex);
  const toward = own * source.direction;
  const partnerAxis = stickPartnerAxes[source.axisIndex];
  if (toward <= 0) return undefined;
  if (partnerAxis === undefined || isRaw(target)) {
    return contribute(target, shape(toward, response.deadzone, response.curve, response.scale));
  }

  const other = Math.abs(readAxis(axes, partnerAxis));
  const isCardinal = other <= response.deadzone;
  // Without a threshold in the target the limit is infinite, so nothing snaps.
  if (isCardinal && toward >= response.snapThreshold) {
    return contribute(target, response.cardinalScale);
  }
  // `toward` is above zero here, so neither `radius` nor `larger` can be a zero divisor.
  const radius = Math.hypot(own, other);
  const magnitude = isCardinal
    ? shape(radius, response.deadzone, response.cardinalCurve, response.cardinalScale)
    : shape(radius, response.deadzone, response.curve, response.scale);
  const [smaller, larger] = toward < other ? [toward, other] : [other, toward];
  const compensation = 1 + response.diagonalBoost * (smaller / larger);
  return contribute(target, (toward / radius) * magnitude * compensation);
}

function contribute({ direction }: EmulatorAnalogTarget, magnitude: number): number | undefined {
  // The sign is the target's direction, not the source's, so an axis pushed left may drive a stick
  // right.
  return magnitude > 0 ? direction * Math.min(1, magnitude) : undefined;
}

function resolveResponse(target: EmulatorAnalogTarget, readerDeadzone: number) {
  const curve = finiteOr(target.analogCurve, 1, minimumAnalogCurve, maximumAnalogCurve);
  const scale = finiteOr(target.analogScale, 1, 0, 1);
  return {
    cardinalCurve: finiteOr(
      target.analogCardinalCurve,
      curve,
      minimumAnalogCurve,
      maximumAnalogCurve,
    ),
    cardinalScale: finiteOr(target.analogCardinalScale, scale, 0, 1),
    curve,
    deadzone: finiteOr(
      target.analogDeadzone ?? readerDeadzone,
      defaultAxisDeadzone,
      0,
      maximumDeadzone,
    ),
    diagonalBoost: finiteOr(target.analogDiagonalBoost, 0, 0, maximumDiagonalBoost),
    scale,
    snapThreshold:
      target.analogCardinalSnapThreshold === undefined
        ? Number.POSITIVE_INFINITY
        : finiteOr(target.analogCardinalSnapThreshold, 1, 0, 1),
  };
}

/** A target that asks for the axis as it is; one without a deadzone of its own doesn't. */
function isRaw(target: EmulatorAnalogTarget): boolean {
  const { analogCardinalCurve, analogCardinalSnapThreshold, analogCurve, analogScale } = target;
  // A curve or scale of 1 changes nothing, so it counts as unset.
  return (
    target.analogDeadzone === 0 &&
    [analogCardinalCurve, analogCardinalSnapThreshold, analogCurve, analogScale].every(
      (value) => value === undefined || value === 1,
    )
  );
}

function shape(magnitude: number, deadzone: number, curve: number, scale: number): number {
  // Subtracting the deadzone lets the output start from 0 at its edge instead of jumping: 0.5 with
  // a deadzone of 0.18 gives 0.39 before curve and scale. The clamp catches corners, where the
  // radius reaches 1.41.
  if (magnitude <= deadzone) return 0;
  return clamp((magnitude - deadzone) / (1 - deadzone), 0, 1) ** curve * scale;
}

function readAxis(axes: readonly number[], index: number): number {
  return finiteOr(axes[index], 0, -1, 1);
}

function finiteOr(value: number | undefined, fallback: number, least: number, most: number) {
  // The fallback is clamped, too.
  return clamp(value !== undefined && Number.isFinite(value) ? value : fallback, least, most);
}
