/*
 * Lets a component work with a value of its own or with one its owner gives. A given value wins,
 * and each set is reported through onChange, but stored only while none is given.
 */
import { useCallback, useState } from "react";

interface ControllableStateOptions<Value> {
  value?: Value | undefined;
  defaultValue: Value;
  onChange?: ((value: Value) => void) | undefined;
}

type SetValue<Value> = (next: Value | ((current: Value) => Value)) => void;

export function useControllableState<Value>({
  value,
  defaultValue,
  onChange,
}: ControllableStateOptions<Value>): [
  value: Value,
  setValue: SetValue<Value>,
  controlled: boolean,
] {
  const [ownValue, setOwnValue] = useState(defaultValue);
  // Null counts as a given value; only undefined hands over to the own state.
  const controlled = value !== undefined;
  const current = controlled ? value : ownValue;

  const setValue: SetValue<Value> = useCallback(
    (next) => {
      const resolved = next instanceof Function ? next(current) : next;
      // Wrapped, because React would call a function passed here instead of storing it.
      if (!controlled) setOwnValue(() => resolved);
      onChange?.(resolved);
    },
    [controlled, current, onChange],
  );

  return [current, setValue, controlled];
}
