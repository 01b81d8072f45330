import { Check, ChevronDown } from "lucide-react";
import { AnimatePresence, motion } from "motion/react";
import type { ComponentPropsWithRef, KeyboardEvent, ReactNode } from "react";
import { useCallback, useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useControllableState } from "../../../hooks/useControllableState.ts";
import { useEscapeKey } from "../../../hooks/useEscapeKey.ts";
import { useOutsideMouseDown } from "../../../hooks/useOutsideMouseDown.ts";
import { usePopupStyle } from "../../../hooks/usePopupStyle.ts";
import { popoverMotion } from "../../../motion/presets.ts";
import { useMotionPreset } from "../../../motion/useMotionTransition.ts";
import { classNames } from "../../../utils/class-names.ts";
import type { Anchor, Viewport } from "../../../utils/popup-placement.ts";
import { estimateOptionWidth, placeSelectList } from "../../../utils/popup-placement.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import { DropdownCanvas } from "../../atoms/DropdownCanvas/DropdownCanvas.tsx";
import { nextEnabledIndex, readTextLength } from "./options.ts";
import styles from "./Select.module.css";
import { useTypeAhead } from "./useTypeAhead.ts";

export interface SelectOption<Value> {
  value: Value;
  label: ReactNode;
  disabled?: boolean;
}

interface SelectProps<Value>
  extends Omit<ComponentPropsWithRef<"button">, "value" | "defaultValue" | "onChange"> {
  options: readonly SelectOption<Value>[];
  value?: Value | undefined;
  defaultValue?: Value | undefined;
  onChange?: (value: Value) => void;
  placeholder?: ReactNode;
  large?: boolean;
  size?: ControlSize;
  itemSize?: ControlSize;
  width?: number | string;
}

