/*
 * Draws options as buttons outside the Tab order. Mouse moves set the shared highlight and a click
 * reports the index; the ids from `optionId` let the owner refer to a row while it keeps the
 * focus.
 */
import type { ReactNode } from "react";
import styles from "./OptionList.module.css";
import type { OptionHighlight } from "./useOptionHighlight.ts";

interface OptionListProps<Option> {
  options: readonly Option[];
  highlight: OptionHighlight;
  /**
   * Must differ for each option, as React tells the rows apart by it.
   */
  getKey(option: Option): string | number;
  isSelected(option: Option, index: number): boolean;
  onChoose(index: number): void;
  children(option: Option, index: number): ReactNode;
}

/** The rows of a list from which one is chosen; its owner has the focus and takes the keys. */
export function OptionList<Option extends { disabled?: boolean }>({
  options,
  highlight,
  getKey,
  isSelected,
  onChoose,
  children,
}: OptionListProps<Option>) {
  // The highlight may start on a disabled option, so `data-highlighted` checks for that too.
  return options.map((option, index) => (
    <button
      key={getKey(option)}
      type="button"
      role="option"
      id={highlight.optionId(index)}
      tabIndex={-1}
      disabled={option.disabled}
      aria-disabled={option.disabled || undefined}
      aria-selected={isSelected(option, index)}
      className={styles.option}
      data-highlighted={(index === highlight.index && !option.disabled) || undefined}
      onMouseMove={() => highlight.setIndex(index)}
      onClick={() => onChoose(index)}
    >
      {children(option, index)}
    </button>
  ));
}
