/*
 * Draws a group of icon buttons of which the one matching the value is shown as pressed. The
 * choice belongs to the caller: a click only reports the option's value.
 */
import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Button } from "../../atoms/Button/Button.tsx";
import styles from "./ViewToggle.module.css";

/**
 * The div's own onChange takes an event, so it is left out to make room for one that takes the
 * value.
 */
interface ViewToggleProps<Value extends string>
  extends Omit<ComponentPropsWithoutRef<"div">, "onChange"> {
  /**
   * Values serve as React keys too, so they must be unique.
   */
  options: readonly { value: Value; icon: ReactNode; label: string }[];
  value: Value;
  onChange: (value: Value) => void;
}

/**
 * A click on the option already active is reported as well.
 */
export function ViewToggle<Value extends string>({
  options,
  value,
  onChange,
  className,
  ...rest
}: ViewToggleProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields of a form
    <div role="group" className={classNames(styles.group, className)} {...rest}>
      {options.map((option) => (
        <Button
          key={option.value}
          variant="icon"
          aria-label={option.label}
          active={option.value === value}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
        >
          {option.icon}
        </Button>
      ))}
    </div>
  );
}
