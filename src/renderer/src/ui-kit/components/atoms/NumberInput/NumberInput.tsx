/*
 * Draws a number field that keeps typed text to itself until it is finished, while a step of its
 * arrows is told at once.
 */
import type { ComponentPropsWithoutRef } from "react";
import { useEffect, useRef, useState } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { Input } from "../Input/Input.tsx";
import styles from "./NumberInput.module.css";

interface NumberInputProps
  extends Omit<ComponentPropsWithoutRef<"input">, "defaultValue" | "onChange" | "type" | "value"> {
  value: number;
  /** Hears of a number once it is finished: on Enter, on leaving the field, by its arrows. */
  onCommit: (value: number) => void;
}

export function NumberInput({
  value,
  onCommit,
  className,
  onBlur,
  onKeyDown,
  ...rest
}: NumberInputProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const commit = (text: string | null) => {
    setTyped(null);
    const number = Number.parseInt(text ?? "", 10);
    // Empty text, 0 and the present value are not told; clearing `typed` above brings the old
    // number back.
    if (number && number !== value) onCommit(number);
  };

  // The field may go while it is typed in.
  const unfinished = useRef(() => {});
  useEffect(() => {
    unfinished.current = () => commit(typed);
  });
  // The cleanup belongs to the first render, so it goes through the ref to reach the latest typed
  // text.
  useEffect(() => () => unfinished.current(), []);

  return (
    <Input
      type="number"
      className={classNames(styles.field, className)}
      value={typed ?? value}
      onChange={(event) => {
        // Browsers set inputType for typing but not for the arrows' steps.
        const isTyped = Boolean((event.nativeEvent as InputEvent).inputType);
        (isTyped ? setTyped : commit)(event.target.value);
      }}
      onBlur={(event) => {
        commit(typed);
        onBlur?.(event);
      }}
      onKeyDown={(event) => {
        if (event.key === "Enter") commit(typed);
        onKeyDown?.(event);
      }}
      {...rest}
    />
  );
}
