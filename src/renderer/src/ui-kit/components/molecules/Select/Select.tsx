/*
 * Builds a select from a trigger button and a popup list. Three pieces of state work together:
 * whether the list is open, the current value, and the highlighted index, which is just a
 * candidate until it is committed. Opening puts the highlight on the current value, and arrows or
 * typed letters move it. Enter, space or a click goes through commit, which sets the value, closes
 * the list and gives the focus back. The focus stays on the trigger meanwhile, so its key handler
 * serves the list too.
 */
import { Check, ChevronDown } from "lucide-react";
import type { ComponentPropsWithRef, KeyboardEvent, ReactNode } from "react";
import { useCallback, useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useControllableState } from "../../../hooks/useControllableState.ts";
import { useOutsideMouseDown } from "../../../hooks/useOutsideMouseDown.ts";
import { usePopupStyle } from "../../../hooks/usePopupStyle.ts";
import { classNames } from "../../../utils/class-names.ts";
import type { Anchor, Viewport } from "../../../utils/popup-placement.ts";
import { estimateOptionWidth, placeSelectList } from "../../../utils/popup-placement.ts";
import { returnFocus } from "../../../utils/return-focus.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import { Popup } from "../../Popup.tsx";
import { OptionList } from "../OptionList/OptionList.tsx";
import { useOptionHighlight } from "../OptionList/useOptionHighlight.ts";
import { readTextLength } from "./read-text-length.ts";
import styles from "./Select.module.css";
import { useTypeAhead } from "./useTypeAhead.ts";

export interface SelectOption<Value> {
  /**
   * Must be unique: it is the row's key and decides which option is selected.
   */
  value: Value;
  label: ReactNode;
  disabled?: boolean;
}

interface SelectProps<Value>
  extends Omit<ComponentPropsWithRef<"button">, "value" | "defaultValue" | "onChange"> {
  options: readonly SelectOption<Value>[];
  value?: Value | null | undefined;
  defaultValue?: Value | null | undefined;
  onChange?: (value: Value) => void;
  placeholder?: ReactNode;
  /**
   * Changes just the default of size, from "sm" to "lg"; itemSize follows size unless given.
   */
  large?: boolean;
  size?: ControlSize;
  itemSize?: ControlSize;
  /**
   * A string goes on the wrapper and the button fills it: with "50%" on both, the button would
   * take a quarter. A number such as 120 is set on both.
   */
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
  // Memoised so that useOutsideMouseDown gets the same array on every render.
  const popupRefs = useMemo(() => [wrapperRef, listRef], []);
  const [open, setOpen] = useState(false);
  const [current, setCurrent] = useControllableState<Value | null | undefined>({
    value,
    defaultValue,
    // Null and undefined are held back from the caller, whereas 0 passes.
    onChange: (next) => next != null && onChange?.(next),
  });

  // Disabled options count here, so one that is current still shows its label on the trigger.
  const selected = options.find((option) => option.value === current);
  // This is -1 when the current value is unknown, missing or disabled; opening then highlights the
  // first option that can be chosen.
  const currentEnabled = options.findIndex(
    (option) => !option.disabled && option.value === current,
  );
  const highlight = useOptionHighlight(options, `${listId}-option`, Math.max(currentEnabled, 0));

  // The longest label decides the estimate; the extra 0 keeps Math.max from giving -Infinity for
  // an empty list.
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
    // Runs again when the list gets its place, and when values, disabled flags or the current
    // value change. A rebuilt but equal list gives the same signature, such as "gb", "nes!" and
    // "snes" on three lines, and leaves the highlight alone.
    if (open) highlight.moveTo(currentEnabled >= 0 ? currentEnabled : highlight.first);
  }, [open, isPlaced, optionsSignature, current]);

  const close = useCallback(() => setOpen(false), []);
  // Used for a choice and for Escape. An outside click calls close instead, which does not pull
  // the focus back to the trigger.
  const closeToTrigger = () => {
    close();
    returnFocus(wrapperRef.current?.querySelector("button"));
  };
  const commit = (index: number) => {
    const option = options[index];
    // Also covers an index without an option, as with an empty list; the list then stays open.
    if (!option || option.disabled) return;
    setCurrent(option.value);
    closeToTrigger();
  };
  useOutsideMouseDown(popupRefs, open, close);

  const typeAhead = useTypeAhead();
  const keysWhileOpen: Record<string, () => void> = {
    ArrowDown: () => highlight.moveBy(1),
    ArrowUp: () => highlight.moveBy(-1),
    Home: () => highlight.moveTo(highlight.first),
    // The search gives -1 when nothing can be chosen, an index that commit refuses.
    End: () => highlight.moveTo(options.findLastIndex((option) => !option.disabled)),
    Enter: () => commit(highlight.index),
    " ": () => commit(highlight.index),
  };
  const keysWhileClosed = ["ArrowDown", "ArrowUp", "Enter", " "];

  const onTriggerKey = (event: KeyboardEvent<HTMLButtonElement>) => {
    onKeyDown?.(event);
    if (disabled || event.defaultPrevented) return;
    if (!open) {
      // Other keys, letters among them, neither open a closed list nor change its value.
      if (!keysWhileClosed.includes(event.key)) return;
      event.preventDefault();
      setOpen(true);
    } else if (event.key === "Tab") {
      // Without preventDefault, Tab still moves the focus on; the highlighted option is not
      // chosen.
      setOpen(false);
    } else {
      // Labels may be any node, so their text is read from the drawn rows by id. The empty string
      // keeps disabled options from matching, as the typed text has at least one character.
      const labels = options.map((option, index) =>
        option.disabled
          ? ""
          : (document.getElementById(highlight.optionId(index))?.textContent ?? ""),
      );
      // First, since the space in "Game Boy" chooses nothing yet.
      const match = typeAhead(event, labels, highlight.index);
      if (match === undefined && !keysWhileOpen[event.key]) return;
      event.preventDefault();
      if (match === undefined) keysWhileOpen[event.key]?.();
      else highlight.moveTo(match);
    }
  };

  const hasHighlight = options[highlight.index] !== undefined;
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
        aria-activedescendant={
          open && hasHighlight ? highlight.optionId(highlight.index) : undefined
        }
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
      <Popup
        open={open}
        ref={listRef}
        onEscape={closeToTrigger}
        id={listId}
        role="listbox"
        aria-label={rest["aria-label"]}
        aria-labelledby={rest["aria-labelledby"]}
        tabIndex={-1}
        className={styles.list}
        data-size={itemSize}
        style={listStyle}
        // The keys are the trigger's, so it keeps the focus.
        onMouseDown={(event) => event.preventDefault()}
      >
        <OptionList
          options={options}
          highlight={highlight}
          getKey={(option) => option.value}
          isSelected={(option) => option.value === current}
          onChoose={commit}
        >
          {(option) => (
            <>
              <span className={styles.value}>{option.label}</span>
              {option.value === current && <Check size={12} aria-hidden="true" />}
            </>
          )}
        </OptionList>
      </Popup>
    </span>
  );
}
