/*
 * Joins a text field and a popup of results into one combobox. The caller does the searching:
 * typing goes out through onChange, and new results come back as props. Rows and visibility are
 * worked out anew on every render from the open state, the text and the loading flag. Focus,
 * typing and arrows ask for opening; blur, Escape and a choice ask for closing. The input keeps
 * the focus while rows are picked, so aria-activedescendant tells screen readers which one is
 * highlighted.
 */
import { Search as SearchIcon } from "lucide-react";
import type { ComponentPropsWithRef, KeyboardEvent, ReactNode } from "react";
import { useCallback, useId, useRef, useState } from "react";
import { useControllableState } from "../../../hooks/useControllableState.ts";
import { usePopupStyle } from "../../../hooks/usePopupStyle.ts";
import { classNames } from "../../../utils/class-names.ts";
import type { Anchor, Viewport } from "../../../utils/popup-placement.ts";
import { placeSearchResults } from "../../../utils/popup-placement.ts";
import type { ControlSize } from "../../../vocabulary.ts";
import { Input } from "../../atoms/Input/Input.tsx";
import { Popup } from "../../Popup.tsx";
import { isGiven } from "../../Slot.tsx";
import { OptionList } from "../OptionList/OptionList.tsx";
import { useOptionHighlight } from "../OptionList/useOptionHighlight.ts";
import styles from "./Search.module.css";
import { SearchResultContent } from "./SearchResultContent.tsx";

export interface SearchResult {
  /**
   * Serves as the row's key, so two results in one list must not share it.
   */
  id: string;
  title: ReactNode;
  subtitle?: ReactNode;
  meta?: ReactNode;
  right?: ReactNode;
  icon?: ReactNode;
  imageSrc?: string | null | undefined;
  imageAlt?: string | null | undefined;
  disabled?: boolean;
}

/**
 * Handed to renderResult; highlighted and selected come from the same comparison and are equal.
 */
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
  /**
   * Giving this lets the popup open without any results, since it counts as content.
   */
  emptyText?: ReactNode;
  resultSize?: ControlSize;
  maxResultsHeight?: number;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  openOnFocus?: boolean;
  /** Off: Enter chooses a result only once the arrows have gone to it. */
  highlightFirst?: boolean;
  onResultSelect?: (result: Result, index: number) => void;
  renderResult?: (result: Result, state: SearchResultState) => ReactNode;
  icon?: ReactNode;
  wrapperClassName?: string;
}

