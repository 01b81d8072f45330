/*
 * Lays out one row: icon, label with description, value, and a control at the end. It holds no
 * state; `active` and `muted` each add a class and can stand together.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import type { Tone } from "../../../vocabulary.ts";
import { Thumbnail } from "../../atoms/Thumbnail/Thumbnail.tsx";
import { isGiven, Slot } from "../../Slot.tsx";
import styles from "./DeviceRow.module.css";

export interface DeviceRowProps extends ComponentPropsWithoutRef<"div"> {
  icon?: ReactNode;
  /**
   * Colours the frame around the icon, so it does nothing without `icon`.
   */
  iconTone?: Tone;
  label?: ReactNode;
  description?: ReactNode;
  value?: ReactNode;
  /**
   * The row adds no press handling of its own, so what the user operates goes in here.
   */
  control?: ReactNode;
  active?: boolean;
  muted?: boolean;
}

export function DeviceRow({
  icon,
  iconTone = "violet",
  label,
  description,
  value,
  control,
  active = false,
  muted = false,
  className,
  ...rest
}: DeviceRowProps) {
  return (
    <div
      className={classNames(styles.row, active && styles.active, muted && styles.muted, className)}
      {...rest}
    >
      {isGiven(icon) && (
        <Thumbnail size="sm" shape="soft" tone={iconTone}>
          {icon}
        </Thumbnail>
      )}
      <div className={styles.text}>
        <Slot className={styles.label}>{label}</Slot>
        <Slot className={styles.description}>{description}</Slot>
      </div>
      <Slot className={styles.value}>{value}</Slot>
      <Slot as="div" className={styles.control}>
        {control}
      </Slot>
    </div>
  );
}
