import { Search as SearchIcon } from "lucide-react";
import { AnimatePresence, motion } from "motion/react";
import type { ComponentPropsWithRef, KeyboardEvent, ReactNode } from "react";
import { useCallback, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useControllableState } from "../../../hooks/useControllableState.ts";
import { usePopupStyle } from "../../../hooks/usePopupStyle.ts";
import { popoverMotion } from "../../../motion/presets.ts";
import { useMotionPreset } from "../../../motion/useMotionTransition.ts";
import { classNames } from "../../../utils/class-names.ts";
import type { Anchor, Viewport } from "../../../utils/popup-placement.ts";
import { placeSearchResults } from "../../../utils/popup-placement.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import { DropdownCanvas } from "../../atoms/DropdownCanvas/DropdownCanvas.tsx";
import { Input } from "../../atoms/Input/Input.tsx";
import { isGiven } from "../../Slot.tsx";
import styles from "./Search.module.css";
import { SearchResultContent } from "./SearchResultContent.tsx";

export interface SearchResult {
  id: string;
  title: ReactNode;
  subtitle?: ReactNode;
  meta?: ReactNode;
  right?: ReactNode;
  icon?: ReactNode;
  imageSrc?: string | undefined;
  imageAlt?: string | undefined;
  disabled?: boolean;
}

export interface SearchResultState {
  index: number;
  highlighted: boolean;
  selected: boolean;
}

interface SearchProps<Result extends SearchResult>
  extends Omit<ComponentPropsWithRef<"input">, "results"> {
  results?: readonly Result[];
  resultsLabel?: ReactNode;
  loading?: boolean;
  loadingText?: ReactNode;
  emptyText?: ReactNode;
  resultSize?: ControlSize;
  maxResultsHeight?: number;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  openOnFocus?: boolean;
  onResultSelect?: (result: Result, index: number) => void;
  renderResult?: (result: Result, state: SearchResultState) => ReactNode;
  icon?: ReactNode;
  wrapperClassName?: string;
}

const noResults: never[] = [];

