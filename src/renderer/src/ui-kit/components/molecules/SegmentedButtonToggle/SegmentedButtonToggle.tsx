/*
 * Shows a group of buttons in which the one matching value is pressed. It keeps no state: a click
 * reports the option's value, and the pressed button changes once the owner passes the new value
 * back.
 */
import type { ReactNode } from "react";
import { Button } from "../../atoms/Button/Button.tsx";
import styles from "./SegmentedButtonToggle.module.css";

interface SegmentedButtonToggleProps<Value extends string> {
  ariaLabel: string;
  /**
   * Each value is also the React key, so it must be unique.
   */
  options: readonly { value: Value; label: ReactNode; icon?: ReactNode }[];
  value: Value;
  /**
   * Also called by a click on the option already pressed.
   */
  onChange: (value: Value) => void;
}

export function SegmentedButtonToggle<Value extends string>({
  ariaLabel,
  options,
  value,
  onChange,
}: SegmentedButtonToggleProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields of a form
    <div role="group" aria-label={ariaLabel} className={styles.group}>
      {options.map((option) => (
        <Button
          key={option.value}
          active={option.value === value}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
        >
          {option.icon}
          {option.label}
        </Button>
      ))}
    </div>
  );
}