/**
 * One shared array, so the default and the loading case keep the same reference from render to
 * render.
 */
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
  highlightFirst = true,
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
  const popupRef = useRef<HTMLDivElement>(null);
  const [open, requestOpen] = useControllableState({
    value: controlledOpen,
    defaultValue: false,
    onChange: onOpenChange,
  });
  // Follows the typing even when value is controlled, but value wins as long as it is not null or
  // undefined. A later change of defaultValue has no effect.
  const [ownText, setOwnText] = useState(String(defaultValue ?? ""));

  const text = String(value ?? ownText);
  const hasContent = loading || results.length > 0 || isGiven(emptyText);
  // Can hide the popup without touching open. With openOnFocus off, no results and an emptyText,
  // the text "x" shows the popup and " " hides it, though open stays true.
  const shown = open && hasContent && (openOnFocus || text.trim() !== "" || results.length > 0);

  // Old results are out of reach while loading: with no rows, Enter has nothing to choose.
  const rows = loading ? noResults : results;

  const highlight = useOptionHighlight(rows, `${listId}-result`, highlightFirst ? 0 : -1);
  const highlighted = highlight.canChoose(highlight.index) ? highlight.index : undefined;
  // Sets state during render, so React renders again before a lost highlight is painted. If the
  // index was 2 and the list shrinks to two rows, it goes to the first one that can be chosen. The
  // check on first keeps a list without such a row from setting state again and again.
  if (highlightFirst && shown && highlighted === undefined && highlight.first >= 0) {
    highlight.setIndex(highlight.first);
  }

  const selectResult = (index: number) => {
    const result = rows[index];
    if (result) onResultSelect?.(result, index);
    requestOpen(false);
  };

  // The caller's handler goes first and can take the key over with preventDefault. Escape is
  // missing here because the popup's onEscape answers it.
  const handleKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    // While Japanese, say, is being typed, these keys choose its characters.
    const isComposing = event.nativeEvent.isComposing;
    if (event.defaultPrevented || isComposing || !hasContent) return;
    if (event.key === "ArrowDown" || event.key === "ArrowUp") {
      // Keeps the caret from jumping to the start or end of the text.
      event.preventDefault();
      if (shown) {
        highlight.moveBy(event.key === "ArrowDown" ? 1 : -1);
      } else {
        // On a closed popup an arrow opens it at the first row that can be chosen, instead of
        // moving past that row.
        requestOpen(true);
        highlight.moveTo(highlight.first);
      }
    } else if (event.key === "Enter" && shown && highlighted !== undefined) {
      // Keeps Enter from submitting a surrounding form; without a highlighted row the key is left
      // to that form.
      event.preventDefault();
      selectResult(highlighted);
    }
  };

  const place = useCallback(
    (anchor: Anchor, viewport: Viewport) => placeSearchResults(anchor, viewport, maxResultsHeight),
    [maxResultsHeight],
  );
  const popupStyle = usePopupStyle(shown, wrapperRef, place);

  return (
    <div ref={wrapperRef} className={classNames(styles.search, wrapperClassName)}>
      <span className={styles.icon}>{icon}</span>
      <Input
        type="search"
        autoComplete="off"
        role={role ?? (hasContent ? "combobox" : undefined)}
        aria-expanded={hasContent ? shown : undefined}
        aria-controls={shown ? listId : undefined}
        aria-activedescendant={
          shown && highlighted !== undefined ? highlight.optionId(highlighted) : undefined
        }
        value={text}
        onChange={(event) => {
          setOwnText(event.target.value);
          // The old position means nothing for new text. With highlightFirst the next render of a
          // shown popup picks the first row; without it nothing is highlighted until an arrow is
          // used.
          highlight.setIndex(-1);
          onChange?.(event);
          if (hasContent) requestOpen(true);
        }}
        onFocus={(event) => {
          onFocus?.(event);
          // Nobody who gets the focus back has gone there to search.
          const isReturned = event.currentTarget.hasAttribute("data-focus-returned");
          if (openOnFocus && hasContent && !isReturned) requestOpen(true);
        }}
        onBlur={(event) => {
          onBlur?.(event);
          if (!event.defaultPrevented) requestOpen(false);
        }}
        onKeyDown={handleKeyDown}
        style={{ paddingLeft: 34, ...style }}
        {...rest}
      />
      <Popup
        open={shown}
        ref={popupRef}
        onEscape={(event) => {
          event.preventDefault(); // the browser would empty the field
          requestOpen(false);
        }}
        id={listId}
        // To screen readers a list box without options is an error.
        role={rows.length > 0 ? "listbox" : "status"}
        aria-label={typeof resultsLabel === "string" ? resultsLabel : "Results"}
        className={styles.popup}
        style={popupStyle}
        // The input keeps the focus, else its blur would close the popup before the click.
        onMouseDown={(event) => event.preventDefault()}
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
          <div className={styles.rows} data-size={resultSize}>
            <OptionList
              options={rows}
              highlight={highlight}
              getKey={({ id }) => id}
              isSelected={(_result, index) => index === highlighted}
              onChoose={selectResult}
            >
              {(result, index) =>
                renderResult ? (
                  renderResult(result, {
                    index,
                    highlighted: index === highlighted,
                    selected: index === highlighted,
                  })
                ) : (
                  <SearchResultContent result={result} size={resultSize} />
                )
              }
            </OptionList>
          </div>
        ) : (
          <div className={styles.empty}>{emptyText}</div>
        )}
      </Popup>
    </div>
  );
}
