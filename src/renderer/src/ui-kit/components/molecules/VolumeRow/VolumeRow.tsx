/*
 * Shows a volume as a device row with its percentage and a bar. With onValueChange the bar is a
 * slider, without it a progress bar that can only be read.
 */
import { clamp, positiveMax, toPercent } from "../../../utils/number.ts";
import type { DeviceRowProps } from "../DeviceRow/DeviceRow.tsx";
import { DeviceRow } from "../DeviceRow/DeviceRow.tsx";
import type { BarTone } from "../ProgressBar/ProgressBar.tsx";
import { ProgressBar } from "../ProgressBar/ProgressBar.tsx";
import { Slider } from "../Slider/Slider.tsx";
import styles from "./VolumeRow.module.css";

interface VolumeRowProps extends Omit<DeviceRowProps, "value" | "control"> {
  value: number;
  max?: number;
  tone?: BarTone;
  onValueChange?: (value: number) => void;
}

export function VolumeRow({
  value,
  max = 100,
  tone = "violet",
  onValueChange,
  label,
  ...rest
}: VolumeRowProps) {
  const safeMax = positiveMax(max);
  // Text and bar share this clamped level, so they agree: 150 of 100 gives 100 and "100%".
  const level = clamp(value, 0, safeMax);
  // An aria-label must be a string, so a label made of elements is replaced by a general name.
  const name = typeof label === "string" ? label : "Volume";
  // The slider's step is 1 at most and shrinks for small ranges: a max of 1 gives 0.01, which
  // still leaves 100 steps.
  return (
    <DeviceRow
      label={label}
      value={`${toPercent(level, safeMax)}%`}
      control={
        <div className={styles.level}>
          {onValueChange ? (
            <Slider
              aria-label={name}
              max={safeMax}
              step={Math.min(1, safeMax / 100)}
              tone={tone}
              value={level}
              onValueChange={onValueChange}
            />
          ) : (
            <ProgressBar size="sm" tone={tone} value={level} max={safeMax} aria-label={name} />
          )}
        </div>
      }
      {...rest}
    />
  );
}
