/*
 * Draws a bar filled to the share that value has of max, with an optional row of text above it.
 * The max first goes through positiveMax, and both the percent and the ARIA range are worked out
 * from that result, so the picture and what screen readers hear rest on the same maximum.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { useId } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { clamp, positiveMax, toPercent } from "../../../utils/number.ts";
import type { ControlSize, Tone } from "../../../vocabulary.ts";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./ProgressBar.module.css";

export type BarTone = Exclude<Tone, "default" | "fire">;

interface ProgressBarProps extends ComponentPropsWithoutRef<"div"> {
  value: number;
  max?: number;
  /**
   * Also names the bar for screen readers, unless the caller passes an aria-label, which then
   * wins.
   */
  label?: ReactNode;
  meta?: ReactNode;
  tone?: BarTone;
  size?: ControlSize;
  /**
   * Puts the percent where meta would stand, so meta is not shown at the same time.
   */
  showValue?: boolean;
}

export function ProgressBar({
  value,
  max = 100,
  label,
  meta,
  tone = "violet",
  size = "md",
  showValue = false,
  className,
  "aria-label": ariaLabel = isGiven(label) ? undefined : "Progress",
  ...rest
}: ProgressBarProps) {
  const labelId = useId();
  const safeMax = positiveMax(max);
  const percent = toPercent(value, safeMax);
  const hasHead = isGiven(label) || isGiven(meta) || showValue;
  return (
    <div className={classNames(styles.progress, className)} data-tone={tone} {...rest}>
      {hasHead && (
        <div className={styles.head}>
          {isGiven(label) && (
            <span id={labelId} className={styles.label}>
              {label}
            </span>
          )}
          <Slot className={styles.meta}>{showValue ? `${percent}%` : meta}</Slot>
        </div>
      )}
      <div
        className={styles.track}
        data-size={size}
        role="progressbar"
        aria-label={ariaLabel}
        aria-labelledby={ariaLabel ? undefined : labelId}
        aria-valuemin={0}
        aria-valuemax={safeMax}
        aria-valuenow={clamp(value, 0, safeMax)}
      >
        <div className={styles.fill} style={{ width: `${percent}%` }} />
      </div>
    </div>
  );
}