export function Select<Value extends string | number>({
  options,
  value,
  defaultValue,
  onChange,
  placeholder = "-",
  large = false,
  size = large ? "lg" : "sm",
  itemSize = size,
  disabled = false,
  className,
  width,
  style,
  name,
  ref,
  onClick,
  onKeyDown,
  ...rest
}: SelectProps<Value>) {
  const listId = useId();
  const wrapperRef = useRef<HTMLSpanElement>(null);
  const listRef = useRef<HTMLDivElement>(null);
  const popupRefs = useMemo(() => [wrapperRef, listRef], []);
  const [open, setOpen] = useState(false);
  const [current, setCurrent] = useControllableState<Value | undefined>({
    value,
    defaultValue,
    onChange: (next) => next !== undefined && onChange?.(next),
  });

  const isEnabled = (index: number) => options[index] !== undefined && !options[index].disabled;
  const firstEnabled = options.findIndex((option) => !option.disabled);
  const currentEnabled = options.findIndex(
    (option) => !option.disabled && option.value === current,
  );
  const selected = options.find((option) => option.value === current);
  const [highlight, setHighlight] = useState(Math.max(currentEnabled, 0));

  const optionId = (index: number) => `${listId}-option-${index}`;
  const focusTrigger = () => wrapperRef.current?.querySelector("button")?.focus();
  const highlightAndShow = (index: number) => {
    setHighlight(index);
    document.getElementById(optionId(index))?.scrollIntoView({ block: "nearest" });
  };

  const estimatedWidth = useMemo(
    () => estimateOptionWidth(Math.max(0, ...options.map(({ label }) => readTextLength(label)))),
    [options],
  );
  const place = useCallback(
    (anchor: Anchor, viewport: Viewport) => placeSelectList(anchor, viewport, estimatedWidth),
    [estimatedWidth],
  );
  const listStyle = usePopupStyle(open, wrapperRef, place);

  // Only a list that has its height can scroll to an option.
  const isPlaced = listStyle !== undefined;
  // Lists are often built anew with every render of their owner: that must not move the highlight.
  const optionsSignature = options
    .map((option) => `${option.value}${option.disabled ? "!" : ""}`)
    .join("\n");
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature stands for the options
  useLayoutEffect(() => {
    if (!open) return;
    const index = currentEnabled >= 0 ? currentEnabled : firstEnabled;
    if (index >= 0) highlightAndShow(index);
  }, [open, isPlaced, optionsSignature, current]);

  const commit = (index: number) => {
    const option = options[index];
    if (!option || option.disabled) return;
    setCurrent(option.value);
    setOpen(false);
    focusTrigger();
  };
  const nudge = (delta: 1 | -1) => {
    const next = nextEnabledIndex(options, highlight, delta);
    if (next !== undefined) highlightAndShow(next);
  };
  const typeAhead = useTypeAhead();

  const keysWhileOpen: Record<string, () => void> = {
    ArrowDown: () => nudge(1),
    ArrowUp: () => nudge(-1),
    Home: () => firstEnabled >= 0 && highlightAndShow(firstEnabled),
    End: () => {
      const last = options.findLastIndex((option) => !option.disabled);
      if (last >= 0) highlightAndShow(last);
    },
    Enter: () => commit(highlight),
    " ": () => commit(highlight),
  };
  const keysWhileClosed = ["ArrowDown", "ArrowUp", "Enter", " "];

  const onTriggerKey = (event: KeyboardEvent<HTMLButtonElement>) => {
    onKeyDown?.(event);
    if (disabled || event.defaultPrevented) return;
    if (!open) {
      if (!keysWhileClosed.includes(event.key)) return;
      event.preventDefault();
      setOpen(true);
    } else if (event.key === "Tab") {
      setOpen(false);
    } else {
      const labels = options.map((option, index) =>
        option.disabled ? "" : (document.getElementById(optionId(index))?.textContent ?? ""),
      );
      // First, since the space in "Game Boy" chooses nothing yet.
      const match = typeAhead(event, labels, highlight);
      if (match === undefined && !keysWhileOpen[event.key]) return;
      event.preventDefault();
      if (match === undefined) keysWhileOpen[event.key]?.();
      else highlightAndShow(match);
    }
  };

  const close = useCallback(() => setOpen(false), []);
  useOutsideMouseDown(popupRefs, open, close);
  useEscapeKey(open, () => {
    setOpen(false);
    focusTrigger();
  });

  const listMotion = useMotionPreset(popoverMotion);

  return (
    <span ref={wrapperRef} className={classNames(styles.select, className)} style={{ width }}>
      <button
        ref={ref}
        type="button"
        name={name}
        disabled={disabled}
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? listId : undefined}
        aria-activedescendant={open && options[highlight] ? optionId(highlight) : undefined}
        aria-disabled={disabled || undefined}
        className={classNames(styles.trigger, open && styles.open)}
        data-size={size}
        style={{ width: typeof width === "string" ? "100%" : width, ...style }}
        onClick={(event) => {
          onClick?.(event);
          if (!event.defaultPrevented) setOpen(!open);
        }}
        onKeyDown={onTriggerKey}
        {...rest}
      >
        <span className={classNames(styles.value, !selected && styles.placeholder)}>
          {selected ? selected.label : placeholder}
        </span>
        <ChevronDown className={styles.chevron} size={12} aria-hidden="true" />
      </button>
      {name && <input type="hidden" name={name} value={current ?? ""} />}
      {createPortal(
        <AnimatePresence initial={false}>
          {open && (
            <DropdownCanvas
              as={motion.div}
              ref={listRef}
              id={listId}
              role="listbox"
              aria-label={rest["aria-label"]}
              aria-labelledby={rest["aria-labelledby"]}
              tabIndex={-1}
              className={styles.list}
              data-size={itemSize}
              style={listStyle}
              // A press gives the list the focus, but the keys are the trigger's.
              onFocus={focusTrigger}
              {...listMotion}
            >
              {options.map((option, index) => (
                <button
                  key={option.value}
                  type="button"
                  role="option"
                  id={optionId(index)}
                  tabIndex={-1}
                  disabled={option.disabled}
                  aria-disabled={option.disabled || undefined}
                  aria-selected={option.value === current}
                  className={classNames(
                    styles.option,
                    index === highlight && isEnabled(index) && styles.highlighted,
                  )}
                  onMouseMove={() => isEnabled(index) && setHighlight(index)}
                  onClick={() => commit(index)}
                >
                  <span className={styles.value}>{option.label}</span>
                  {option.value === current && <Check size={12} aria-hidden="true" />}
                </button>
              ))}
            </DropdownCanvas>
          )}
        </AnimatePresence>,
        document.body,
      )}
    </span>
  );
}
