/*
 * Combines a native range input with a ProgressBar that draws the fill. The input takes the user's
 * actions and speaks to screen readers, from which the bar is hidden. The value belongs to the
 * owner, who must pass back what onValueChange reports.
 */
import { classNames } from "../../../utils/class-names.ts";
import { type BarTone, ProgressBar } from "../ProgressBar/ProgressBar.tsx";
import styles from "./Slider.module.css";

interface SliderProps {
  "aria-label": string;
  className?: string;
  max?: number;
  min?: number;
  onValueChange: (value: number) => void;
  step?: number;
  tone?: BarTone;
  value: number;
}

export function Slider({
  className,
  max = 100,
  min = 0,
  onValueChange,
  tone,
  value,
  ...rest
}: SliderProps) {
  // The bar counts from 0, so the range is shifted: min 10, max 20 and value 15 give it 5 of 10.
  return (
    <div className={classNames(styles.slider, className)}>
      <ProgressBar size="sm" tone={tone} value={value - min} max={max - min} aria-hidden />
      <input
        type="range"
        className={styles.input}
        min={min}
        max={max}
        value={value}
        onChange={(event) => onValueChange(event.target.valueAsNumber)}
        {...rest}
      />
    </div>
  );
}