export function Search<Result extends SearchResult = SearchResult>({
  results = noResults,
  resultsLabel = "Results",
  loading = false,
  loadingText = "Searching",
  emptyText,
  resultSize = "md",
  maxResultsHeight = 320,
  open: controlledOpen,
  onOpenChange,
  openOnFocus = true,
  onResultSelect,
  renderResult,
  icon = <SearchIcon size={14} aria-hidden="true" />,
  value,
  defaultValue,
  onChange,
  onFocus,
  onBlur,
  onKeyDown,
  role,
  wrapperClassName,
  style,
  ...rest
}: SearchProps<Result>) {
  const listId = useId();
  const wrapperRef = useRef<HTMLDivElement>(null);
  const [open, requestOpen] = useControllableState({
    value: controlledOpen,
    defaultValue: false,
    onChange: onOpenChange,
  });
  const [ownText, setOwnText] = useState(String(defaultValue ?? ""));
  const [highlight, setHighlight] = useState(0);

  const text = String(value ?? ownText);
  const hasContent = loading || results.length > 0 || isGiven(emptyText);
  const shown = open && hasContent && (openOnFocus || text.trim() !== "" || results.length > 0);

  const rows = loading ? noResults : results;

  const enabled = rows.flatMap((result, index) => (result.disabled ? [] : [index]));
  const firstEnabled = enabled[0];
  const highlightIsValid = enabled.includes(highlight);
  if (shown && !highlightIsValid && firstEnabled !== undefined) setHighlight(firstEnabled);

  const rowId = (index: number) => `${listId}-result-${index}`;
  const moveHighlight = (step: 1 | -1) => {
    const position = Math.max(enabled.indexOf(highlight), 0);
    const next = enabled[(position + step + enabled.length) % enabled.length];
    if (next === undefined) return;
    setHighlight(next);
    document.getElementById(rowId(next))?.scrollIntoView({ block: "nearest" });
  };
  const selectResult = (index: number) => {
    const result = rows[index];
    if (!result || result.disabled) return;
    onResultSelect?.(result, index);
    requestOpen(false);
  };

  const handleKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    // While Japanese, say, is being typed, these keys choose its characters.
    const isComposing = event.nativeEvent.isComposing;
    if (event.defaultPrevented || isComposing || !hasContent) return;
    if (event.key === "ArrowDown" || event.key === "ArrowUp") {
      event.preventDefault();
      if (shown) {
        moveHighlight(event.key === "ArrowDown" ? 1 : -1);
      } else {
        requestOpen(true);
        if (firstEnabled !== undefined) setHighlight(firstEnabled);
      }
    } else if (event.key === "Enter" && shown && highlightIsValid) {
      event.preventDefault();
      selectResult(highlight);
    } else if (event.key === "Escape" && shown) {
      event.preventDefault();
      requestOpen(false);
    }
  };

  const place = useCallback(
    (anchor: Anchor, viewport: Viewport) => placeSearchResults(anchor, viewport, maxResultsHeight),
    [maxResultsHeight],
  );
  const popupStyle = usePopupStyle(shown, wrapperRef, place);
  const popupMotion = useMotionPreset(popoverMotion);

  return (
    <div ref={wrapperRef} className={classNames(styles.search, wrapperClassName)}>
      <span className={styles.icon}>{icon}</span>
      <Input
        type="search"
        autoComplete="off"
        role={role ?? (hasContent ? "combobox" : undefined)}
        aria-expanded={hasContent ? shown : undefined}
        aria-controls={shown ? listId : undefined}
        aria-activedescendant={shown && highlightIsValid ? rowId(highlight) : undefined}
        value={text}
        onChange={(event) => {
          setOwnText(event.target.value);
          onChange?.(event);
          if (hasContent) requestOpen(true);
        }}
        onFocus={(event) => {
          onFocus?.(event);
          if (openOnFocus && hasContent) requestOpen(true);
        }}
        onBlur={(event) => {
          onBlur?.(event);
          if (!event.defaultPrevented) requestOpen(false);
        }}
        onKeyDown={handleKeyDown}
        style={{ paddingLeft: 34, ...style }}
        {...rest}
      />
      {createPortal(
        <AnimatePresence initial={false}>
          {shown && (
            <DropdownCanvas
              as={motion.div}
              id={listId}
              // To screen readers a list box without options is an error.
              role={rows.length > 0 ? "listbox" : "status"}
              aria-label={typeof resultsLabel === "string" ? resultsLabel : "Results"}
              className={styles.popup}
              style={popupStyle}
              // The input keeps the focus, else its blur would close the popup before the click.
              onMouseDown={(event) => event.preventDefault()}
              {...popupMotion}
            >
              <div className={styles.label}>{resultsLabel}</div>
              {loading ? (
                <div className={styles.loading} aria-live="polite">
                  <span className={styles.loadingDot} />
                  <span className={styles.loadingDot} />
                  <span className={styles.loadingDot} />
                  {loadingText}
                </div>
              ) : rows.length > 0 ? (
                <div className={styles.rows}>
                  {rows.map((result, index) => {
                    const highlighted = index === highlight && !result.disabled;
                    return (
                      <button
                        key={result.id}
                        type="button"
                        role="option"
                        id={rowId(index)}
                        tabIndex={-1}
                        disabled={result.disabled}
                        aria-disabled={result.disabled || undefined}
                        aria-selected={highlighted}
                        className={styles.row}
                        data-size={resultSize}
                        onMouseMove={() => !result.disabled && setHighlight(index)}
                        onClick={() => selectResult(index)}
                      >
                        {renderResult ? (
                          renderResult(result, { index, highlighted, selected: highlighted })
                        ) : (
                          <SearchResultContent result={result} size={resultSize} />
                        )}
                      </button>
                    );
                  })}
                </div>
              ) : (
                <div className={styles.empty}>{emptyText}</div>
              )}
            </DropdownCanvas>
          )}
        </AnimatePresence>,
        document.body,
      )}
    </div>
  );
}
