/*
 * Draws a switch as a button whose state belongs to the caller: a click only reports the opposite
 * of `on`, and nothing changes until `on` is passed anew.
 */
import type { ComponentPropsWithRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import styles from "./Toggle.module.css";

interface ToggleProps extends Omit<ComponentPropsWithRef<"button">, "onChange"> {
  on: boolean;
  onChange?: (on: boolean) => void;
}

export function Toggle({ on, onChange, onClick, className, ...rest }: ToggleProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={on}
      className={classNames(styles.toggle, className)}
      onClick={(event) => {
        onClick?.(event);
        // A caller's onClick can call preventDefault to keep the change from being reported.
        if (!event.defaultPrevented) onChange?.(!on);
      }}
      {...rest}
    >
      <span className={styles.knob} />
    </button>
  );
}
